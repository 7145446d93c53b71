import { textAlign } from '../../design/enumerations';
import { color, fontSize } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { listOf, truth } from '../../records/kinds';
import { record } from '../../records/record';
import { older } from '../older';
import { ProvideValueRule, useProvidedValues } from './providedValues';
import { drawText } from './Text';
import { TextViewLegacyProperties } from './textView';

const TextViewTemplateDefinition = record('TextViewTemplateDefinition', {
  ...header,
  text: bound.text(),
  fontSize: bound.oneOf(fontSize)('qx-font-size-3'),
  color: bound.oneOf(color)('qx-custom-label-primary'),
  align: bound.oneOf(textAlign)(),
  decorations: bound.texts([]),
  bold: bound.truth(false),
  italic: bound.truth(false),
  maxLines: bound.integer(),
  provideValues: listOf(ProvideValueRule)([]),
  hasThousandSeparator: bound.truth(false),
  semanticLabel: bound.text(),
});

const TextViewTemplateLegacyProperties = record('TextViewTemplateLegacyProperties', {
  ...TextViewLegacyProperties.fields,
  hasThousandSeparator: truth(false),
  provideValues: listOf(ProvideValueRule)(),
});

export const textViewTemplate = component(
  TextViewTemplateDefinition,
  ({ text = '', provideValues, bold, hasThousandSeparator, ...properties }, { root }) => {
    const filled = useProvidedValues(text, provideValues, hasThousandSeparator);
    const fontWeight = bold ? 'qx-font-weight-semibold' : 'qx-font-weight-normal';
    return drawText(filled, { ...properties, fontWeight }, root['data-testid']);
  },
  {
    older: {
      record: TextViewTemplateLegacyProperties,
      rules: {
        fontSize: { from: 'fontSize', as: older.fontSize },
        color: { from: 'color', as: older.color },
        decorations: { each: ['underline', 'lineThrough'] },
      },
    },
  },
);
