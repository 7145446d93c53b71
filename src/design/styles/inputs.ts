/*
 * Declares the default look of text inputs, input labels, text areas, search fields and file
 * uploaders as style records. Each record pairs a name string with a callback that returns its
 * fields, where a field is a factory call that fixes the value's kind and usually its default,
 * mostly a design token name. Larger records embed smaller ones through nestedWithDefaults, so a
 * search field carries its options, error, suffix and prefix styles inside it. Exported records
 * also export a type derived from the same field list, which keeps the two in step.
 */
import { integer, listOf, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import {
  boxFit,
  crossAxisAlignment,
  iconButtonSize,
  iconButtonVariant,
  iconFontFamily,
  iconSize,
  mainAxisSize,
  textAlign,
} from '../enumerations';
import { dropdownSize, floatingLabelBehavior, textInputType } from '../inputEnumerations';
import { border, color, fontFamily, fontSize, fontWeight, lineHeight, radius, space } from '../tokens';
import { lazyStyleRecord, nestedWithDefaults } from '../values';

/**
 * Calls every factory without an argument, so no field here names a default of its own. That sets
 * it apart from InputTextLabelStyle, which has the same 17 keys in the same order but gives each a
 * value. Add or remove a label field in both records, or the override set and the full set stop
 * matching.
 */
export const InputTextLabelStyleOverrides = lazyStyleRecord('PInputTextLabelStyleOverrides', () => ({
  errorTextColor: color(),
  labelFontSize: fontSize(),
  labelFontWeight: fontWeight(),
  optionalTextFontSize: fontSize(),
  optionalTextFontWeight: fontWeight(),
  optionalTextColor: color(),
  hintTextFontSize: fontSize(),
  hintTextColor: color(),
  hintTextLineHeight: lineHeight(),
  errorIconSize: iconSize(),
  iconRightMargin: space(),
  errorTextFontSize: fontSize(),
  errorTextFontWeight: fontWeight(),
  errorTextLineHeight: lineHeight(),
  errorTextLeftPadding: space(),
  errorIconName: text(),
  errorIconFontFamily: iconFontFamily(),
}));
/**
 * Shares its name with the constant above, which TypeScript allows because types and values live
 * in separate namespaces. One import therefore serves both as the record and as the type of its
 * instances. The type is computed from the field list, so adding a field needs no edit here.
 */
export type InputTextLabelStyleOverrides = RecordOf<typeof InputTextLabelStyleOverrides>;

/**
 * Sizes are split between tokens and plain numbers: box heights of 40 and 48 and the prefix icon
 * measures are literals, so retuning the space tokens leaves them alone. The prefix icon's minimum
 * width of 24 plus its right padding of 8 comes to 32. Disabled text and placeholder text name the
 * same colour token, while a disabled label has a different one. The nested label overrides bring
 * in a record that names no defaults, so this style by itself states no label values.
 */
export const InputTextStyle = lazyStyleRecord('PInputTextStyle', () => ({
  borderRadius: radius('qx-radius-2'),
  /** Has no effect. */
  defaultBorderColor: color('qx-color-interface-surface-secondary'),
  enabledBorderColor: color('qx-color-interface-surface-secondary'),
  /** Has no effect. */
  disabledBorderColor: color('qx-color-interface-surface-secondary'),
  errorBorderColor: color('qx-color-semantic-error-text'),
  borderWidth: border('qx-border-hairline'),
  boxSizeMedium: real(40),
  boxSizeLarge: real(48),
  inputLabelStyleOverrides: nestedWithDefaults(InputTextLabelStyleOverrides),
  defaultTextFontSize: fontSize('qx-font-size-3'),
  defaultTextFontFamily: fontFamily('qx-font-family-paragraph'),
  defaultTextFontWeight: fontWeight('qx-font-weight-normal'),
  textWordSpacing: space('qx-space-0'),
  backgroundColor: color('qx-color-neutral-0'),
  defaultTextColor: color('qx-color-interface-label-primary'),
  disabledTextColor: color('qx-color-interface-label-secondary'),
  obscureTextFontSize: fontSize('qx-font-size-2'),
  enabledLabelColor: color('qx-color-interface-label-primary'),
  disabledLabelColor: color('qx-color-interface-label-disabled'),
  topMargin: space('qx-space-1'),
  boldTextFontWeight: fontWeight('qx-font-weight-semibold'),
  largeContentPadding: space('qx-space-4'),
  shortContentPadding: space('qx-space-2'),
  prefixIconRightPadding: real(8),
  prefixIconMinHeight: real(24),
  prefixIconMinWidth: real(24),
  placeholderTextColor: color('qx-color-interface-label-secondary'),
  placeholderTextFontWeight: fontWeight('qx-font-weight-normal'),
}));
/**
 * Because the nested record is part of the field list, the derived type includes the override
 * fields under inputLabelStyleOverrides. Renaming a key in InputTextLabelStyleOverrides therefore
 * shows up as a type error in code that reads it through this type.
 */
export type InputTextStyle = RecordOf<typeof InputTextStyle>;

/**
 * Holds the concrete label values. The label and the optional marker use the same size and weight
 * and differ by colour, with the optional marker on the secondary label token. Hint and error text
 * share a font size but not a line height: qx-font-line-height-4 for the hint and
 * qx-font-line-height-5 for the error. The error icon is a glyph name plus a font family, and both
 * must change together if the glyph comes from another icon font.
 */
export const InputTextLabelStyle = lazyStyleRecord('PInputTextLabelStyle', () => ({
  errorTextColor: color('qx-color-semantic-error-text'),
  labelFontSize: fontSize('qx-font-size-2'),
  labelFontWeight: fontWeight('qx-font-weight-semibold'),
  optionalTextFontSize: fontSize('qx-font-size-2'),
  optionalTextFontWeight: fontWeight('qx-font-weight-semibold'),
  optionalTextColor: color('qx-color-interface-label-secondary'),
  hintTextFontSize: fontSize('qx-font-size-1'),
  hintTextColor: color('qx-color-interface-label-secondary'),
  hintTextLineHeight: lineHeight('qx-font-line-height-4'),
  errorIconSize: iconSize('tiny'),
  iconRightMargin: space('qx-space-1'),
  errorTextFontSize: fontSize('qx-font-size-1'),
  errorTextFontWeight: fontWeight('qx-font-weight-semibold'),
  errorTextLineHeight: lineHeight('qx-font-line-height-5'),
  /** Has no effect. */
  errorTextLeftPadding: space('qx-space-1'),
  errorIconName: text('alert_octagon'),
  errorIconFontFamily: iconFontFamily('PavoIcons'),
}));
export type InputTextLabelStyle = RecordOf<typeof InputTextLabelStyle>;

/**
 * Spells out its own label, error, hint, counter and content fields instead of nesting
 * InputTextLabelStyle, so an edit to that record does not reach text areas. The values differ in
 * places too: error text has normal weight here and semibold there, and the optional marker is
 * medium instead of semibold. maxLines and minLines are the two fields with no default named, so
 * code reading them must be ready for a line limit that nobody set. Placeholder and typed content
 * share family, size, weight and line height, which keeps the text from shifting when typing
 * starts.
 */
export const InputTextAreaStyle = lazyStyleRecord('PInputTextAreaStyle', () => ({
  /** Has no effect. */
  mainAxisSize: mainAxisSize('min'),
  /** Has no effect. */
  crossAxisAlignment: crossAxisAlignment('start'),
  inputTextAreaLabelErrorIconSpaceRight: space('qx-space-1'),
  inputTextAreaLabelErrorIconName: text('alert_octagon'),
  inputTextAreaLabelErrorIconColor: color('qx-color-semantic-error-text'),
  inputTextAreaLabelErrorIconSize: iconSize('tiny'),
  inputTextAreaLabelTextErrorFontFamily: fontFamily('qx-font-family-paragraph'),
  inputTextAreaLabelTextErrorFontSize: fontSize('qx-font-size-1'),
  inputTextAreaLabelTextErrorFontWeight: fontWeight('qx-font-weight-normal'),
  inputTextAreaLabelTextErrorLineHeight: lineHeight('qx-font-line-height-4'),
  inputTextAreaLabelTextErrorColor: color('qx-color-semantic-error-text'),
  /** Has no effect. */
  inputTextAreaLabelCrossAxisAlignment: crossAxisAlignment('start'),
  /** Has no effect. */
  inputTextAreaLabelBottomSpace: space('qx-space-1'),
  inputTextAreaLabelTextFontSize: fontSize('qx-font-size-2'),
  inputTextAreaLabelTextFontWeight: fontWeight('qx-font-weight-semibold'),
  inputTextAreaLabelTextLineHeight: lineHeight('qx-font-line-height-5'),
  inputTextAreaLabelTextColor: color('qx-color-interface-label-primary'),
  /** Has no effect. */
  inputTextAreaLabelTextRightSpace: space('qx-space-1'),
  inputTextAreaLabelTextOptionalTextFontSize: fontSize('qx-font-size-2'),
  inputTextAreaLabelTextOptionalTextFontWeight: fontWeight('qx-font-weight-medium'),
  inputTextAreaLabelTextOptionalTextLineHeight: lineHeight('qx-font-line-height-5'),
  inputTextAreaLabelTextOptionalTextColor: color('qx-color-interface-label-secondary'),
  inputTextAreaTextFieldCounterBottomSpace: space('qx-space-1'),
  inputTextAreaTextFieldCounterFontSize: fontSize('qx-font-size-1'),
  inputTextAreaTextFieldCounterLineHeight: lineHeight('qx-font-line-height-4'),
  inputTextAreaTextFieldCounterColor: color('qx-color-interface-label-secondary'),
  /** Has no effect. */
  inputTextAreaTextFieldCrossAxisAlignment: crossAxisAlignment('start'),
  inputTextAreaTextFielTextInputContentPadding: space('qx-space-4'),
  inputTextAreaTextFielTextBorderColor: color('qx-color-interface-surface-secondary'),
  inputTextAreaTextFielTextBorderColorError: color('qx-color-semantic-error-text'),
  inputTextAreaTextFielTextFocusedBorderColor: color('qx-color-neutral-100'),
  inputTextAreaTextFielTextBorderRadius: radius('qx-radius-2'),
  inputTextAreaTextFielTextBorderSide: border('qx-border-hairline'),
  /** Has no effect. */
  inputTextAreaTextFielTextFloatingLabelBehavior: floatingLabelBehavior('never'),
  inputTextAreaTextFieldPlaceholderFontFamily: fontFamily('qx-font-family-paragraph'),
  inputTextAreaTextFieldPlaceholderFontSize: fontSize('qx-font-size-3'),
  inputTextAreaTextFieldPlaceholderFontWeight: fontWeight('qx-font-weight-normal'),
  inputTextAreaTextFieldPlaceholderLineHeight: lineHeight('qx-font-line-height-6'),
  inputTextAreaTextFieldPlaceholderColor: color('qx-color-interface-label-secondary'),
  inputTextAreaTextFieldHintTextFontFamily: fontFamily('qx-font-family-paragraph'),
  inputTextAreaTextFieldHintTextFontSize: fontSize('qx-font-size-1'),
  inputTextAreaTextFieldHintTextFontWeight: fontWeight('qx-font-weight-normal'),
  inputTextAreaTextFieldHintTextLineHeight: lineHeight('qx-font-line-height-4'),
  inputTextAreaTextFieldHintTextColor: color('qx-color-interface-label-secondary'),
  inputTextAreaTextFieldContentFontFamily: fontFamily('qx-font-family-paragraph'),
  inputTextAreaTextFieldContentFontSize: fontSize('qx-font-size-3'),
  inputTextAreaTextFieldContentFontWeight: fontWeight('qx-font-weight-normal'),
  inputTextAreaTextFieldContentLineHeight: lineHeight('qx-font-line-height-6'),
  inputTextAreaTextFieldContentColor: color('qx-color-interface-label-primary'),
  inputTextAreaTextFieldTopSpacing: space('qx-space-1'),
  maxLines: integer(),
  minLines: integer(),
  inputTextAreaTextFieldFillColor: color('qx-color-neutral-0'),
  inputTextAreaTextFieldKeyboardType: textInputType('multiline'),
}));
export type InputTextAreaStyle = RecordOf<typeof InputTextAreaStyle>;

/**
 * Not exported, so other modules reach these values through SearchStyle. The width is a space
 * token and not a literal, which means a change to the spacing scale also changes it.
 */
const SearchOptionsWidgetStyle = lazyStyleRecord('SearchOptionsWidgetStyle', () => ({
  size: dropdownSize('small'),
  width: space('qx-space-28'),
}));

/**
 * Text and icon colours are separate fields that name the same error token, and SearchStyle's
 * errorBorderColor names it as well. Changing the token recolours all three, while overriding one
 * field leaves the other two as they were.
 */
const ErrorLabelWidgetStyle = lazyStyleRecord('ErrorLabelWidgetStyle', () => ({
  icon: text('alert_octagon'),
  iconFontFamily: iconFontFamily('PavoIcons'),
  fontSize: fontSize('qx-font-size-1'),
  color: color('qx-color-semantic-error-text'),
  fontWeight: fontWeight('qx-font-weight-semibold'),
  spacing: space('qx-space-1'),
  padding: space('qx-space-1'),
  iconCollor: color('qx-color-semantic-error-text'),
  iconSize: iconSize('tiny'),
}));

/**
 * The size and variant come from the icon button enumerations and not from iconSize, so this icon
 * is styled as a button, unlike the prefix icon below.
 */
const SuffixIconWidgetStyle = lazyStyleRecord('SuffixIconWidgetStyle', () => ({
  variant: iconButtonVariant('tertiary'),
  icon: text('x'),
  iconFontFamily: iconFontFamily('PavoIcons'),
  size: iconButtonSize('small'),
}));

/**
 * Keeps two icon colours, one for the filled state and a paler role for the other, both from the
 * label tokens. There is no size field, so the icon's size has to come from elsewhere.
 */
const PrefixIconWidgetStyle = lazyStyleRecord('PrefixIconWidgetStyle', () => ({
  paddingRight: space('qx-space-2'),
  icon: text('search'),
  iconFontFamily: iconFontFamily('PavoIcons'),
  iconCollorFilled: color('qx-color-interface-label-primary'),
  iconCollor: color('qx-color-interface-label-secondary'),
}));

/**
 * Must stay below the four private records it nests: they are constants, and reading one before
 * its declaration has run throws. Most measures come in large and small pairs, and a new size
 * needs a value in each pair. Vertical padding runs opposite to the others, with qx-space-1 for
 * large and qx-space-2 for small, so do not assume the large field names the higher step. The
 * debounce is a plain integer in milliseconds, so 800 is 0.8 seconds.
 */
export const SearchStyle = lazyStyleRecord('PSearchStyle', () => ({
  searchFeldOptionsWidgetStyle: nestedWithDefaults(SearchOptionsWidgetStyle),
  errorLabelStyle: nestedWithDefaults(ErrorLabelWidgetStyle),
  suffixIconWidgetStyle: nestedWithDefaults(SuffixIconWidgetStyle),
  prefixIconWidgetStyle: nestedWithDefaults(PrefixIconWidgetStyle),
  smallFontSize: fontSize('qx-font-size-3'),
  largeFontSize: fontSize('qx-font-size-4'),
  /** Has no effect. */
  largeLineHeight: lineHeight('qx-font-line-height-6'),
  /** Has no effect. */
  smallLineHeight: lineHeight('qx-font-line-height-3'),
  largeSpaceLeft: space('qx-space-2'),
  smallSpaceLeft: space('qx-space-1'),
  largeSpaceRight: space('qx-space-4'),
  smallSpaceRight: space('qx-space-2'),
  largeHeight: space('qx-space-12'),
  smallHeight: space('qx-space-10'),
  largePaddingY: space('qx-space-1'),
  smallPaddingY: space('qx-space-2'),
  fontColor: color('qx-color-interface-label-primary'),
  fillColor: color('qx-color-interface-surface-primary'),
  hintColor: color('qx-color-interface-label-secondary'),
  errorBorderColor: color('qx-color-semantic-error-text'),
  fontWeight: fontWeight('qx-font-weight-medium'),
  wordSpacing: space('qx-space-0'),
  fontFamily: fontFamily('qx-font-family-paragraph'),
  borderRadius: radius('qx-radius-full'),
  borderWidth: border('qx-border-hairline'),
  debounceDurationMs: integer(800),
}));
export type SearchStyle = RecordOf<typeof SearchStyle>;

/**
 * The six image fields, three normal and three for errors, repeat one asset path, so replacing the
 * picture for one case leaves the other five unchanged. The dash pattern is built in two calls:
 * listOf(real) makes a factory for lists of numbers, and the second call gives it the default [5,
 * 4]. The key radius does not hide the imported radius function, since a property name in an
 * object literal creates no variable. The default image box is 114 wide by 100 high.
 */
export const FileUploaderStyle = lazyStyleRecord('PFileUploaderStyle', () => ({
  radius: radius('qx-radius-4'),
  containerMargin: space('qx-space-8'),
  dotColor: color('qx-color-semantic-info-basis'),
  errorColor: color('qx-color-semantic-error-text'),
  uploadImage: text('assets/file_uploader/file_uploader_placeholder.svg'),
  uploadDocument: text('assets/file_uploader/file_uploader_placeholder.svg'),
  uploadFile: text('assets/file_uploader/file_uploader_placeholder.svg'),
  uploadErrorImage: text('assets/file_uploader/file_uploader_placeholder.svg'),
  uploadErrorDocument: text('assets/file_uploader/file_uploader_placeholder.svg'),
  uploadErrorFile: text('assets/file_uploader/file_uploader_placeholder.svg'),
  packageName: text('trelliq_core'),
  dashPattern: listOf(real)([5, 4]),
  imageTopPadding: space('qx-space-6'),
  alertPadding: space('qx-space-4'),
  imageErrorTopPadding: space('qx-space-2'),
  imageBottomPadding: space('qx-space-2'),
  imageHeight: real(100),
  imageWidth: real(114),
  imageFit: boxFit('fill'),
  textFontSize: fontSize('qx-font-size-2'),
  textLineHeight: lineHeight('qx-font-line-height-5'),
  textFontWeight: fontWeight('qx-font-weight-normal'),
  textFontFamily: fontFamily('qx-font-family-paragraph'),
  textAlign: textAlign('center'),
  buttonTopPadding: space('qx-space-4'),
}));
export type FileUploaderStyle = RecordOf<typeof FileUploaderStyle>;
