import { axis, smallOrMedium, textAlign } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { integer, listOf, map, mapOf, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { BoxShadowOverrides } from '../cards/boxShadow';
import { LegacyIconProperties } from '../pictures/definitions';

export const ProductProviderDefinition = record('ProductProviderDefinition', {
  ...header,
  initialValues: map({}),
  child: required(node()),
});

export const ProductsProviderDefinition = record('ProductsProviderDefinition', {
  ...header,
  data: required(map()),
  child: required(node()),
});

export const ProductsActionDispatcherDefinition = record('ProductsActionDispatcherDefinition', {
  ...header,
  action: action(),
  enabled: required(node()),
  disabled: required(node()),
  update: required(node()),
  pressed: required(node()),
});

export const QuantityAddSuggestedItem = record('QuantityAddSuggestedItem', {
  label: required(text()),
  value: required(integer()),
});

const quantityAddFields = {
  identifier: bound.name(''),
  hType: bound.name(''),
  /** Without effect. */
  additionalInfo: bound.textMap(),
  initialValue: bound.integer(),
  suggestValue: bound.integer(),
  start: bound.integer(0),
  end: bound.integer(9999),
  warningValue: bound.integer(10000),
  warningMessage: bound.text(),
  errorMessage: bound.text(),
  onChanged: action(),
  onBlur: action(),
  onWarning: action(),
  enableBlur: bound.truth(false),
  initialValidation: bound.truth(false),
  disabled: bound.truth(false),
  keepAlive: bound.truth(false),
  isLoading: bound.truth(false),
  allowOverflow: bound.truth(false),
  semanticLabel: bound.text(),
  addButtonText: bound.text(''),
  updateButtonText: bound.text(''),
  isSelected: bound.truth(false),
  onAddPressed: action(),
  suggestedItems: listOf(QuantityAddSuggestedItem)(),
  replacementKey: bound.name(),
};

export const CustomQuantityAddDefinition = record('CustomQuantityAddDefinition', {
  ...header,
  ...quantityAddFields,
  infoTrayContent: bound.node(),
  infoTrayTitle: bound.node(),
  returnableInfoTitle: bound.text(''),
  returnableInfoMessage: bound.text(''),
  returnableSavingsText: bound.text(''),
  initialReturnableQuantity: bound.integer(0),
  returnableQuantityStart: bound.integer(0),
  packSize: bound.integer(1),
  onReturnableBlur: action(),
  onReturnableChanged: action(),
});

export const QuantifierDefinition = record('QuantifierDefinition', {
  ...header,
  size: bound.oneOf(smallOrMedium)('small'),
  value: bound.integer(0),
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
});

export const ScrollableQuantifierStyleOverrides = record('ScrollableQuantifierStyleOverrides', {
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
  initialCount: bound.integer(),
  maxCount: bound.integer(10),
  minCount: bound.integer(0),
  disabled: bound.truth(false),
  onChanged: action(),
  styleOverrides: nested(ScrollableQuantifierStyleOverrides)(),
});

export const QuantityDefinition = record('QuantityDefinition', {
  ...header,
  size: bound.oneOf(smallOrMedium)('small'),
  identifier: bound.name(''),
  hType: bound.name(''),
  /** Without effect. */
  additionalInfo: bound.textMap(),
  initialValue: bound.integer(0),
  suggestValue: bound.integer(),
  start: bound.integer(0),
  end: bound.integer(9999),
  warningValue: bound.integer(10000),
  warningMessage: bound.text(),
  errorMessage: bound.text(),
  eventOnWarning: bound.truth(false),
  onChanged: action(),
  onBlur: action(),
  onWarning: action(),
  enableBlur: bound.truth(false),
  initialValidation: bound.truth(false),
  disabled: bound.truth(false),
  /** Without effect: what shoppers have set stays in any case. */
  keepAlive: bound.truth(false),
  allowOverflow: bound.truth(false),
  semanticLabel: bound.text(),
  debounceMs: bound.integer(1000),
  replacementKey: bound.name(),
  minusDisabled: bound.truth(false),
  plusDisabled: bound.truth(false),
});

export const QuantityAddDefinition = record('QuantityAddDefinition', {
  ...header,
  ...quantityAddFields,
  end: bound.integer(5),
  addButtonText: bound.text('Add'),
  updateButtonText: bound.text('Update'),
  forceSuggested: bound.truth(false),
});

export const PriceDefinition = record('PriceDefinition', {
  ...header,
  label: bound.text(),
  defaultPrice: required(bound.node()),
  bestPrice: bound.node(),
  priceRange: bound.nodes(),
  semanticLabel: bound.text(),
});

export const PriceValueDefinition = record('PriceValueDefinition', {
  ...header,
  price: required(text()),
  priceColor: text(),
  priceColorDiscount: text(),
  originalPrice: text(),
  originalPriceColor: text(),
});

export const PriceRangeDefinition = record('PriceRangeDefinition', {
  ...header,
  start: required(real()),
  end: required(real()),
  price: required(node()),
});

export const QuantityLegacyProperties = record('QuantityLegacyProperties', {
  identifier: required(text()),
  hType: required(text()),
  /** Without effect. */
  additionalInfo: mapOf(text)(),
  initialValue: integer(),
  suggestValue: integer(),
  start: required(integer()),
  end: required(integer()),
  limit: truth(false),
  warningValue: integer(),
  warningMessage: text(),
  warningIcon: nested(LegacyIconProperties)(),
  maxValueMessage: text(),
  warningOnEvent: truth(false),
  warningColor: text('start'),
  crossAxisAlignment: text('start'),
  onChanged: action(),
  onBlur: action(),
  onWarning: action(),
  enableBlur: truth(false),
  initialValidation: truth(false),
  disabled: truth(false),
  keepAlive: truth(false),
  semanticLabel: text(),
});

export const QuantityAddLegacyProperties = record('QuantityAddLegacyProperties', {
  identifier: required(text()),
  hType: required(text()),
  /** Without effect. */
  additionalInfo: mapOf(text)(),
  initialValue: integer(),
  suggestValue: integer(),
  start: required(integer()),
  end: required(integer()),
  add: required(node()),
  update: required(node()),
  checked: required(node()),
  limit: truth(false),
  warningValue: integer(),
  warningMessage: text(),
  warningColor: text(),
  warningIcon: nested(LegacyIconProperties)(),
  maxValueMessage: text(),
  warningShouldBlock: truth(false),
  action: action(),
  onChanged: action(),
  initialWarningMessage: truth(false),
  disabled: truth(false),
  keepAlive: truth(false),
  enableBlur: truth(true),
  semanticQuantity: text(),
  semanticLabel: text(),
});
