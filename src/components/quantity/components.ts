/*
 * Collects the quantity components in one `components` object, in which each key is the
 * component's imported name. A component that is imported but not listed in the object can't be
 * reached through it.
 */
import { customQuantityAdd } from './customQuantityAdd';
import { price } from './price';
import { productProvider } from './productProvider';
import { productsActionDispatcher } from './productsActionDispatcher';
import { productsProvider } from './productsProvider';
import { quantifier } from './quantifier';
import { quantity } from './quantity';
import { quantityAdd } from './quantityAdd';
import { scrollableQuantifier } from './scrollableQuantifier';

export const components = {
  productProvider,
  productsProvider,
  productsActionDispatcher,
  customQuantityAdd,
  quantifier,
  scrollableQuantifier,
  quantity,
  quantityAdd,
  price,
};
