import { textAlign, textDirection, textOverflow } from '../../design/enumerations';
import { color, fontFamily, fontSize, fontWeight, lineHeight } from '../../design/tokens';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { integer, listOf, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';

export const TextStyleOverrides = record('TextStyleOverrides', {
  fontSize: bound.real(),
  minFontSize: bound.real(),
  maxFontSize: bound.real(),
  fontWeight: bound.text(),
  lineHeight: bound.real(),
  fontFamily: bound.text(),
});

export const TextDefinition = record('TextDefinition', {
  ...header,
  text: required(bound.text()),
  align: bound.oneOf(textAlign)(),
  italic: bound.truth(false),
  maxLines: bound.integer(),
  softWrap: bound.truth(),
  maxFontSize: bound.oneOf(fontSize)(),
  minFontSize: bound.oneOf(fontSize)('qx-font-size-1'),
  textScaleFactor: bound.real(),
  wrapWords: bound.truth(true),
  stepGranularity: bound.real(1),
  semanticLabel: bound.text(),
  fontSize: bound.oneOf(fontSize)('qx-font-size-3'),
  color: bound.oneOf(color)('qx-color-interface-label-primary'),
  fontFamily: bound.oneOf(fontFamily)('qx-font-family-paragraph'),
  fontWeight: bound.oneOf(fontWeight)(),
  lineHeight: bound.oneOf(lineHeight)(),
  textOverflow: bound.oneOf(textOverflow)('fade'),
  textDirection: bound.oneOf(textDirection)(),
  decorations: bound.texts([]),
  styleOverrides: nested(TextStyleOverrides)(),
});

export const ProvideValueRule = record('ProvideValueRule', {
  field: required(text()),
  widgetAttribute: required(text()),
  replace: required(text()),
  provider: required(text()),
  fieldType: text(),
});

export const TextViewTemplateDefinition = record('TextViewTemplateDefinition', {
  ...header,
  text: bound.text(),
  fontSize: bound.oneOf(fontSize)('qx-font-size-3'),
  color: bound.oneOf(color)('qx-custom-label-primary'),
  align: bound.oneOf(textAlign)('left'),
  decorations: bound.texts([]),
  bold: bound.truth(false),
  italic: bound.truth(false),
  maxLines: bound.integer(),
  provideValues: listOf(ProvideValueRule)([]),
  hasThousandSeparator: bound.truth(false),
  semanticLabel: bound.text(),
});

export const TitleLegacyProperties = record('TitleLegacyProperties', {
  text: required(text()),
  size: text('h1'),
  fontSize: real(),
  color: text('dark'),
  align: text('left'),
  italic: truth(false),
  underline: truth(false),
  lineThrough: truth(false),
  maxLines: integer(),
  semanticLabel: text(),
});

export const TextViewLegacyProperties = record('TextViewLegacyProperties', {
  ...TitleLegacyProperties.fields,
  size: text('medium'),
  bold: truth(false),
});

export const TextViewTemplateLegacyProperties = record('TextViewTemplateLegacyProperties', {
  ...TextViewLegacyProperties.fields,
  hasThousandSeparator: truth(false),
  provideValues: listOf(ProvideValueRule)(),
});
