import { customQuantityAdd } from './customQuantityAdd';
import { price } from './price';
import { productsActionDispatcher } from './productsActionDispatcher';
import { productProvider, productsProvider } from './providers';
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
