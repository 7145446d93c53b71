import { textAlign, textDirection, textOverflow } from '../../design/enumerations';
import { color, fontFamily, fontSize, fontWeight, lineHeight } from '../../design/tokens';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { integer, listOf, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';

/** Plain values in place of tokens: sizes in pixels, weights from "w100" to "w900". */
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
  /** A text with a limit shrinks before it is cut. */
  maxLines: bound.integer(),
  /** False: one line. */
  softWrap: bound.truth(),
  maxFontSize: bound.oneOf(fontSize)(),
  minFontSize: bound.oneOf(fontSize)('qx-font-size-1'),
  /** Multiplies the size, on top of the letter size that the shopper has set on the phone. */
  textScaleFactor: bound.real(),
  /** False: the text shrinks rather than break a word. */
  wrapWords: bound.truth(true),
  /** The pixels by which the text shrinks. */
  stepGranularity: bound.real(1),
  /** What screen readers say in place of the text. */
  semanticLabel: bound.text(),
  fontSize: bound.oneOf(fontSize)('qx-font-size-3'),
  color: bound.oneOf(color)('qx-color-interface-label-primary'),
  fontFamily: bound.oneOf(fontFamily)('qx-font-family-paragraph'),
  /** Headings are semibold when not given, paragraphs normal. */
  fontWeight: bound.oneOf(fontWeight)(),
  lineHeight: bound.oneOf(lineHeight)(),
  /** How a text ends that is too long even at its smallest size. */
  textOverflow: bound.oneOf(textOverflow)('fade'),
  /** The page's direction when not given. */
  textDirection: bound.oneOf(textDirection)(),
  /** "underline", "overline" and "lineThrough" in any number; other words add nothing. */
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
  align: bound.oneOf(textAlign)(),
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
