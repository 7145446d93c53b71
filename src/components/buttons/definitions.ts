/*
 * Declares the parameters that text links, icon buttons and the buttons with a text accept,
 * together with their style overrides and older properties. The definitions nest the override
 * records, and the three filled or outlined buttons build on each other by spreading `fields`, so
 * a field added to the outline button also reaches the flat button and the button. These spreads
 * and nestings are evaluated when the module loads, so a record has to stand above the ones that
 * use it.
 */
import {
  buttonElevation,
  buttonIconType,
  iconButtonSize,
  iconButtonVariant,
  iconFontFamily,
  onOff,
  size,
  socialIcon,
} from '../../design/enumerations';
import { color, fontSize, fontWeight, lineHeight, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { oneOf, real, required, spelled, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { IconDefinition, LegacyIconProperties } from '../pictures/definitions';

/**
 * Sizes are tokens here, unlike in the overrides of the other buttons, which take plain numbers
 * for them.
 */
export const TextLinkStyleOverrides = record('TextLinkStyleOverrides', {
  fontWeight: bound.oneOf(fontWeight)(),
  fontColor: bound.oneOf(color)(),
  fontSize: bound.oneOf(fontSize)(),
  lineHeight: bound.oneOf(lineHeight)(),
  padding: bound.oneOf(space)(),
});

/**
 * Only the text is required. A link without an action is still drawn, but as a disabled button
 * element.
 */
export const TextLinkDefinition = record('TextLinkDefinition', {
  ...header,
  text: required(bound.text()),
  /** "inLine" is the underlined one. */
  textLinkType: bound.oneOf(oneOf(['standAlone', 'inLine']))('inLine'),
  size: bound.oneOf(size)('medium'),
  action: action(),
  styleOverrides: nested(TextLinkStyleOverrides)(),
});

/**
 * Several colours come as a pair for the pressed and the unpressed state, so setting one of the
 * two leaves the other as it was.
 */
export const IconButtonStyleOverrides = record('IconButtonStyleOverrides', {
  cornerRadius: bound.real(),
  borderWidthSecondary: bound.real(),
  loadingAnimationDuration: bound.integer(),
  iconSize: bound.real(),
  horizontalPadding: bound.real(),
  iconColorDisabled: bound.oneOf(color)(),
  /** For the variants "tertiary" and "inherit". */
  iconColor: bound.oneOf(color)(),
  iconColorBeingPressed: bound.oneOf(color)(),
  iconColorNotBeingPressed: bound.oneOf(color)(),
  borderColorNotBeingPressedSecondary: bound.oneOf(color)(),
  borderColorBeingPressedSecondary: bound.oneOf(color)(),
  /** In every state. */
  backgroundColor: bound.oneOf(color)(),
  backgroundColorBeingPressed: bound.oneOf(color)(),
  backgroundColorNotBeingPressed: bound.oneOf(color)(),
  loadingDotColorHighlightMono: bound.oneOf(color)(),
  loadingDotColorHighlightColorful: bound.oneOf(color)(),
  loadingDotColorNotHighlightColorful: bound.oneOf(color)(),
  loadingDotColorNotHighlightMono: bound.oneOf(color)(),
});

/**
 * `loading` takes a value of `onOff` here, not a truth value as in the other buttons. The
 * overrides can come under two spellings: with `styleOverrides: 'big'`, which is no record, and a
 * valid `stylesOverrides`, the valid one counts.
 */
export const IconButtonDefinition = record('IconButtonDefinition', {
  ...header,
  icon: nested(IconDefinition)(),
  variant: bound.oneOf(iconButtonVariant)('primary'),
  size: bound.oneOf(iconButtonSize)('medium'),
  elevation: bound.oneOf(buttonElevation)('flat'),
  loading: bound.oneOf(onOff)('off'),
  /** Without it the button is disabled. */
  onTap: action(),
  styleOverrides: spelled(nested(IconButtonStyleOverrides)(), 'styleOverrides', 'stylesOverrides'),
});

/**
 * `customWidthSize` excludes the space around the text: 100 makes a medium button 140 pixels wide.
 */
export const ButtonStyleOverrides = record('ButtonStyleOverrides', {
  fontSize: bound.real(),
  iconContainerSize: bound.real(),
  lineHeight: bound.real(),
  borderSize: bound.real(),
  /** The width of the text's place. */
  customWidthSize: bound.real(),
  fontColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  /** The colour behind the icon. */
  backgroundIcon: bound.oneOf(color)(),
});

/**
 * The states can be combined. A disabled button that is also selected keeps the colours of a
 * selected one, and a loading button without an action keeps its normal fill instead of the
 * disabled one. `text` falls back to an empty string, so a button with only an icon is valid.
 */
export const OutlineButtonDefinition = record('OutlineButtonDefinition', {
  ...header,
  text: bound.text(''),
  size: bound.oneOf(size)('medium'),
  elevation: bound.oneOf(buttonElevation)('flat'),
  /** Where the icon stands. */
  iconType: bound.oneOf(buttonIconType)('none'),
  /** Shows that the press is being worked on, and takes no other one. */
  loading: bound.truth(false),
  /** Without it the button is disabled. */
  onTap: action(),
  icon: nested(IconDefinition)(),
  /** Shows a check mark in place of text and icon. */
  selected: bound.truth(false),
  backgroundColor: bound.oneOf(color)(),
  /** False: as wide as its place. */
  shrinkWrapText: bound.truth(true),
  /** What the icon type "social" shows. */
  socialIcon: bound.oneOf(socialIcon)('google'),
  semanticLabel: bound.text(),
  styleOverrides: nested(ButtonStyleOverrides)(),
  disabled: bound.truth(false),
});

/**
 * The outline button has no such field: with `destructive: true` it keeps its white background.
 */
export const FlatButtonDefinition = record('FlatButtonDefinition', {
  ...OutlineButtonDefinition.fields,
  destructive: bound.truth(false),
});

/**
 * The variant matters only while the button is enabled and not destructive in the tested primary
 * case: `disabled` together with `destructive` gives the pale disabled fill.
 */
export const ButtonDefinition = record('ButtonDefinition', {
  ...FlatButtonDefinition.fields,
  variant: bound.oneOf(oneOf(['primary', 'secondary']))('primary'),
});

/**
 * The icon is chosen here by name and font family, because the definition of the text button has
 * no icon field. Which of the two spacings applies follows from `iconPosition`: "leading" puts the
 * icon before the label, so `iconRightSpacing` counts, and "trailing" makes it `iconLeftSpacing`.
 */
export const TextButtonStyleOverrides = record('TextButtonStyleOverrides', {
  defaultLabelColor: bound.oneOf(color)(),
  pressedLabelColor: bound.oneOf(color)(),
  disabledLabelColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  fontSize: bound.real(),
  lineHeight: bound.real(),
  /** Between an icon and the label after it. */
  iconRightSpacing: bound.real(),
  /** Between the label and an icon after it. */
  iconLeftSpacing: bound.real(),
  iconSize: bound.real(),
  iconName: bound.text(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
});

/**
 * The action is called `onPressed` and the text `label`, so parameters can't be moved over from
 * the other buttons unchanged.
 */
export const TextButtonDefinition = record('TextButtonDefinition', {
  ...header,
  label: required(bound.text()),
  iconPosition: bound.oneOf(oneOf(['trailing', 'leading']))('trailing'),
  size: bound.oneOf(size)('medium'),
  /** Without it the button is disabled. */
  onPressed: action(),
  semanticLabel: bound.text(),
  styleOverrides: nested(TextButtonStyleOverrides)(),
});

/**
 * These fields use the plain kinds without `bound` and have no defaults, and `size` and `color`
 * accept any text instead of a fixed set of values.
 */
export const OutlineButtonLegacyProperties = record('OutlineButtonLegacyProperties', {
  text: text(),
  size: text(),
  prefixIcon: nested(LegacyIconProperties)(),
  icon: nested(LegacyIconProperties)(),
  circle: truth(),
  bold: truth(),
  align: text(),
  color: text(),
  verticalPadding: real(),
  horizontalPadding: real(),
  height: real(),
  width: real(),
  action: action(),
  semanticLabel: text(),
});

/**
 * `backgroundColor` is free text here, while the field of the same name in `FlatButtonDefinition`
 * accepts only colour tokens.
 */
export const FlatButtonLegacyProperties = record('FlatButtonLegacyProperties', {
  ...OutlineButtonLegacyProperties.fields,
  backgroundColor: text(),
  dropShadow: truth(),
});
