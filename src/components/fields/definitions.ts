import { inputTextSize, textAlign, textInputAction, textInputType } from '../../design/enumerations';
import { border, color, fontFamily, fontSize, fontWeight, radius, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { isMap } from '../../records/kinds';
import { copy, nested, prepared, record } from '../../records/record';
import { IconDefinition } from '../pictures/Icon';
import { InputTextLabelStyleOverrides } from './labelLooks';

const InputTextStyleOverrides = record('InputTextStyleOverrides', {
  inputTextLabelStyleOverrides: nested(InputTextLabelStyleOverrides)(),
  borderRadius: bound.oneOf(radius)(),
  defaultBorderColor: bound.oneOf(color)(),
  enabledBorderColor: bound.oneOf(color)(),
  disabledBorderColor: bound.oneOf(color)(),
  textFontWeight: bound.oneOf(fontWeight)(),
  placeholderTextFontWeight: bound.oneOf(fontWeight)(),
  errorBorderColor: bound.oneOf(color)(),
  backgroundColor: bound.oneOf(color)(),
  defaultTextColor: bound.oneOf(color)(),
  disabledTextColor: bound.oneOf(color)(),
  enabledLabelColor: bound.oneOf(color)(),
  disabledLabelColor: bound.oneOf(color)(),
  placeholderTextColor: bound.oneOf(color)(),
  textWordSpacing: bound.oneOf(space)(),
  topMargin: bound.oneOf(space)(),
  largeContentPadding: bound.oneOf(space)(),
  shortContentPadding: bound.oneOf(space)(),
  contentTopPadding: bound.oneOf(space)(),
  contentRightPadding: bound.oneOf(space)(),
  contentBottomPadding: bound.oneOf(space)(),
  contentLeftPadding: bound.oneOf(space)(),
  borderWidth: bound.oneOf(border)(),
  defaultTextFontFamily: bound.oneOf(fontFamily)(),
  defaultTextFontSize: bound.oneOf(fontSize)(),
  obscureTextFontSize: bound.oneOf(fontSize)(),
  prefixIconRightPadding: bound.real(),
  prefixIconMinHeight: bound.real(),
  prefixIconMinWidth: bound.real(),
  boxSize: bound.real(),
});

const InputTextProperties = record('InputTextDefinition', {
  ...header,
  label: bound.text(),
  errorText: bound.text(''),
  /** Helps to fill the field in; it stands under the label. */
  hintText: bound.text(),
  /** False: the label says so with the "optionalText". */
  isRequired: bound.truth(true),
  enabled: bound.truth(true),
  maxLength: bound.integer(),
  onChanged: action(),
  optionalText: bound.text(),
  /** The name under which requests carry the text. */
  formId: bound.text(''),
  initialValue: bound.text(''),
  textAlign: bound.oneOf(textAlign)('left'),
  inputAction: bound.oneOf(textInputAction)(),
  keyboardType: bound.oneOf(textInputType)('text'),
  /** What a field that is read only shows of the "productProvider" around it. */
  keyProvider: bound.text(),
  placeHolder: bound.text(),
  showPasswordText: bound.text(),
  hidePasswordText: bound.text(),
  size: bound.oneOf(inputTextSize)('large'),
  /** Without effect: the browser hides letters in its own way. */
  obscureCharacter: bound.text('•'),
  /** From 2 on it is an "inputTextArea", which knows neither "onBlur" nor "validators". */
  maxLines: bound.integer(),
  dense: bound.truth(false),
  bold: bound.truth(false),
  readOnly: bound.truth(false),
  /** A password: nobody can read or copy it. */
  obscure: bound.truth(false),
  onBlur: action(),
  onSaved: action(),
  /** After each change, when no validator has found anything. */
  onValid: action(),
  onInvalid: action(),
  onFocusChange: action(),
  /** How it is written: `mask`, `currency`, `allow`, `deny`, `range` or `noLeadingZeros`, as in the examples. */
  inputFormatters: bound.maps(),
  /** Each has "required" or a pattern for what must not be in the text, and the message for it. */
  validators: bound.maps(),
  prefixWidget: node(),
  prefixIcon: nested(IconDefinition)(),
  suffixWidget: node(),
  allowEmoji: bound.truth(false),
  styleOverrides: nested(InputTextStyleOverrides)(),
});

export const InputTextDefinition: typeof InputTextProperties = {
  // A "prefixIcon" with a type is a component like any other.
  ...prepared(InputTextProperties, ({ prefixIcon, ...field }) =>
    isMap(prefixIcon) && prefixIcon.type ? { prefixWidget: prefixIcon, ...field } : { prefixIcon, ...field },
  ),
  text: (field) => InputTextProperties.text(field.obscure ? copy(field, { initialValue: '•••' }) : field),
};

/** What text areas and search fields take over from the "inputText" that they were written as. */
export const TextFieldProperties = record('TextFieldProperties', {
  enabled: bound.truth(true),
  maxLength: bound.integer(),
  placeHolder: bound.text(),
  action: action(),
});
