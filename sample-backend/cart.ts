import type { Call } from './call';
import { findProduct, gifts, type Product, priceOf } from './catalogue';
import { database } from './database';

/** How many of each product a device has in its cart. Products that were taken out again stay with 0. */
export type Cart = ReadonlyMap<string, number>;

export interface CartLine {
  readonly product: Product;
  readonly count: number;
}

type Owner = Pick<Call, 'device'>;

export const deliveryFee = 199;

/** For less than this nobody gets on a bicycle. */
export const smallestOrder = 1000;

/** More of one product nobody can carry. */
export const most = 99;

export function cartOf({ device }: Owner): Cart {
  const rows = database.prepare('select product, count from cart where device = ?').all(device);
  return new Map((rows as { product: string; count: number }[]).map(({ product, count }) => [product, count]));
}

export function linesOf(cart: Cart): CartLine[] {
  return [...cart].flatMap(([id, count]) => {
    const product = findProduct(id);
    return product && count > 0 ? [{ product, count }] : [];
  });
}

/** The gifts among them, as an order has them. */
export function giftsIn(cart: Cart) {
  return gifts.flatMap(({ id }) => ({ id, count: cart.get(id) ?? 0, price: 0 })).filter(({ count }) => count > 0);
}

export function isEmpty(cart: Cart): boolean {
  return linesOf(cart).length + giftsIn(cart).length === 0;
}

/** What the products cost, in cents. */
export function sumOf(cart: Cart): number {
  return linesOf(cart).reduce((sum, { product, count }) => sum + priceOf(product, count) * count, 0);
}

/** The cart has so many of a product from now on. What is no product or no amount changes nothing. */
export function put(owner: Owner, id: string, count: number): void {
  if (findProduct(id) && Number.isInteger(count)) keepCount(owner, id, Math.min(Math.max(count, 0), most));
}

export function keepCount({ device }: Owner, id: string, count: number): void {
  database
    .prepare('insert into cart values (?, ?, ?) on conflict (device, product) do update set count = excluded.count')
    .run(device, id, count);
}

export function empty({ device }: Owner): void {
  database.prepare('update cart set count = 0 where device = ?').run(device);
}
