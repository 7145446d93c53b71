import {
  iconFontFamily,
  iconSize,
  inputTextSize,
  smallOrLarge,
  textAlign,
  textInputAction,
  textInputType,
  textOverflow,
} from '../../design/enumerations';
import { border, color, fontFamily, fontSize, fontWeight, lineHeight, radius, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound, plain } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { integer, isMap, listOf, map, mapOf, real, required, text, truth } from '../../records/kinds';
import { copy, nested, prepared, record } from '../../records/record';
import { IconDefinition } from '../pictures/definitions';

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
  iconRightMargin: bound.oneOf(space)(),
  errorTextLeftPadding: bound.oneOf(space)(),
  hintTextLineHeight: bound.oneOf(lineHeight)(),
  errorTextLineHeight: bound.oneOf(lineHeight)(),
  errorIconSize: bound.oneOf(iconSize)(),
  errorIconName: bound.text(),
  errorIconFontFamily: bound.oneOf(iconFontFamily)(),
});

export const InputTextStyleOverrides = record('InputTextStyleOverrides', {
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
  formId: bound.name(''),
  initialValue: bound.text(''),
  textAlign: bound.oneOf(textAlign)('left'),
  inputAction: bound.oneOf(textInputAction)(),
  keyboardType: bound.oneOf(textInputType)('text'),
  /** What a field that is read only shows of the "productProvider" around it. */
  keyProvider: bound.name(),
  placeHolder: bound.text(),
  showPasswordText: bound.text(),
  hidePasswordText: bound.text(),
  size: bound.oneOf(inputTextSize)('large'),
  /** Without effect: the browser hides letters in its own way. */
  obscureCharacter: bound.text('•'),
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

export const SearchOption = record('SearchOption', {
  label: required(bound.text()),
  value: required(bound.name()),
  prefixIcon: nested(IconDefinition)(),
  extra: mapOf(text)(),
  semanticLabel: bound.text(),
  key: text(),
  /** Without effect. */
  textOverflow: plain(textOverflow)(),
});

export const SearchStyleOverrides = record('SearchStyleOverrides', {
  fontSize: bound.real(),
  lineHeight: bound.real(),
  spaceLeft: bound.real(),
  spaceRight: bound.real(),
  height: bound.real(),
  paddingY: bound.real(),
  fontFamily: bound.text(),
  debounceTimerMs: bound.integer(),
});

export const SearchDefinition = record('SearchDefinition', {
  ...header,
  formId: bound.name(''),
  text: bound.text(),
  size: bound.oneOf(smallOrLarge)('large'),
  disabled: bound.truth(false),
  errorText: bound.text(),
  hintText: bound.text(),
  onSaved: action(),
  /** When typing rests. */
  onChanged: action(),
  onClear: action(),
  onItemSelected: action(),
  /** When Enter is pressed and when the form is sent. */
  onSubmitted: action(),
  onFocusChange: action(),
  /** Where to search. */
  options: listOf(SearchOption)(),
  styleOverrides: nested(SearchStyleOverrides)(),
  allowEmoji: bound.truth(false),
});

export const InputTextAreaStyleOverrides = record('InputTextAreaStyleOverrides', {
  inputTextAreaLabelTextErrorFontFamily: bound.oneOf(fontFamily)(),
  inputTextAreaLabelTextErrorFontSize: bound.oneOf(fontSize)(),
  inputTextAreaLabelTextErrorFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaLabelTextErrorLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaLabelTextErrorColor: bound.oneOf(color)(),
  inputTextAreaLabelErrorIconName: bound.text(),
  inputTextAreaLabelErrorIconColor: bound.oneOf(color)(),
  inputTextAreaLabelErrorIconSize: bound.oneOf(iconSize)(),
  inputTextAreaLabelErrorIconTextFontSize: bound.oneOf(fontSize)(),
  inputTextAreaLabelErrorIconTextLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaLabelErrorIconTextColor: bound.oneOf(color)(),
  inputTextAreaLabelTextFontSize: bound.oneOf(fontSize)(),
  inputTextAreaLabelTextFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaLabelTextLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaLabelTextColor: bound.oneOf(color)(),
  inputTextAreaLabelTextOptionalTextFontSize: bound.oneOf(fontSize)(),
  inputTextAreaLabelTextOptionalTextFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaLabelTextOptionalTextLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaLabelTextOptionalTextColor: bound.oneOf(color)(),
  inputTextAreaTextFieldCounterFontSize: bound.oneOf(fontSize)(),
  inputTextAreaTextFieldCounterLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaTextFieldCounterColor: bound.oneOf(color)(),
  inputTextAreaTextFielTextBorderColor: bound.oneOf(color)(),
  inputTextAreaTextFielTextBorderColorError: bound.oneOf(color)(),
  inputTextAreaTextFielTextFocusedBorderColor: bound.oneOf(color)(),
  inputTextAreaTextFielTextBorderRadius: bound.oneOf(radius)(),
  inputTextAreaTextFielTextBorderSide: bound.oneOf(border)(),
  maxLines: bound.integer(),
  minLines: bound.integer(),
  inputTextAreaTextFieldFillColor: bound.oneOf(color)(),
  inputTextAreaTextFieldPlaceholderFontFamily: bound.oneOf(fontFamily)(),
  inputTextAreaTextFieldPlaceholderFontSize: bound.oneOf(fontSize)(),
  inputTextAreaTextFieldPlaceholderFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaTextFieldPlaceholderLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaTextFieldPlaceholderColor: bound.oneOf(color)(),
  inputTextAreaTextFieldHintTextFontFamily: bound.oneOf(fontFamily)(),
  inputTextAreaTextFieldHintTextFontSize: bound.oneOf(fontSize)(),
  inputTextAreaTextFieldHintTextFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaTextFieldHintTextLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaTextFieldHintTextColor: bound.oneOf(color)(),
  inputTextAreaTextFieldContentFontFamily: bound.oneOf(fontFamily)(),
  inputTextAreaTextFieldContentFontSize: bound.oneOf(fontSize)(),
  inputTextAreaTextFieldContentFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaTextFieldContentLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaTextFieldContentColor: bound.oneOf(color)(),
});

export const InputTextAreaDefinition = record('InputTextAreaDefinition', {
  ...header,
  maxCharacter: bound.integer(),
  label: bound.text(),
  hintText: bound.text(),
  placeholder: bound.text(),
  isRequired: bound.truth(true),
  counter: bound.truth(false),
  errorText: bound.text(),
  disabled: bound.truth(false),
  onChanged: action(),
  onSaved: action(),
  onFocusChange: action(),
  optionalText: bound.text(),
  initialValue: bound.text(),
  formId: bound.name(''),
  allowEmoji: bound.truth(false),
  styleOverrides: nested(InputTextAreaStyleOverrides)(),
});

export const InputTextLegacyProperties = record('InputTextLegacyProperties', {
  formId: text(''),
  initialValue: text(''),
  hintText: text(),
  keyProvider: text(),
  prefixIcon: nested(IconDefinition)(),
  keyboardType: text('text'),
  size: text('medium'),
  dense: truth(false),
  bold: truth(false),
  border: truth(true),
  readOnly: truth(false),
  enabled: truth(true),
  obscure: truth(false),
  obscureCharacter: text('•'),
  maxLength: integer(),
  maxLines: integer(1),
  validators: listOf(map)(),
  inputFormatters: listOf(map)(),
  contentPadding: real(),
  color: text(),
  backgroundColor: text(),
  textAlign: text('left'),
  inputAction: text(),
  action: action(),
  semanticLabel: text(),
});

/** What text areas and search fields take over from the "inputText" that they were written as. */
export const TextFieldProperties = record('TextFieldProperties', {
  enabled: bound.truth(),
  maxLength: bound.integer(),
  placeHolder: bound.text(),
  action: action(),
});
