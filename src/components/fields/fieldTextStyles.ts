import { iconFontFamily, iconSize } from '../../design/enumerations';
import type { InputTextLabelStyleOverrides as StyleOverrides } from '../../design/styles/inputs';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { color, fontSize, fontWeight, lineHeight, space } from '../../design/tokens';
import { bound } from '../../engine/nodes/fields';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { type RecordOf, record } from '../../records/record';
import type { FieldTextStyles } from './FieldFrame';

/** The style of the texts above a field: the label, the `optionalText`, the `hintText` and the error message. */
export const InputTextLabelStyleOverrides = record('InputTextLabelStyleOverrides', {
  errorTextColor: bound.oneOf(color)(),
  optionalTextColor: bound.oneOf(color)(),
  hintTextColor: bound.oneOf(color)(),
  labelFontWeight: bound.oneOf(fontWeight)(),
  optionalTextFontWeight: bound.oneOf(fontWeight)(),
  errorTextFontWeight: bound.oneOf(fontWeight)(),
  labelFontSize: bound.oneOf(fontSize)(),
  optionalTextFontSize: bound.oneOf(fontSize)(),
  hintTextFontSize: bound.oneOf(fontSize)(),
  errorTextFontSize: bound.oneOf(fontSize)(),
  /** The space between the icon and the error message. */
  iconRightMargin: bound.oneOf(space)(),
  /** Has no effect. */
  errorTextLeftPadding: bound.oneOf(space)(),
  hintTextLineHeight: bound.oneOf(lineHeight)(),
  errorTextLineHeight: bound.oneOf(lineHeight)(),
  errorIconSize: bound.oneOf(iconSize)(),
  /** The icon before the error message. */
  errorIconName: bound.text(),
  errorIconFontFamily: bound.oneOf(iconFontFamily)(),
});

/**
 * Returns the styles that a document or a theme has for the label, the help text and the error message of a text field.
 */
export function readFieldLabelAndMessageStyles(
  styleOverrides: StyleOverrides | Resolved<RecordOf<typeof InputTextLabelStyleOverrides>>,
): FieldTextStyles {
  return {
    label: textStyleOfPart(styleOverrides, 'label'),
    optional: textStyleOfPart(styleOverrides, 'optionalText'),
    hint: textStyleOfPart(styleOverrides, 'hintText'),
    error: textStyleOfPart(styleOverrides, 'errorText'),
    errorColor: styleOverrides.errorTextColor,
    errorIcon: {
      name: styleOverrides.errorIconName,
      family: styleOverrides.errorIconFontFamily,
      size: styleOverrides.errorIconSize,
    },
    iconGap: styleOverrides.iconRightMargin,
  };
}
