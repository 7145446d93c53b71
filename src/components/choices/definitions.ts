import { dropdownSize, iconFontFamily, textOverflow } from '../../design/enumerations';
import { color, fontWeight } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound, plain } from '../../engine/nodes/fields';
import { header, nodes } from '../../engine/nodes/node';
import { isMap, placesOf, real, required, text, truth } from '../../records/kinds';
import { nested, prepared, record } from '../../records/record';
import { IconDefinition } from '../pictures/Icon';

const DropdownOptionProperties = record('DropdownOption', {
  ...header,
  label: text(''),
  value: text(''),
  /** Without effect. */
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
  children: placesOf(DropdownOption)([]),
  label: bound.text(''),
  size: bound.oneOf(dropdownSize)(),
  enabled: bound.truth(true),
  required: bound.truth(false),
  requiredText: bound.text(),
  errorText: bound.text(),
  /** On a page with a form it runs only with "Galvor:sendEvent": "true" among its parameters. */
  onItemSelected: action(),
  onBottomSheetClose: action(),
  buttonPrefixIcon: nested(IconDefinition)(),
  width: bound.real(),
  formVariant: bound.truth(true),
  styleOverrides: nested(DropdownStyleOverrides)(),
});

export const olderDropdownFields = {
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
