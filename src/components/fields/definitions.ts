import { textAlign } from '../../design/enumerations';
import { inputTextSize, textInputAction, textInputType } from '../../design/inputEnumerations';
import { border, color, fontFamily, fontSize, fontWeight, radius, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { isMap } from '../../records/codecs';
import { copyWith, nested, prepared, record } from '../../records/record';
import { IconDefinition } from '../pictures/Icon';
import { InputTextLabelStyleOverrides } from './fieldTextStyles';

const InputTextStyleOverrides = record('InputTextStyleOverrides', {
  inputTextLabelStyleOverrides: nested(InputTextLabelStyleOverrides)(),
  borderRadius: bound.oneOf(radius)(),
  /** The colour of the border. Ignored if `enabledBorderColor` is given. */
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
  /** The space between words. */
  textWordSpacing: bound.oneOf(space)(),
  /** The space between the field and the texts above it. */
  topMargin: bound.oneOf(space)(),
  /** The space before and after the text, if `size` is "large". */
  largeContentPadding: bound.oneOf(space)(),
  /** The space before and after the text, if `size` is "medium". */
  shortContentPadding: bound.oneOf(space)(),
  contentTopPadding: bound.oneOf(space)(),
  contentRightPadding: bound.oneOf(space)(),
  contentBottomPadding: bound.oneOf(space)(),
  contentLeftPadding: bound.oneOf(space)(),
  borderWidth: bound.oneOf(border)(),
  defaultTextFontFamily: bound.oneOf(fontFamily)(),
  defaultTextFontSize: bound.oneOf(fontSize)(),
  /** The font size of `showPasswordText` and `hidePasswordText`. */
  obscureTextFontSize: bound.oneOf(fontSize)(),
  /** The space after the icon, in pixels. */
  prefixIconRightPadding: bound.real(),
  /** In pixels. */
  prefixIconMinHeight: bound.real(),
  /** In pixels. */
  prefixIconMinWidth: bound.real(),
  /** The height of the field, in pixels. */
  boxSize: bound.real(),
});

const InputTextProperties = record('InputTextDefinition', {
  ...header,
  /** The label above the field. */
  label: bound.text(),
  /**
   * An error message from the backend. The message stays when the shopper changes the text. To remove the message, send
   * the field without it, or change the state that `errorText` is bound to.
   */
  errorText: bound.text(''),
  /** A help text below the label. */
  hintText: bound.text(),
  /** If false, the `optionalText` is shown after the label. To reject an empty field, use a validator. */
  isRequired: bound.boolean(true),
  /** If false, shoppers can't change the text. */
  enabled: bound.boolean(true),
  /** The maximum number of characters. Shoppers can't type more. */
  maxLength: bound.integer(),
  /** The action that runs on every change of the text. */
  onChanged: action(),
  /** A text after the label if `isRequired` is false, such as "optional". */
  optionalText: bound.text(),
  /** The name under which the text is sent to the backend. */
  formId: bound.text(''),
  /** The initial text. */
  initialValue: bound.text(''),
  textAlign: bound.oneOf(textAlign)('left'),
  /** The text or symbol on the Enter key of the keyboard. "next" also moves to the next field. */
  inputAction: bound.oneOf(textInputAction)(),
  /** Which keyboard the phone shows, and what it can fill in automatically. */
  keyboardType: bound.oneOf(textInputType)('text'),
  /** Only for a read-only field inside a "productProvider": the name of the product value to show. */
  keyProvider: bound.text(),
  /** A text that is shown while the field is empty. */
  placeHolder: bound.text(),
  /** The text of the button that shows the password. Without this text, there is no such button. */
  showPasswordText: bound.text(),
  /** The text of the button that hides the password again. */
  hidePasswordText: bound.text(),
  size: bound.oneOf(inputTextSize)('large'),
  /** Has no effect: the browser chooses the character that hides a password. */
  obscureCharacter: bound.text('•'),
  /** With 2 or more, the field is drawn as an "inputTextArea", which ignores `onBlur` and `validators`. */
  maxLines: bound.integer(),
  /** Reduces the line height. */
  dense: bound.boolean(false),
  bold: bound.boolean(false),
  /** If true, shoppers can select and copy the text, but can't change it. */
  readOnly: bound.boolean(false),
  /** Turns the field into a password field: the text is hidden and can't be copied. */
  obscure: bound.boolean(false),
  /** The action that runs when the shopper leaves the field. */
  onBlur: action(),
  /** The action that runs when the shopper submits the form that contains the field. */
  onSaved: action(),
  /** The action that runs after a change if no validator finds an error. */
  onValid: action(),
  /** The action that runs after a change if a validator finds an error. */
  onInvalid: action(),
  /** The action that runs when the shopper enters or leaves the field. */
  onFocusChange: action(),
  /**
   * Rules that format the text while the shopper types. Each rule is an object with one entry: {"mask": {"format":
   * "##-##", "filter": {"#": "[0-9]"}}}, {"currency": {"format": "#.###,##"}}, {"range": {"min": 1, "max": 40}},
   * {"allow": "[a-z]"}, {"deny": "[0-9]"} or {"noLeadingZeros": true}. The values of "allow" and "deny" are regular
   * expressions. Invalid rules are ignored.
   */
  inputFormatters: bound.maps(),
  /**
   * Rules that check the text. Each rule is an object with one entry, such as {"[0-9]": "A name has no digits."}. The
   * key is a regular expression for text that is not allowed, and the value is the error message. With the key
   * "required", the message appears if the field is empty. Regular expressions aren't applied to an empty field.
   */
  validators: bound.maps(),
  /** A node before the text. */
  prefixWidget: node(),
  /** An icon before the text. If it is given, the `prefixWidget` is not shown. */
  prefixIcon: nested(IconDefinition)(),
  /** A node after the text. */
  suffixWidget: node(),
  /** If false, emojis are removed while the shopper types, and so are some special characters, such as "€" and "™". */
  allowEmoji: bound.boolean(false),
  styleOverrides: nested(InputTextStyleOverrides)(),
});

export const InputTextDefinition: typeof InputTextProperties = {
  // If the `prefixIcon` has a `type`, it is a node instead of an icon. So it becomes the `prefixWidget`.
  ...prepared(InputTextProperties, ({ prefixIcon, ...field }) =>
    isMap(prefixIcon) && prefixIcon.type ? { prefixWidget: prefixIcon, ...field } : { prefixIcon, ...field },
  ),
  format: (field) => InputTextProperties.format(field.obscure ? copyWith(field, { initialValue: '•••' }) : field),
};

/**
 * The properties of an "inputText" that are named differently in an "inputTextArea" or a "search". They are renamed
 * when an "inputText" is drawn as one of those two.
 */
export const TextFieldProperties = record('TextFieldProperties', {
  enabled: bound.boolean(true),
  maxLength: bound.integer(),
  placeHolder: bound.text(),
  action: action(),
});
