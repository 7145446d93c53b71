import {
  dropdownSize,
  iconFontFamily,
  iconSize,
  optionSelectKind,
  optionSelectVariant,
  size,
  textOverflow,
} from '../../design/enumerations';
import {
  border,
  color,
  elevation,
  fontFamily,
  fontSize,
  fontWeight,
  lineHeight,
  radius,
  space,
} from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound, plain, written } from '../../engine/nodes/fields';
import { header, node, nodes } from '../../engine/nodes/node';
import { integer, isMap, listOf, oneOf, real, required, text, truth } from '../../records/kinds';
import { nested, prepared, record } from '../../records/record';
import { IconDefinition } from '../pictures/definitions';

export const SegmentedControlsDefinition = record('SegmentedControlsDefinition', {
  ...header,
  initialSelection: plain(oneOf(['left', 'middle', 'right']))('left'),
  items: bound.texts([]),
  onChanged: action(),
});

export const ChipStyleOverrides = record('ChipStyleOverrides', {
  backgroundColor: bound.oneOf(color)(),
  checkIconColor: bound.oneOf(color)(),
  checkIconSize: bound.real(),
  leftIconSize: bound.real(),
  fontFamily: bound.oneOf(fontFamily)(),
  fontWeight: bound.oneOf(fontWeight)(),
  fontSize: bound.oneOf(fontSize)(),
  lineHeight: bound.oneOf(lineHeight)(),
  defaultLabelColor: bound.oneOf(color)(),
  disabledLabelColor: bound.oneOf(color)(),
  defaultIconRemoveColor: bound.oneOf(color)(),
  disabledIconRemoveColor: bound.oneOf(color)(),
  defaultLeftIconColor: bound.oneOf(color)(),
  disabledLeftIconColor: bound.oneOf(color)(),
  checkIconName: bound.text(),
  checkIconFontFamily: bound.oneOf(iconFontFamily)(),
  closeIconName: bound.text(),
  closeIconFontFamily: bound.oneOf(iconFontFamily)(),
});

export const ChipDefinition = record('ChipDefinition', {
  ...header,
  label: required(bound.text()),
  leftIcon: nested(IconDefinition)(),
  onTap: action(),
  onSaved: action(),
  disabled: bound.truth(false),
  selected: bound.truth(false),
  semanticLabel: bound.text(),
  variant: bound.oneOf(oneOf(['nonRemovable', 'removable']))('nonRemovable'),
  formId: bound.name(''),
  styleOverrides: nested(ChipStyleOverrides)(),
});

export const SelectPocDefinition = record('SelectPocDefinition', {
  ...header,
  selectedIndex: integer(),
  children: required(nodes()),
  title: text(''),
  /** Without effect. */
  subTextLabel: text(),
  action: action(),
  /** Without effect. */
  semanticTitle: text(),
  semanticClose: text(),
  semanticLabel: text(),
});

export const SliderDefinition = record('SliderDefinition', {
  ...header,
  range: required(bound.integer()),
  steps: bound.integer(1),
  semanticLabel: bound.text(),
  semanticMinus: bound.text(),
  semanticPlus: bound.text(),
  onChanged: required(action()),
});

export const RangeSliderValue = record('RangeSliderValue', {
  start: required(bound.real()),
  end: required(bound.real()),
});

export const RangeSliderStyleOverrides = record('RangeSliderStyleOverrides', {
  sliderDotColor: bound.oneOf(color)(),
  sliderInactiveColor: bound.oneOf(color)(),
  sliderActiveColor: bound.oneOf(color)(),
  debounceDurationMs: bound.milliseconds(),
});

export const RangeSliderDefinition = record('RangeSliderDefinition', {
  ...header,
  formId: written(bound.text)(''),
  semanticLabel: bound.text(),
  min: bound.real(0),
  max: bound.real(1),
  initialValue: required(nested(RangeSliderValue)()),
  steps: bound.integer(1),
  startLabel: bound.text(),
  endLabel: bound.text(),
  minLabel: bound.text(),
  maxLabel: bound.text(),
  onChanged: required(action()),
  onSaved: action(),
  styleOverrides: nested(RangeSliderStyleOverrides)(),
});

export const ToggleStyleOverrides = record('ToggleStyleOverrides', {
  trackColor: bound.oneOf(color)(),
  activeColor: bound.oneOf(color)(),
  trackColorDisabled: bound.oneOf(color)(),
  activeColorDisabled: bound.oneOf(color)(),
  activeColorErrorMessage: bound.oneOf(color)(),
  labelPaddingLeft: bound.real(),
  errorMessagePaddingTop: bound.real(),
  fontSize: bound.real(),
  color: bound.oneOf(color)(),
  fontFamily: bound.text(),
  iconError: nested(IconDefinition)(),
  iconErrorColor: bound.oneOf(color)(),
  iconErrorSize: bound.real(),
  iconSpacing: bound.real(),
  errorMessageFontSize: bound.real(),
  errorMessageColor: bound.oneOf(color)(),
  errorMessageFontFamily: bound.text(),
});

