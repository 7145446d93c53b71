import { boolean, text } from '../../records/codecs';
import { record } from '../../records/record';
import { textComponent } from './Text';
import { rules, sizeNamed, TitleLegacyProperties } from './title';

export const TextViewLegacyProperties = record('TextViewLegacyProperties', {
  ...TitleLegacyProperties.fields,
  size: text('medium'),
  bold: boolean(false),
});

export const textView = textComponent({
  record: TextViewLegacyProperties,
  rules: {
    ...rules,
    fontSize: { from: 'size', as: sizeNamed, else: 'qx-font-size-2' },
    fontWeight: { first: [['bold', 'qx-font-weight-semibold']], else: 'qx-font-weight-normal' },
  },
});
