import { textAlign } from '../../design/enumerations';
import { color, fontSize } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { boolean, listOf } from '../../records/codecs';
import { record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import { ProvideValueRule, useTextWithProvidedValues } from './providedValues';
import { renderTextOrEmptyElement } from './Text';
import { TextViewLegacyProperties } from './textView';

const TextViewTemplateDefinition = record('TextViewTemplateDefinition', {
  ...header,
  /** The text, with placeholders such as {{amount}}. */
  text: bound.text(),
  fontSize: bound.oneOf(fontSize)('qx-font-size-3'),
  color: bound.oneOf(color)('qx-custom-label-primary'),
  align: bound.oneOf(textAlign)(),
  /** Any of "underline", "overline" and "lineThrough". Other values are ignored. */
  decorations: bound.texts([]),
  bold: bound.boolean(false),
  italic: bound.boolean(false),
  /** The maximum number of lines. A text that is too long shrinks first, and is then cut off. */
  maxLines: bound.integer(),
  /** The values for the placeholders. A placeholder without a value disappears. */
  provideValues: listOf(ProvideValueRule)([]),
  /** Shows numbers with a point as the thousands separator: "1.500". */
  hasThousandSeparator: bound.boolean(false),
  /** The text that screen readers read out. Default: the visible text. */
  semanticLabel: bound.text(),
});

const TextViewTemplateLegacyProperties = record('TextViewTemplateLegacyProperties', {
  ...TextViewLegacyProperties.fields,
  hasThousandSeparator: boolean(false),
  provideValues: listOf(ProvideValueRule)(),
});

export const textViewTemplate = component(
  TextViewTemplateDefinition,
  ({ text = '', provideValues, bold, hasThousandSeparator, ...properties }, { root }) => {
    const filled = useTextWithProvidedValues(text, provideValues, hasThousandSeparator);
    const fontWeight = bold ? 'qx-font-weight-semibold' : 'qx-font-weight-normal';
    return renderTextOrEmptyElement(filled, { ...properties, fontWeight }, root['data-testid']);
  },
  {
    older: {
      record: TextViewTemplateLegacyProperties,
      rules: {
        fontSize: { from: 'fontSize', as: convertOlder.fontSize },
        color: { from: 'color', as: convertOlder.color },
        decorations: { trueKeys: ['underline', 'lineThrough'] },
      },
    },
  },
);
