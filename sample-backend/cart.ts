import type { Call } from './call';
import { findProduct, type Product } from './catalogue';

/** How many of each product a device has in its cart. Products that were taken out again stay with 0. */
export type Cart = Map<string, number>;

export interface CartLine {
  readonly product: Product;
  readonly count: number;
}

const carts = new Map<string, Cart>();

export const deliveryFee = 199;

export function cartOf({ device }: Pick<Call, 'device'>): Cart {
  const cart = carts.get(device) ?? new Map<string, number>();
  carts.set(device, cart);
  return cart;
}

export function linesOf(cart: Cart): CartLine[] {
  return [...cart].flatMap(([id, count]) => {
    const product = findProduct(id);
    return product && count > 0 ? [{ product, count }] : [];
  });
}

/** What the products cost, in cents. */
export function sumOf(cart: Cart): number {
  return linesOf(cart).reduce((sum, { product, count }) => sum + product.price * count, 0);
}

export function countOf(cart: Cart): number {
  return linesOf(cart).reduce((sum, { count }) => sum + count, 0);
}

export function change(cart: Cart, id: string, step: number): void {
  cart.set(id, Math.min(Math.max((cart.get(id) ?? 0) + step, 0), 99));
}
