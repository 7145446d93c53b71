/*
 * Defines a text component that builds on the title's older properties and rules. Its own entries
 * come after the spread ones, so they replace those with the same name, such as `size`.
 */
import { boolean, text } from '../../records/codecs';
import { record } from '../../records/record';
import { defineTextComponent } from './Text';
import { fontSizeFromName, TitleLegacyProperties, titleRules } from './title';

export const TextViewLegacyProperties = record('TextViewLegacyProperties', {
  ...TitleLegacyProperties.fields,
  size: text('medium'),
  bold: boolean(false),
});

export const textView = defineTextComponent({
  record: TextViewLegacyProperties,
  rules: {
    ...titleRules,
    fontSize: { from: 'size', as: fontSizeFromName, else: 'qx-font-size-2' },
    fontWeight: { valueByKey: [['bold', 'qx-font-weight-semibold']], else: 'qx-font-weight-normal' },
  },
});
