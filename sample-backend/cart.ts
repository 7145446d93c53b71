import { findProduct, gifts, type Product, unitPriceFor } from './catalogue';
import { database } from './database';
import type { ShopRequest } from './shopRequest';

/**
 * The number of pieces in the cart, by product ID. When a product is removed from the cart, its number becomes 0. The
 * entry stays, so that responses also update the buttons of removed products.
 */
export type Cart = ReadonlyMap<string, number>;

export interface CartLine {
  readonly product: Product;
  readonly count: number;
}

type Owner = Pick<ShopRequest, 'ownerId'>;

export const deliveryFeeCents = 199;

/** The minimum order value, without the delivery fee. */
export const minOrderCents = 1000;

export const maxCountPerProduct = 99;

export function loadCart({ ownerId }: Owner): Cart {
  const rows = database.prepare('select product, count from cart where device = ?').all(ownerId);
  return new Map((rows as { product: string; count: number }[]).map(({ product, count }) => [product, count]));
}

export function findProductsInCart(cart: Cart): CartLine[] {
  return [...cart].flatMap(([id, count]) => {
    const product = findProduct(id);
    return product && count > 0 ? [{ product, count }] : [];
  });
}

/** Returns the gifts in the cart as order lines, so that they can be stored with an order. */
export function findOrderLinesOfGifts(cart: Cart) {
  return gifts.map(({ id }) => ({ id, count: cart.get(id) ?? 0, price: 0 })).filter(({ count }) => count > 0);
}

export function isCartEmpty(cart: Cart): boolean {
  return findProductsInCart(cart).length + findOrderLinesOfGifts(cart).length === 0;
}

/** The price of all products in the cart, without the delivery fee. */
export function calculateProductsTotalCents(cart: Cart): number {
  return findProductsInCart(cart).reduce((sum, { product, count }) => sum + unitPriceFor(product, count) * count, 0);
}

/** Sets how many pieces of a product are in the cart. Unknown products and numbers that aren't integers are ignored. */
export function setProductCountWithinLimits(owner: Owner, productId: string, count: number): void {
  if (findProduct(productId) && Number.isInteger(count))
    storeCount(owner, productId, Math.min(Math.max(count, 0), maxCountPerProduct));
}

/** Sets how many pieces of a product or gift are in the cart. The caller checks the limits. */
export function storeCount({ ownerId }: Owner, productId: string, count: number): void {
  database
    .prepare('insert into cart values (?, ?, ?) on conflict (device, product) do update set count = excluded.count')
    .run(ownerId, productId, count);
}

export function clearCart({ ownerId }: Owner): void {
  database.prepare('update cart set count = 0 where device = ?').run(ownerId);
}