export const ToggleDefinition = record('ToggleDefinition', {
  ...header,
  value: bound.truth(false),
  isDisabled: bound.truth(false),
  onChanged: action(),
  onTrue: action(),
  onFalse: action(),
  label: bound.text(),
  errorMessage: bound.text(),
  semanticLabel: bound.text(),
  styleOverrides: nested(ToggleStyleOverrides)(),
});

export const RadioGroupItem = record('RadioGroupItem', {
  ...header,
  selectedValue: required(bound.name()),
  label: required(bound.text()),
  value: required(bound.name()),
  onChanged: action(),
  errorMessage: bound.text(''),
});

export const RadioGroupDefinition = record('RadioGroupDefinition', {
  ...header,
  radios: required(listOf(RadioGroupItem)()),
  groupValue: bound.name(''),
  formId: bound.name(),
  onChanged: action(),
  onSaved: action(),
});

export const RatingStyleOverrides = record('RatingStyleOverrides', {
  iconSize: bound.real(),
  spacing: bound.real(),
  runSpacing: bound.real(),
  fullRatingWidgetColor: bound.oneOf(color)(),
  emptyRatingWidgetColor: bound.oneOf(color)(),
});

export const RatingDefinition = record('RatingDefinition', {
  ...header,
  rating: bound.integer(0),
  minRating: bound.integer(0),
  itemCount: bound.integer(5),
  semanticLabel: bound.text(),
  fullRating: bound.node(),
  emptyRating: bound.node(),
  onSaved: action(),
  onChanged: action(),
  lowRatingThreshold: bound.integer(),
  highRatingThreshold: bound.integer(),
  lowRatingCallback: action(),
  highRatingCallback: action(),
  unselectedCallback: action(),
  formId: bound.name(''),
  allowUnselect: bound.truth(true),
  styleOverrides: nested(RatingStyleOverrides)(),
});

export const CheckboxStyleOverrides = record('CheckboxStyleOverrides', {
  enabledTextColor: bound.oneOf(color)(),
  disabledTextColor: bound.oneOf(color)(),
  rippleColor: bound.oneOf(color)(),
  checkColor: bound.oneOf(color)(),
  enabledColor: bound.oneOf(color)(),
  disabledColor: bound.oneOf(color)(),
  errorColor: bound.oneOf(color)(),
  iconErrorColor: bound.oneOf(color)(),
  textErrorColor: bound.oneOf(color)(),
});

export const CheckboxDefinition = record('CheckboxDefinition', {
  ...header,
  text: bound.text(''),
  formId: bound.name(''),
  initialValue: bound.truth(false),
  enabled: bound.truth(true),
  tristate: bound.truth(false),
  requireText: bound.text(),
  onChanged: action(),
  onChecked: action(),
  onUnchecked: action(),
  semanticLabel: bound.text(),
  styleOverrides: nested(CheckboxStyleOverrides)(),
  maxLines: bound.integer(5),
});

const DropdownOptionProperties = record('DropdownOption', {
  ...header,
  label: text(''),
  value: text(''),
  prefixIcon: nested(IconDefinition)(),
  semanticLabel: text(),
  textOverflow: plain(textOverflow)(),
});

/** An option of a dropdown is a node; its properties stand in its "parameters" or beside them. */
export const DropdownOption = prepared(DropdownOptionProperties, (option) =>
  isMap(option.parameters) ? { prefixIcon: option.parameters.icon, ...option.parameters, ...option } : option,
);

