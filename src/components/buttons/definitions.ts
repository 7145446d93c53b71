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

export const TextLinkStyleOverrides = record('TextLinkStyleOverrides', {
  fontWeight: bound.oneOf(fontWeight)(),
  fontColor: bound.oneOf(color)(),
  fontSize: bound.oneOf(fontSize)(),
  lineHeight: bound.oneOf(lineHeight)(),
  padding: bound.oneOf(space)(),
});

export const TextLinkDefinition = record('TextLinkDefinition', {
  ...header,
  text: required(bound.text()),
  textLinkType: bound.oneOf(oneOf(['standAlone', 'inLine']))('inLine'),
  size: bound.oneOf(size)('medium'),
  action: action(),
  styleOverrides: nested(TextLinkStyleOverrides)(),
});

export const IconButtonStyleOverrides = record('IconButtonStyleOverrides', {
  cornerRadius: bound.real(),
  borderWidthSecondary: bound.real(),
  loadingAnimationDuration: bound.integer(),
  iconSize: bound.real(),
  horizontalPadding: bound.real(),
  iconColorDisabled: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  iconColorBeingPressed: bound.oneOf(color)(),
  iconColorNotBeingPressed: bound.oneOf(color)(),
  borderColorNotBeingPressedSecondary: bound.oneOf(color)(),
  borderColorBeingPressedSecondary: bound.oneOf(color)(),
  backgroundColor: bound.oneOf(color)(),
  backgroundColorBeingPressed: bound.oneOf(color)(),
  backgroundColorNotBeingPressed: bound.oneOf(color)(),
  loadingDotColorHighlightMono: bound.oneOf(color)(),
  loadingDotColorHighlightColorful: bound.oneOf(color)(),
  loadingDotColorNotHighlightColorful: bound.oneOf(color)(),
  loadingDotColorNotHighlightMono: bound.oneOf(color)(),
});

export const IconButtonDefinition = record('IconButtonDefinition', {
  ...header,
  icon: nested(IconDefinition)(),
  variant: bound.oneOf(iconButtonVariant)('primary'),
  size: bound.oneOf(iconButtonSize)('medium'),
  elevation: bound.oneOf(buttonElevation)('flat'),
  loading: bound.oneOf(onOff)('off'),
  onTap: action(),
  styleOverrides: spelled(nested(IconButtonStyleOverrides)(), 'styleOverrides', 'stylesOverrides'),
});

export const ButtonStyleOverrides = record('ButtonStyleOverrides', {
  fontSize: bound.real(),
  iconContainerSize: bound.real(),
  lineHeight: bound.real(),
  borderSize: bound.real(),
  customWidthSize: bound.real(),
  fontColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  backgroundIcon: bound.oneOf(color)(),
});

export const OutlineButtonDefinition = record('OutlineButtonDefinition', {
  ...header,
  text: bound.text(''),
  size: bound.oneOf(size)('medium'),
  elevation: bound.oneOf(buttonElevation)('flat'),
  iconType: bound.oneOf(buttonIconType)('none'),
  loading: bound.truth(false),
  onTap: action(),
  icon: nested(IconDefinition)(),
  selected: bound.truth(false),
  backgroundColor: bound.oneOf(color)(),
  shrinkWrapText: bound.truth(true),
  socialIcon: bound.oneOf(socialIcon)('google'),
  semanticLabel: bound.text(),
  styleOverrides: nested(ButtonStyleOverrides)(),
  disabled: bound.truth(false),
});

export const FlatButtonDefinition = record('FlatButtonDefinition', {
  ...OutlineButtonDefinition.fields,
  destructive: bound.truth(false),
});

export const ButtonDefinition = record('ButtonDefinition', {
  ...FlatButtonDefinition.fields,
  variant: bound.oneOf(oneOf(['primary', 'secondary']))('primary'),
});

export const TextButtonStyleOverrides = record('TextButtonStyleOverrides', {
  defaultLabelColor: bound.oneOf(color)(),
  pressedLabelColor: bound.oneOf(color)(),
  disabledLabelColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  fontSize: bound.real(),
  lineHeight: bound.real(),
  iconRightSpacing: bound.real(),
  iconLeftSpacing: bound.real(),
  iconSize: bound.real(),
  iconName: bound.text(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
});

export const TextButtonDefinition = record('TextButtonDefinition', {
  ...header,
  label: required(bound.text()),
  iconPosition: bound.oneOf(oneOf(['trailing', 'leading']))('trailing'),
  size: bound.oneOf(size)('medium'),
  onPressed: action(),
  semanticLabel: bound.text(),
  styleOverrides: nested(TextButtonStyleOverrides)(),
});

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

export const FlatButtonLegacyProperties = record('FlatButtonLegacyProperties', {
  ...OutlineButtonLegacyProperties.fields,
  backgroundColor: text(),
  dropShadow: truth(),
});
