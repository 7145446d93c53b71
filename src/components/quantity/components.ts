import { undrawn } from '../../engine/nodes/component';
import { older } from '../older';
import {
  CustomQuantityAddDefinition,
  PriceDefinition,
  ProductProviderDefinition,
  ProductsActionDispatcherDefinition,
  ProductsProviderDefinition,
  QuantifierDefinition,
  QuantityAddDefinition,
  QuantityAddLegacyProperties,
  QuantityDefinition,
  QuantityLegacyProperties,
  ScrollableQuantifierDefinition,
} from './definitions';

export const components = {
  productProvider: undrawn(ProductProviderDefinition, { padding: 'no' }),
  productsProvider: undrawn(ProductsProviderDefinition, { padding: 'no' }),
  productsActionDispatcher: undrawn(ProductsActionDispatcherDefinition),
  customQuantityAdd: undrawn(CustomQuantityAddDefinition, { padding: 'no' }),
  quantifier: undrawn(QuantifierDefinition),
  scrollableQuantifier: undrawn(ScrollableQuantifierDefinition),
  quantity: undrawn(QuantityDefinition, {
    older: {
      record: QuantityLegacyProperties,
      rules: { eventOnWarning: { from: 'warningOnEvent' } },
    },
  }),
  quantityAdd: undrawn(QuantityAddDefinition, {
    older: {
      record: QuantityAddLegacyProperties,
      rules: {
        enableBlur: { from: 'enableBlur' },
        allowOverflow: { first: [['maxValueMessage', false]] },
        addButtonText: { from: 'add.parameters.text', as: older.text },
        updateButtonText: { from: 'update.parameters.text', as: older.text },
        onAddPressed: { from: 'action' },
      },
    },
  }),
  price: undrawn(PriceDefinition),
};
