import {
  clearCart,
  deliveryFeeCents,
  giftsInCart,
  loadCart,
  minOrderCents,
  productsInCart,
  productsTotalCents,
} from './cart';
import { formatMoney, pointsPerMonth, pointsSpentOn, unitPriceFor } from './catalogue';
import { currentShopTime } from './clock';
import { database } from './database';
import { availableDeliveryDays, availableDeliveryTimes, parseTodayOrTimestamp } from './deliveryTimes';
import { findStreet } from './map/town';
import type { ShopRequest } from './shopRequest';

/** So many of a product, or of a gift, which has no price. */
export interface OrderLine {
  readonly id: string;
  readonly count: number;
  readonly price: number;
}

/** What was ordered, as the shopper has seen it. Amounts are in cents. */
export interface Order {
  readonly number: number;
  /** However often the checkout sends it, it is one order: its answer may be lost, and browsers send twice by themselves. */
  readonly key: string;
  readonly lines: readonly OrderLine[];
  readonly total: number;
  readonly name: string;
  readonly street: string;
  readonly phone: string;
  readonly note: string;
  /** "2026-12-31"; the first orders have none. */
  readonly date?: string;
  readonly time: string;
  readonly payment: string;
  /** In milliseconds since 1970; the first orders have none. */
  readonly placed?: number;
  /** What was wrong with it, as the shopper says, and the name of a picture that shows it. */
  readonly complaint?: string;
  readonly photo?: string;
}

/** What the shopper fills in at the checkout. */
type DeliveryDetails = Required<Pick<Order, (typeof deliveryKeys)[number]>>;

const deliveryKeys = ['name', 'street', 'phone', 'note', 'date', 'time', 'payment'] as const;

type Owner = Pick<ShopRequest, 'ownerId'>;
type CheckoutOwner = Pick<ShopRequest, 'ownerId' | 'phone'>;

export const paymentLabels: Readonly<Record<string, string>> = { card: 'Card at the door', cash: 'Cash at the door' };

/** Streets that lack the number of the house. */
export const streetWithoutNumberPattern = '^[^0-9]*$';

/** Phone numbers with fewer than six digits. */
export const shortPhoneNumberPattern = '^([^0-9]*[0-9]){0,5}[^0-9]*$';

/** Whether the courier can find the house. */
export function hasKnownStreetAndNumber(street: string): boolean {
  return findStreet(street) !== undefined && !new RegExp(streetWithoutNumberPattern).test(street);
}

/**
 * Where it goes, when, and who pays how: what was written on this phone last, by whoever uses it now. Without a street
 * there, the account's other phones know it.
 */
export function loadDeliveryDetails({ ownerId, phone }: CheckoutOwner): DeliveryDetails {
  const row = database
    .prepare(
      "select document from checkout where device = ? order by document ->> 'street' = '', phone = ? desc limit 1",
    )
    .get(ownerId, phone);
  const kept: DeliveryDetails = {
    ...emptyDetails,
    ...(row ? JSON.parse((row as { document: string }).document) : undefined),
  };
  // Days and times pass while the shopper thinks.
  const [first = '', ...others] = availableDeliveryDays();
  const date = others.find((day) => day === kept.date) ?? first;
  const [soonest = '', ...later] = availableDeliveryTimes(date);
  return { ...kept, date, time: later.find((time) => date === kept.date && time === kept.time) ?? soonest };
}

const emptyDetails: DeliveryDetails = {
  name: '',
  street: '',
  phone: '',
  note: '',
  date: '',
  time: '',
  payment: 'card',
};

/** Whoever leaves the checkout finds it again as it was. */
export function storeDeliveryDetails(owner: CheckoutOwner, changes: Partial<DeliveryDetails>): void {
  const document = JSON.stringify({ ...loadDeliveryDetails(owner), ...changes });
  database
    .prepare(
      'insert into checkout values (?, ?, ?) on conflict (phone, device) do update set document = excluded.document',
    )
    .run(owner.phone, owner.ownerId, document);
}

