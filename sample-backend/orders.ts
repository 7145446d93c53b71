import type { Call } from './call';
import { cartOf, deliveryFee, empty, giftsIn, linesOf, smallestOrder, sumOf } from './cart';
import { money, pointsGathered, pointsOf, priceOf } from './catalogue';
import { now } from './clock';
import { database } from './database';
import { deliveryDays, deliveryTimes, readDay } from './deliveryTimes';
import { streetIn } from './map/town';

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
type Delivery = Required<Pick<Order, (typeof deliveryKeys)[number]>>;

const deliveryKeys = ['name', 'street', 'phone', 'note', 'date', 'time', 'payment'] as const;

type Owner = Pick<Call, 'device'>;
type Writer = Pick<Call, 'device' | 'phone'>;

export const payments: Readonly<Record<string, string>> = { card: 'Card at the door', cash: 'Cash at the door' };

/** Streets that lack the number of the house. */
export const withoutNumber = '^[^0-9]*$';

/** Phone numbers with fewer than six digits. */
export const tooShort = '^([^0-9]*[0-9]){0,5}[^0-9]*$';

/** Whether the courier can find the house. */
export function isAddress(street: string): boolean {
  return streetIn(street) !== undefined && !new RegExp(withoutNumber).test(street);
}

/**
 * Where it goes, when, and who pays how: what was written on this phone last, by whoever uses it now. Without a street
 * there, the account's other phones know it.
 */
export function deliveryOf({ device, phone }: Writer): Delivery {
  const row = database
    .prepare(
      "select document from checkout where device = ? order by document ->> 'street' = '', phone = ? desc limit 1",
    )
    .get(device, phone);
  const kept: Delivery = { ...nothing, ...(row ? JSON.parse((row as { document: string }).document) : undefined) };
  // Days and times pass while the shopper thinks.
  const [first = '', ...others] = deliveryDays();
  const date = others.find((day) => day === kept.date) ?? first;
  const [soonest = '', ...later] = deliveryTimes(date);
  return { ...kept, date, time: later.find((time) => date === kept.date && time === kept.time) ?? soonest };
}

const nothing: Delivery = { name: '', street: '', phone: '', note: '', date: '', time: '', payment: 'card' };

/** Whoever leaves the checkout finds it again as it was. */
export function keepDelivery(writer: Writer, given: Partial<Delivery>): void {
  const document = JSON.stringify({ ...deliveryOf(writer), ...given });
  database
    .prepare(
      'insert into checkout values (?, ?, ?) on conflict (phone, device) do update set document = excluded.document',
    )
    .run(writer.phone, writer.device, document);
}

/** What the form of the checkout says, or the one choice of that name. */
export function deliveryIn(fields: Call['fields'], name?: string): Partial<Delivery> {
  const said: Partial<Delivery> = { ...fields, ...(fields.date && { date: readDay(fields.date) }) };
  const keys = deliveryKeys.filter((key) => said[key] !== undefined && (name === undefined || key === name));
  return Object.fromEntries(keys.map((key) => [key, said[key]?.trim()]));
}

/** Places the order that the checkout describes. What doesn't hold is said in a sentence, and nothing is ordered. */
export function placeOrder(call: Pick<Call, 'device' | 'phone' | 'fields'>): Order | string {
  const { device, fields } = call;
  const { key = '' } = fields;
  const placed = ordersOf(call).find((order) => order.key === key);
  if (key && placed) return placed;

  const cart = cartOf(call);
  const bought = linesOf(cart).map(({ product, count }) => ({
    id: product.id,
    count,
    price: priceOf(product, count),
  }));
  const gifts = giftsIn(cart);
  const total = sumOf(cart) + deliveryFee;
  const delivery = { ...nothing, ...deliveryIn(fields) };
  const { name, street, phone, date, time, payment } = delivery;
  // Another page still shows what has been ordered since.
  if (bought.length === 0) return justPlaced(call) ?? 'Your cart is empty.';
  if (sumOf(cart) < smallestOrder) return `We deliver products for ${money(smallestOrder)} or more.`;
  // The shopper pays what the screen said, or looks once more.
  if (fields.total !== String(total)) return 'Your cart has changed. Please look at the total again.';
  if (pointsOf(gifts) > pointsLeft(call)) return 'Your points are not enough for these gifts.';
  // The app sends the form also when it shows faults in it.
  if (!name || !isAddress(street)) return 'Please look at your address again.';
  if (new RegExp(tooShort).test(phone)) return 'Please look at your phone number again.';
  const isAhead = deliveryDays().includes(date) && deliveryTimes(date).includes(time);
  if (!isAhead) return 'We can’t come at that time any more. Please choose again.';
  if (!Object.hasOwn(payments, payment)) return 'Please choose how to pay.';

  const order = { key, lines: [...bought, ...gifts], total, ...delivery, placed: now().getTime() };
  const save = database.transaction(() => {
    const { lastInsertRowid } = database
      .prepare('insert into orders (device, document) values (?, ?)')
      .run(device, JSON.stringify(order));
    // The next order is for another evening.
    keepDelivery(call, { ...delivery, note: '', date: '', time: '' });
    empty(call);
    return Number(lastInsertRowid);
  });
  return { ...order, number: save() };
}

/** What this device, or this account, has ordered so far, the latest first. */
export function ordersOf({ device }: Owner): readonly Order[] {
  const rows = database
    .prepare('select number, document from orders where device = ? order by number desc')
    .all(device);
  return (rows as { number: number; document: string }[]).map(({ number, document }) => ({
    ...JSON.parse(document),
    number,
  }));
}

/** For whoever has had no answer to an order, and finds the cart empty. */
export function justPlaced(owner: Owner): Order | undefined {
  const [latest] = ordersOf(owner);
  return latest?.placed && now().getTime() - latest.placed < 60 * 60_000 ? latest : undefined;
}

export function findOrder(call: Pick<Call, 'device' | 'fields'>): Order | undefined {
  return ordersOf(call).find(({ number }) => number === Number(call.fields.number));
}

export function keepComplaint({ number }: Order, said: Pick<Order, 'complaint' | 'photo'>): void {
  database
    .prepare('update orders set document = json_patch(document, ?) where number = ?')
    .run(JSON.stringify(said), number);
}

/** The points that earlier orders have not spent. */
export function pointsLeft(owner: Owner): number {
  const gathered = pointsGathered.reduce((sum, points) => sum + points);
  return Math.max(0, gathered - pointsOf(ordersOf(owner).flatMap(({ lines }) => lines)));
}
