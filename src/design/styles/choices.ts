/*
 * Holds the default styles of controls that let a user pick, switch, slide or rate something. A
 * record is made by handing lazyStyleRecord a name and a callback, and the callback calls one
 * builder per field: token builders take a token name, enumeration builders take a named option,
 * and codecs such as real take a plain value. The records don't refer to one another, so values
 * that should agree between controls are repeated and have to be changed in each place. The
 * exported type beside a record is derived from that record and follows its fields.
 */
import { boolean, integer, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { iconFontFamily, iconSize, textAlign, textOverflow } from '../enumerations';
import { dropdownSize, inputTextSize, tapTargetSize } from '../inputEnumerations';
import { border, color, elevation, fontFamily, fontSize, fontWeight, lineHeight, radius, space } from '../tokens';
import { durationMs, glyphField, lazyStyleRecord } from '../values';

/**
 * The error icon is given as a glyph number together with its font family, and the number only
 * means something within that family. ToggleStyle repeats the same pair, so change both to keep
 * one error icon. iconSize here is a font size token, the same one as textErrorFontSize, which
 * makes the icon scale with the error text. Box size and rounding are plain numbers (24 and 4) and
 * don't follow token changes.
 */
export const CheckboxFieldStyle = lazyStyleRecord('PCheckboxFieldStyle', () => ({
  /** Has no effect. */
  rippleColor: color('qx-color-interface-surface-clear'),
  checkboxSize: real(24),
  /** Has no effect. */
  splashRadius: real(0),
  checkColor: color('qx-color-neutral-0'),
  /** Has no effect. */
  materialTapTargetSize: tapTargetSize('shrinkWrap'),
  enabledColor: color('qx-color-neutral-100'),
  enabledTextColor: color('qx-color-interface-label-primary'),
  disabledTextColor: color('qx-color-interface-label-disabled'),
  disabledColor: color('qx-color-interface-label-disabled'),
  errorColor: color('qx-color-semantic-error-basis'),
  round: real(4),
  leftLabelPadding: space('qx-space-4'),
  /** Has no effect. */
  leftEmptyLabelPadding: space('qx-space-0'),
  /** Has no effect. */
  topCheckboxPadding: space('qx-space-2'),
  textLabelFontSize: fontSize('qx-font-size-3'),
  textLabelFontFamily: fontFamily('qx-font-family-paragraph'),
  topErrorPadding: space('qx-space-1'),
  errorIcon: glyphField(62223, 'MaterialIcons'),
  iconColor: color('qx-color-semantic-error-text'),
  iconSize: fontSize('qx-font-size-1'),
  spaceBetweenIconAndText: space('qx-space-1'),
  textErrorFontSize: fontSize('qx-font-size-1'),
  textErrorColor: color('qx-color-semantic-error-text'),
  textErrorFontFamily: fontFamily('qx-font-family-paragraph'),
  textLineHeight: lineHeight('qx-font-line-height-6'),
}));
export type CheckboxFieldStyle = RecordOf<typeof CheckboxFieldStyle>;

/**
 * The disabled color uses the same token as the checkbox, but the enabled color does not: this
 * record takes the primary label color, the checkbox takes qx-color-neutral-100. Retuning one of
 * those tokens therefore changes only one of the two controls.
 */
export const RadioButtonStyle = lazyStyleRecord('PRadioButtonStyle', () => ({
  /** Has no effect. */
  paddingTop: space('qx-space-2'),
  disabledColor: color('qx-color-interface-label-disabled'),
  enabledColor: color('qx-color-interface-label-primary'),
  errorColor: color('qx-color-semantic-error-text'),
}));
export type RadioButtonStyle = RecordOf<typeof RadioButtonStyle>;

/**
 * scale is a factor, not a size: at 0.85 a control 40 units wide would be drawn 34 wide. Track and
 * active colors come in enabled and disabled pairs, so a new color for one state needs a matching
 * look at the other. The error icon, its message and activeColorErrorMessage name one error text
 * token separately. A key such as fontSize does not hide the imported builder of the same name,
 * because object keys create no variable.
 */
export const ToggleStyle = lazyStyleRecord('PToggleStyle', () => ({
  scale: real(0.85),
  iconError: glyphField(62223, 'MaterialIcons'),
  iconErrorSize: fontSize('qx-font-size-3'),
  iconErrorColor: color('qx-color-semantic-error-text'),
  fontSize: fontSize('qx-font-size-3'),
  fontColor: color('qx-color-interface-label-primary'),
  fontFamily: fontFamily('qx-font-family-paragraph'),
  iconSpacing: space('qx-space-1'),
  labelPaddingLeft: space('qx-space-4'),
  errorMessagePaddingTop: space('qx-space-2'),
  trackColor: color('qx-color-interface-label-disabled'),
  activeColor: color('qx-color-semantic-success-basis'),
  trackColorDisabled: color('qx-color-interface-surface-secondary'),
  activeColorDisabled: color('qx-color-semantic-success-background'),
  activeColorErrorMessage: color('qx-color-semantic-error-text'),
  errorMessageFontSize: fontSize('qx-font-size-1'),
  errorMessageFontColor: color('qx-color-semantic-error-text'),
  errorMessageFontFamily: fontFamily('qx-font-family-paragraph'),
}));
export type ToggleStyle = RecordOf<typeof ToggleStyle>;

/**
 * An icon is described by two fields, a name and a font family, which have to be changed together
 * because a name is looked up within a family. The check and close icons each have their own pair.
 * Height is a fixed 32 while the vertical paddings and line height are tokens, so raising those
 * tokens does not make the height field grow. Left and right padding differ on purpose of layout:
 * they name qx-space-2 and qx-space-4.
 */
export const ChipStyle = lazyStyleRecord('PChipStyle', () => ({
  backgroundDisabledColor: color('qx-color-interface-surface-primary'),
  backgroundDefaultColor: color('qx-color-neutral-0'),
  backgroundHighlightColor: color('qx-color-semantic-info-background'),
  checkIconColor: color('qx-color-semantic-info-text'),
  borderColor: color('qx-color-interface-surface-secondary'),
  cornerRadius: radius('qx-radius-full'),
  /** Has no effect. */
  overlayColor: color('qx-color-interface-surface-primary'),
  defaultLabelColor: color('qx-color-interface-label-primary'),
  disabledLabelColor: color('qx-color-interface-label-disabled'),
  defaultIconRemoveColor: color('qx-color-semantic-info-text'),
  disabledIconRemoveColor: color('qx-color-interface-label-disabled'),
  disabledLeftIconColor: color('qx-color-interface-label-disabled'),
  defaultLeftIconColor: color('qx-color-interface-label-primary'),
  leftIconPadding: space('qx-space-1'),
  leftPadding: space('qx-space-2'),
  rightPadding: space('qx-space-4'),
  topPadding: space('qx-space-1'),
  bottomPadding: space('qx-space-1'),
  iconRemoveLeftPadding: space('qx-space-2'),
  borderWidth: border('qx-border-hairline'),
  fontFamily: fontFamily('qx-font-family-paragraph'),
  fontWeight: fontWeight('qx-font-weight-medium'),
  fontSize: fontSize('qx-font-size-2'),
  lineHeight: lineHeight('qx-font-line-height-3'),
  height: real(32),
  checkIconName: text('check'),
  checkIconFontFamily: iconFontFamily('PavoIcons'),
  closeIconName: text('x'),
  closeIconFontFamily: iconFontFamily('PavoIcons'),
}));
export type ChipStyle = RecordOf<typeof ChipStyle>;

/**
 * Selection has three color variants: the plain one uses the info color, the positive one success
 * and the negative one error. In the positive and negative variants the icon and the selected
 * border name the same token, so change them as a pair. iconSize is a named option here, not a
 * number as in RatingStyle, so the two values are not interchangeable. The height of 56 is a
 * minimum, which leaves room for longer content.
 */
export const OptionSelectStyle = lazyStyleRecord('POptionSelectStyle', () => ({
  minHeight: real(56),
  backgorund: color('qx-color-neutral-0'),
  iconColorPositive: color('qx-color-semantic-success-basis'),
  iconColorNegative: color('qx-color-semantic-error-basis'),
  /** Has no effect. */
  selectedIconColor: color('qx-color-semantic-success-basis'),
  borderSize: border('qx-border-thick'),
  borderSizeTapping: border('qx-border-thin'),
  borderColor: color('qx-color-interface-surface-secondary'),
  borderColorSelected: color('qx-color-semantic-info-basis'),
  borderColorSelectedPositive: color('qx-color-semantic-success-basis'),
  borderColorSelectedNegative: color('qx-color-semantic-error-basis'),
  padding: space('qx-space-4'),
  spacingBottom: space('qx-space-4'),
  innerPadding: space('qx-space-2'),
  borderRadiusSmall: radius('qx-radius-1'),
  borderRadiusMedium: radius('qx-radius-2'),
  borderRadiusLarge: radius('qx-radius-4'),
  /** Has no effect. */
  radioPaddingTop: space('qx-space-0'),
  iconPositive: text('check'),
  iconNegative: text('x'),
  iconSize: iconSize('large'),
  elevation: elevation('qx-elevation-2'),
  /** Has no effect. */
  backgroundDisabled: color('qx-color-interface-label-primary'),
  borderColorDisabled: color('qx-color-interface-surface-primary'),
  borderSizeDisabled: border('qx-border-hairline'),
}));
export type OptionSelectStyle = RecordOf<typeof OptionSelectStyle>;

/**
 * Among the item fields, only the font color has separate selected and unselected values. Size,
 * weight and line height are shared, so a label takes the same room in both states and selecting
 * it does not shift its neighbors. The indicator and its container both use the full radius;
 * changing one alone would leave their rounded ends mismatched. The transition lasts 250 ms, a
 * quarter of a second.
 */
export const SegmentedControlsStyle = lazyStyleRecord('PSegmentedControlsStyle', () => ({
  transitionDuration: durationMs(250),
  itemHorizontalSpacing: space('qx-space-4'),
  itemFontFamily: fontFamily('qx-font-family-paragraph'),
  itemFontSize: fontSize('qx-font-size-2'),
  itemLineHeight: lineHeight('qx-font-line-height-3'),
  itemFontWeight: fontWeight('qx-font-weight-medium'),
  selectedItemFontColor: color('qx-color-interface-label-primary'),
  unselectedItemFontColor: color('qx-color-interface-label-secondary'),
  itemTextAlign: textAlign('center'),
  itemTextOverflow: textOverflow('ellipsis'),
  indicatorColor: color('qx-color-neutral-0'),
  indicatorBorderRadius: radius('qx-radius-full'),
  indicatorBoxShadow: elevation('qx-elevation-2'),
  containerHeight: real(40),
  containerColor: color('qx-color-interface-surface-primary'),
  containerBorderRadius: radius('qx-radius-full'),
}));
export type SegmentedControlsStyle = RecordOf<typeof SegmentedControlsStyle>;

/** Has no effect. */
export const SelectFieldStyle = lazyStyleRecord('PSelectFieldStyle', () => ({
  border: boolean(false),
  round: real(4),
  iconSize: real(24),
  iconSizeError: real(18),
  spaceIconText: real(6),
  contentPadding: real(12),
}));
export type SelectFieldStyle = RecordOf<typeof SelectFieldStyle>;

/** Has no effect. */
export const SelectPocStyle = lazyStyleRecord('PSelectPocStyle', () => ({
  round: real(16),
  iconSize: real(30),
  iconSizeError: real(18),
  spaceIconText: real(6),
  contentPadding: real(12),
}));
export type SelectPocStyle = RecordOf<typeof SelectPocStyle>;

/**
 * contentPadding is a plain 0 here but a space token in MultipleSelectionDropdownStyle, so a
 * change to the spacing scale reaches only the latter. The medium default corresponds to the
 * height of 40 that DropdownButtonStyle lists for that size.
 */
export const SingleSelectionDropdownStyle = lazyStyleRecord('PSingleSelectionDropdownStyle', () => ({
  contentPadding: real(0),
  defaultButtonSize: dropdownSize('medium'),
  itemMaxLines: integer(2),
}));
export type SingleSelectionDropdownStyle = RecordOf<typeof SingleSelectionDropdownStyle>;

/**
 * itemMaxLines repeats the limit of 2 from SingleSelectionDropdownStyle. Nothing links the two
 * numbers, so change both if the lists should keep cutting text at the same length.
 */
export const MultipleSelectionDropdownStyle = lazyStyleRecord('PMultipleSelectionDropdownStyle', () => ({
  contentPadding: space('qx-space-4'),
  /** Has no effect. */
  defaultButtonSize: dropdownSize('medium'),
  itemMaxLines: integer(2),
  itemBottomPadding: space('qx-space-4'),
}));
export type MultipleSelectionDropdownStyle = RecordOf<typeof MultipleSelectionDropdownStyle>;

/**
 * The left and right icons have a font family each, so one side can move to another icon font
 * without the other. trackHeight is taken from the spacing scale, which means that a change to
 * qx-space-1 also changes the thickness of the track.
 */
export const SliderStyle = lazyStyleRecord('PSliderStyle', () => ({
  sliderDotColor: color('qx-color-neutral-100'),
  /** Has no effect. */
  activeTickMarkColor: color('qx-color-interface-surface-clear'),
  /** Has no effect. */
  inactiveTickMarkColor: color('qx-color-interface-surface-clear'),
  /** Has no effect. */
  qxColorInterfaceSurfaceClear: color('qx-color-interface-surface-clear'),
  sliderLineColor: color('qx-color-interface-surface-secondary'),
  trackHeight: space('qx-space-1'),
  heightSpaceButtonSlider: space('qx-space-2'),
  iconColor: color('qx-color-interface-label-primary'),
  iconColorDisabled: color('qx-color-interface-label-disabled'),
  leftIcon: text('minus'),
  rightIcon: text('plus'),
  iconFontFamilyLeft: iconFontFamily('PavoIcons'),
  iconFontFamilyRight: iconFontFamily('PavoIcons'),
}));
export type SliderStyle = RecordOf<typeof SliderStyle>;

/**
 * debounceDurationMs is a plain integer whose unit is given only by its name, unlike the
 * durationMs field in SegmentedControlsStyle. With ordinary trailing debouncing, input at 0 ms and
 * again at 500 ms takes effect at 1300 ms, since the second input restarts the wait of 800. The
 * track color is split into an active and an inactive part, whereas SliderStyle has a single line
 * color.
 */
export const RangeSliderStyle = lazyStyleRecord('PRangeSliderStyle', () => ({
  sliderDotColor: color('qx-color-neutral-100'),
  /** Has no effect. */
  activeTickMarkColor: color('qx-color-interface-surface-clear'),
  /** Has no effect. */
  inactiveTickMarkColor: color('qx-color-interface-surface-clear'),
  trackHeight: space('qx-space-1'),
  /** Has no effect. */
  heightSpaceButtonSlider: space('qx-space-2'),
  inputWrapperBottomSpacing: space('qx-space-6'),
  sliderActiveColor: color('qx-color-interface-label-primary'),
  sliderInactiveColor: color('qx-color-interface-surface-secondary'),
  labelsWrapperTopSpacing: space('qx-space-2'),
  labelsSpacing: space('qx-space-4'),
  labelColor: color('qx-color-interface-label-primary'),
  labelFontFamily: fontFamily('qx-font-family-paragraph'),
  labelLineHeight: lineHeight('qx-font-line-height-6'),
  labelFontSize: fontSize('qx-font-size-3'),
  inputTextWidth: real(88),
  inputTextSize: inputTextSize('medium'),
  debounceDurationMs: integer(800),
}));
export type RangeSliderStyle = RecordOf<typeof RangeSliderStyle>;

/**
 * Spacing adds to the icon size instead of being part of it. With these defaults a row of five
 * icons is 5 × 40 + 4 × 0 = 200 wide; a spacing of 4 would make it 216.
 */
export const RatingStyle = lazyStyleRecord('PRatingStyle', () => ({
  iconSize: real(40),
  spacing: real(0),
  runSpacing: real(0),
  fullRatingWidgetColor: color('qx-color-neutral-100'),
  emptyRatingWidgetColor: color('qx-color-neutral-100'),
}));
export type RatingStyle = RecordOf<typeof RatingStyle>;

/**
 * The three button heights rise in steps of 8, from 32 through 40 to 48, and need to stay in step
 * with the sizes that dropdownSize accepts. The text has a smaller font size for the small button,
 * while the label has one size throughout. Two radii exist because the form variant has its own
 * corners, separate from the full rounding of the button. suffixIcon is a name within
 * iconFontFamily, so change them together.
 */
export const DropdownButtonStyle = lazyStyleRecord('PDropdownButtonStyle', () => ({
  /** Has no effect. */
  contentPadding: space('qx-space-4'),
  formVariantBorderRadius: radius('qx-radius-2'),
  buttonBorderRadius: radius('qx-radius-full'),
  smallButtonHeight: real(32),
  largeButtonHeight: real(48),
  mediumButtonHeight: real(40),
  iconFontFamily: iconFontFamily('PavoIcons'),
  enabledColor: color('qx-color-interface-label-primary'),
  disabledColor: color('qx-color-interface-label-secondary'),
  fillColor: color('qx-color-neutral-0'),
  errorColor: color('qx-color-semantic-error-text'),
  /** Has no effect. */
  defaultSize: dropdownSize('medium'),
  borderWidth: border('qx-border-hairline'),
  fontFamily: fontFamily('qx-font-family-paragraph'),
  fontweight: fontWeight('qx-font-weight-semibold'),
  labelFontSize: fontSize('qx-font-size-2'),
  labelLineHeight: lineHeight('qx-font-line-height-5'),
  labelPaddingBottom: space('qx-space-1'),
  textLeftPadding: space('qx-space-4'),
  suffixIcon: text('chevron_down'),
  textFontSize: fontSize('qx-font-size-3'),
  textFontSizeSmall: fontSize('qx-font-size-2'),
  borderColor: color('qx-color-interface-surface-secondary'),
}));
export type DropdownButtonStyle = RecordOf<typeof DropdownButtonStyle>;
