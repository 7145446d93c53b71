import { axis, smallOrMedium, textAlign } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { integer, listOf, required, text } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { BoxShadowOverrides } from '../cards/boxShadow';
import { amount } from './limits';

const QuantityAddSuggestedItem = record('QuantityAddSuggestedItem', {
  label: required(text()),
  value: required(integer()),
});

const pickerFields = {
  identifier: bound.text(''),
  hType: bound.text(''),
  /** Without effect. */
  additionalInfo: bound.textMap(),
  initialValue: amount(),
  start: amount(0),
  end: amount(9999),
  warningValue: amount(10000),
  warningMessage: bound.text(),
  errorMessage: bound.text(),
  onChanged: action(),
  onBlur: action(),
  enableBlur: bound.truth(false),
  initialValidation: bound.truth(false),
  disabled: bound.truth(false),
  /** Without effect: what shoppers have set stays in any case. */
  keepAlive: bound.truth(false),
  semanticLabel: bound.text(),
  replacementKey: bound.text(),
};

const quantityAddFields = {
  ...pickerFields,
  suggestValue: amount(),
  /** Without effect. */
  onWarning: action(),
  isLoading: bound.truth(false),
  /** Without effect. */
  allowOverflow: bound.truth(false),
  addButtonText: bound.text(''),
  updateButtonText: bound.text(''),
  /** Without effect. */
  isSelected: bound.truth(false),
  onAddPressed: action(),
  suggestedItems: listOf(QuantityAddSuggestedItem)(),
};

export const CustomQuantityAddDefinition = record('CustomQuantityAddDefinition', {
  ...header,
  ...quantityAddFields,
  infoTrayContent: bound.node(),
  infoTrayTitle: bound.node(),
  returnableInfoTitle: bound.text(''),
  returnableInfoMessage: bound.text(''),
  returnableSavingsText: bound.text(''),
  initialReturnableQuantity: amount(0),
  returnableQuantityStart: amount(0),
  packSize: amount(1),
  onReturnableBlur: action(),
  onReturnableChanged: action(),
});

export const QuantifierDefinition = record('QuantifierDefinition', {
  ...header,
  size: bound.oneOf(smallOrMedium)('small'),
  value: amount(0),
  disabled: bound.truth(false),
  onChanged: action(),
  /** Without effect: what shoppers have set stays in any case. */
  keepAlive: bound.truth(false),
  onBlur: action(),
  enableBlur: bound.truth(false),
  onMinusPressed: action(),
  onPlusPressed: action(),
  minusDisabled: bound.truth(false),
  plusDisabled: bound.truth(false),
  /** What screen readers call the number. */
  semanticLabel: bound.text(),
});

const ScrollableQuantifierStyleOverrides = record('ScrollableQuantifierStyleOverrides', {
  width: bound.real(),
  height: bound.real(),
  viewportFraction: bound.real(),
  scrollDirection: bound.oneOf(axis)(),
  backgroundColor: bound.oneOf(color)(),
  boxShadow: nested(BoxShadowOverrides)(),
  borderRadius: bound.real(),
  horizontalPadding: bound.real(),
  colorText: bound.oneOf(color)(),
  opacity: bound.real(),
  fontColorDisabled: bound.oneOf(color)(),
  fontColorEnabled: bound.oneOf(color)(),
  fontFamily: bound.text(),
  fontWeight: bound.text(),
  fontSize: bound.real(),
  lineHeight: bound.real(),
  textAlign: bound.oneOf(textAlign)(),
});

export const ScrollableQuantifierDefinition = record('ScrollableQuantifierDefinition', {
  ...header,
  initialCount: amount(),
  maxCount: amount(10),
  minCount: amount(0),
  disabled: bound.truth(false),
  onChanged: action(),
  styleOverrides: nested(ScrollableQuantifierStyleOverrides)(),
});

export const QuantityDefinition = record('QuantityDefinition', {
  ...header,
  ...pickerFields,
  size: bound.oneOf(smallOrMedium)('small'),
  initialValue: amount(0),
  /** Without effect. */
  suggestValue: amount(),
  eventOnWarning: bound.truth(false),
  onWarning: action(),
  allowOverflow: bound.truth(false),
  /** How many milliseconds after the last tap it tells the new amount. What is sent before then takes it along. */
  debounceMs: bound.integer(1000),
  minusDisabled: bound.truth(false),
  plusDisabled: bound.truth(false),
});

export const QuantityAddDefinition = record('QuantityAddDefinition', {
  ...header,
  ...quantityAddFields,
  end: amount(5),
  addButtonText: bound.text('Add'),
  updateButtonText: bound.text('Update'),
  forceSuggested: bound.truth(false),
});
