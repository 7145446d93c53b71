import { iconFontFamily, textOverflow } from '../../design/enumerations';
import { dropdownSize } from '../../design/inputEnumerations';
import { color, fontWeight } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound, knownNameOf } from '../../engine/nodes/fields';
import { header, nodes } from '../../engine/nodes/node';
import { boolean, isMap, listWithGapsOf, real, required, text } from '../../records/codecs';
import { nested, prepared, record } from '../../records/record';
import { IconDefinition } from '../pictures/Icon';

const DropdownOptionProperties = record('DropdownOption', {
  ...header,
  /** The text that shoppers read. */
  label: text(''),
  /** The value that is sent to the backend. */
  value: text(''),
  /** Has no effect. */
  prefixIcon: nested(IconDefinition)(),
  /** The text for screen readers. Default: the label. */
  semanticLabel: text(),
  /** What happens to a label that is too long. */
  textOverflow: knownNameOf(textOverflow)(),
});

/** An option of a dropdown. Its properties can be in the `parameters` of the node, or directly in the node. */
export const DropdownOption = prepared(DropdownOptionProperties, (option) =>
  isMap(option.parameters) ? { prefixIcon: option.parameters.icon, ...option.parameters, ...option } : option,
);

export const DropdownStyleOverrides = record('DropdownStyleOverrides', {
  /** The radius of the corners in pixels, if `formVariant` is true. */
  formVariantBorderRadius: bound.real(),
  /** The radius of the corners in pixels, if `formVariant` is false. */
  buttonBorderRadius: bound.real(),
  /** In pixels. */
  smallButtonHeight: bound.real(),
  /** In pixels. */
  largeButtonHeight: bound.real(),
  /** In pixels. */
  mediumButtonHeight: bound.real(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
  /** The colour of the text. */
  enabledColor: bound.oneOf(color)(),
  /** The colour of the text while the dropdown is disabled. */
  disabledColor: bound.oneOf(color)(),
  /** The background colour. */
  fillColor: bound.oneOf(color)(),
  errorColor: bound.oneOf(color)(),
  /** In pixels. */
  borderWidth: bound.real(),
  fontFamily: bound.text(),
  fontWeight: bound.oneOf(fontWeight)(),
  /** In pixels. */
  labelFontSize: bound.real(),
  /** The line height of the label, in pixels. The name of this property is misspelled: it has no "t" at the end. */
  labelLineHeigh: bound.real(),
  /** The space below the label, in pixels. */
  labelPaddingBottom: bound.real(),
  /** The space before the text, in pixels. */
  textLeftPadding: bound.real(),
  /** The icon at the end. Default: an arrow that points down. */
  suffixIcon: nested(IconDefinition)(),
  /** In pixels. */
  textFontSize: bound.real(),
  /** The space around the options in the tray, in pixels. */
  contentPadding: bound.real(),
  borderColor: bound.oneOf(color)(),
});

export const SingleSelectionDropdownDefinition = record('SingleSelectionDropdownDefinition', {
  ...header,
  /** The name under which the `value` of the selected option is sent to the backend. */
  formId: text(''),
  /** The text that is shown while nothing is selected. */
  placeholderButtonText: bound.text(),
  /**
   * The position of the option that is initially selected, counted from 0. If there is only one option, it is always
   * selected.
   */
  selectedIndex: bound.integer(),
  /** The options. */
  children: listWithGapsOf(DropdownOption)([]),
  /** A label above the dropdown. It is only shown if `formVariant` is true. */
  label: bound.text(''),
  /** Default: the size that is set in the theme. */
  size: bound.oneOf(dropdownSize)(),
  /** If false, shoppers can't open the dropdown. */
  enabled: bound.boolean(true),
  /** Whether an option must be selected. */
  required: bound.boolean(false),
  /** The error message if `required` is true and nothing is selected. */
  requiredText: bound.text(),
  /** An error message from the backend. The message disappears once the shopper has opened and closed the dropdown. */
  errorText: bound.text(),
  /**
   * The action that runs when an option is selected. On a page with a "form", the action only runs if its parameters
   * contain "Galvor:sendEvent": "true".
   */
  onItemSelected: action(),
  /** The action that runs when the list of options closes, if an option is selected. */
  onBottomSheetClose: action(),
  /** An icon before the text. */
  buttonPrefixIcon: nested(IconDefinition)(),
  /** In pixels. Default: the full width. */
  width: bound.real(),
  /** If true, the dropdown looks like a form field, with a label above it. If false, it looks like a button. */
  formVariant: bound.boolean(true),
  styleOverrides: nested(DropdownStyleOverrides)(),
});

export const olderDropdownFields = {
  formId: text(''),
  hintText: text(),
  children: required(nodes()),
  title: text(''),
  size: text('medium'),
  dense: boolean(false),
  bold: boolean(false),
  border: boolean(true),
  iconArrow: boolean(true),
  enabled: boolean(true),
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