/** What the form of the checkout says, or the one choice of that name. */
export function parseDeliveryDetails(fields: ShopRequest['fields'], onlyField?: string): Partial<DeliveryDetails> {
  const said: Partial<DeliveryDetails> = {
    ...fields,
    ...(fields.date && { date: parseTodayOrTimestamp(fields.date) }),
  };
  const keys = deliveryKeys.filter((key) => said[key] !== undefined && (onlyField === undefined || key === onlyField));
  return Object.fromEntries(keys.map((key) => [key, said[key]?.trim()]));
}

/** Places the order that the checkout describes. What doesn't hold is said in a sentence, and nothing is ordered. */
export function placeOrderOrExplain(request: Pick<ShopRequest, 'ownerId' | 'phone' | 'fields'>): Order | string {
  const { ownerId, fields } = request;
  const { key = '' } = fields;
  const placed = loadOrders(request).find((order) => order.key === key);
  if (key && placed) return placed;

  const cart = loadCart(request);
  const bought = productsInCart(cart).map(({ product, count }) => ({
    id: product.id,
    count,
    price: unitPriceFor(product, count),
  }));
  const gifts = giftsInCart(cart);
  const total = productsTotalCents(cart) + deliveryFeeCents;
  const delivery = { ...emptyDetails, ...parseDeliveryDetails(fields) };
  const { name, street, phone, date, time, payment } = delivery;
  // Another page still shows what has been ordered since.
  if (bought.length === 0) return findOrderOfLastHour(request) ?? 'Your cart is empty.';
  if (productsTotalCents(cart) < minOrderCents) return `We deliver products for ${formatMoney(minOrderCents)} or more.`;
  // The shopper pays what the screen said, or looks once more.
  if (fields.total !== String(total)) return 'Your cart has changed. Please look at the total again.';
  if (pointsSpentOn(gifts) > remainingPoints(request)) return 'Your points are not enough for these gifts.';
  // The app sends the form also when it shows faults in it.
  if (!name || !hasKnownStreetAndNumber(street)) return 'Please look at your address again.';
  if (new RegExp(shortPhoneNumberPattern).test(phone)) return 'Please look at your phone number again.';
  const isAhead = availableDeliveryDays().includes(date) && availableDeliveryTimes(date).includes(time);
  if (!isAhead) return 'We can’t come at that time any more. Please choose again.';
  if (!Object.hasOwn(paymentLabels, payment)) return 'Please choose how to pay.';

  const order = { key, lines: [...bought, ...gifts], total, ...delivery, placed: currentShopTime().getTime() };
  const save = database.transaction(() => {
    const { lastInsertRowid } = database
      .prepare('insert into orders (device, document) values (?, ?)')
      .run(ownerId, JSON.stringify(order));
    // The next order is for another evening.
    storeDeliveryDetails(request, { ...delivery, note: '', date: '', time: '' });
    clearCart(request);
    return Number(lastInsertRowid);
  });
  return { ...order, number: save() };
}

/** What this device, or this account, has ordered so far, the latest first. */
export function loadOrders({ ownerId }: Owner): readonly Order[] {
  const rows = database
    .prepare('select number, document from orders where device = ? order by number desc')
    .all(ownerId);
  return (rows as { number: number; document: string }[]).map(({ number, document }) => ({
    ...JSON.parse(document),
    number,
  }));
}

/** For whoever has had no answer to an order, and finds the cart empty. */
export function findOrderOfLastHour(owner: Owner): Order | undefined {
  const [latest] = loadOrders(owner);
  return latest?.placed && currentShopTime().getTime() - latest.placed < 60 * 60_000 ? latest : undefined;
}

export function findOrder(request: Pick<ShopRequest, 'ownerId' | 'fields'>): Order | undefined {
  return loadOrders(request).find(({ number }) => number === Number(request.fields.number));
}

export function storeComplaint({ number }: Order, said: Pick<Order, 'complaint' | 'photo'>): void {
  database
    .prepare('update orders set document = json_patch(document, ?) where number = ?')
    .run(JSON.stringify(said), number);
}

/** The points that earlier orders have not spent. */
export function remainingPoints(owner: Owner): number {
  const gathered = pointsPerMonth.reduce((sum, points) => sum + points);
  return Math.max(0, gathered - pointsSpentOn(loadOrders(owner).flatMap(({ lines }) => lines)));
}