export const DropdownStyleOverrides = record('DropdownStyleOverrides', {
  formVariantBorderRadius: bound.real(),
  buttonBorderRadius: bound.real(),
  smallButtonHeight: bound.real(),
  largeButtonHeight: bound.real(),
  mediumButtonHeight: bound.real(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
  enabledColor: bound.oneOf(color)(),
  disabledColor: bound.oneOf(color)(),
  fillColor: bound.oneOf(color)(),
  errorColor: bound.oneOf(color)(),
  borderWidth: bound.real(),
  fontFamily: bound.text(),
  fontWeight: bound.oneOf(fontWeight)(),
  labelFontSize: bound.real(),
  labelLineHeigh: bound.real(),
  labelPaddingBottom: bound.real(),
  textLeftPadding: bound.real(),
  suffixIcon: nested(IconDefinition)(),
  textFontSize: bound.real(),
  contentPadding: bound.real(),
  borderColor: bound.oneOf(color)(),
});

export const SingleSelectionDropdownDefinition = record('SingleSelectionDropdownDefinition', {
  ...header,
  formId: text(''),
  placeholderButtonText: bound.text(),
  selectedIndex: bound.integer(),
  children: listOf(DropdownOption)([]),
  label: bound.text(''),
  size: bound.oneOf(dropdownSize)(),
  enabled: bound.truth(true),
  required: bound.truth(false),
  requiredText: bound.text(),
  errorText: bound.text(),
  onItemSelected: action(),
  onBottomSheetClose: action(),
  buttonPrefixIcon: nested(IconDefinition)(),
  width: bound.real(),
  formVariant: bound.truth(true),
  styleOverrides: nested(DropdownStyleOverrides)(),
});

export const MultipleSelectionDropdownDefinition = record('MultipleSelectionDropdownDefinition', {
  ...header,
  formId: text(''),
  placeholderButtonText: bound.text(),
  selectedIndexes: bound.integers(),
  children: listOf(DropdownOption)([]),
  label: bound.text(''),
  size: bound.oneOf(dropdownSize)('medium'),
  enabled: bound.truth(true),
  required: bound.truth(false),
  requiredText: bound.text(),
  errorText: bound.text(),
  onItemsSelected: action(),
  onBottomSheetClose: action(),
  buttonPrefixIcon: nested(IconDefinition)(),
  width: bound.real(),
  formVariant: bound.truth(false),
  styleOverrides: nested(DropdownStyleOverrides)(),
});

export const OptionSelectStyleOverrides = record('OptionSelectStyleOverrides', {
  minHeight: written(bound.real)(),
  icon: written(bound.text)(),
  padding: written(bound.oneOf(space))(),
  spacingBottom: written(bound.oneOf(space))(),
  innerPadding: written(bound.oneOf(space))(),
  backgorund: written(bound.oneOf(color))(),
  iconColor: written(bound.oneOf(color))(),
  selectedIconColor: written(bound.oneOf(color))(),
  borderColor: written(bound.oneOf(color))(),
  borderColorSelected: written(bound.oneOf(color))(),
  borderSize: written(bound.oneOf(border))(),
  borderSizeTapping: written(bound.oneOf(border))(),
  borderRadius: written(bound.oneOf(radius))(),
  iconSize: written(bound.oneOf(iconSize))(),
  elevation: written(bound.oneOf(elevation))(),
});

export const OptionSelectDefinition = record('OptionSelectDefinition', {
  ...header,
  child: written(bound.node)(),
  value: written(bound.any)(),
  selectedValue: written(bound.text)(),
  onTap: action(),
  selected: written(bound.truth)(false),
  elevation: written(bound.truth)(false),
  shrinkWrap: written(bound.truth)(true),
  enabled: written(bound.truth)(true),
  variant: written(bound.oneOf(optionSelectVariant))('single'),
  kind: written(bound.oneOf(optionSelectKind))('defaultState'),
  formId: written(bound.text)(''),
  corner: written(bound.oneOf(size))('medium'),
  styleOverrides: nested(OptionSelectStyleOverrides)(),
});

export const OptionSelectGroupDefinition = record('OptionSelectGroupDefinition', {
  ...header,
  children: required(bound.nodes()),
  selectedValue: bound.name(''),
  variant: bound.oneOf(optionSelectVariant)('single'),
  kind: bound.oneOf(optionSelectKind)('defaultState'),
});

export const SelectPocItemDefinition = record('SelectPocItemDefinition', {
  ...header,
  id: required(text()),
  poc: required(text()),
  subText: text(),
  textOverflow: plain(textOverflow)(),
  semanticLabel: text(),
  skeleton: text(),
});

export const ToggleLegacyProperties = record('ToggleLegacyProperties', {
  formId: required(text()),
  value: truth(false),
  activeColor: text(),
  thumbColor: text(),
  trackColor: text(),
  onChanged: action(),
  semanticLabel: text(),
});

export const RatingLegacyProperties = record('RatingLegacyProperties', {
  rating: integer(0),
  minRating: integer(0),
  itemCount: integer(5),
  iconSize: real(40),
  formId: text(''),
  semanticLabel: text(),
  fullRating: node(),
  emptyRating: node(),
  onChanged: action(),
  itemPadding: text(),
});

export const CheckboxLegacyProperties = record('CheckboxLegacyProperties', {
  formId: text(''),
  label: node(),
  initialValue: truth(false),
  enabled: truth(true),
  requireText: text(),
  color: text(),
  backgroundColor: text(),
  onChanged: action(),
  semanticLabel: text(),
  maxLines: integer(),
});

const olderDropdownFields = {
  formId: text(''),
  hintText: text(),
  children: required(nodes()),
  title: text(''),
  size: text('medium'),
  dense: truth(false),
  bold: truth(false),
  border: truth(true),
  iconArrow: truth(true),
  enabled: truth(true),
  requireText: text(),
  contentPadding: real(),
  color: text(),
  backgroundColor: text(),
  textAlign: text('left'),
  action: action(),
  semanticTitle: text(),
  semanticClose: text(),
  semanticLabel: text(),
};

export const SingleSelectionDropdownLegacyProperties = record('SingleSelectionDropdownLegacyProperties', {
  ...olderDropdownFields,
  selectedIndex: integer(),
});

export const MultipleSelectionDropdownLegacyProperties = record('MultipleSelectionDropdownLegacyProperties', {
  ...olderDropdownFields,
  selectedIndexes: listOf(integer)([]),
});
