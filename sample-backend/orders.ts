import type { Call } from './call';
import { cartOf, deliveryFee, empty, linesOf, smallestOrder, sumOf } from './cart';
import { gifts, money, priceOf } from './catalogue';
import { database } from './database';
import { deliveryDays } from './deliveryDays';

/** What was ordered, as the shopper has seen it. Amounts are in cents. */
export interface Order {
  readonly number: number;
  readonly lines: readonly { readonly id: string; readonly count: number; readonly price: number }[];
  readonly total: number;
  readonly name: string;
  readonly street: string;
  readonly phone: string;
  readonly note: string;
  /** "2026-12-31"; the first orders have none. */
  readonly date?: string;
  readonly time: string;
  readonly payment: string;
  /** In milliseconds since 1970. */
  readonly placed: number;
}

/** What the shopper has filled in at the checkout. */
export type Delivery = Required<Pick<Order, (typeof deliveryKeys)[number]>>;

const deliveryKeys = ['name', 'street', 'phone', 'note', 'date', 'time', 'payment'] as const;

type Owner = Pick<Call, 'device'>;

export const deliveryTimes = ['As soon as possible', '18:00 – 18:30', '20:00 – 20:30'];
export const payments: Readonly<Record<string, string>> = { card: 'Card', cash: 'Cash at the door' };

const firstDelivery: Delivery = {
  name: 'Alex Rivera',
  street: '12 Harbour Street',
  phone: '555 0142',
  note: '',
  date: '',
  time: 'As soon as possible',
  payment: 'card',
};

/** Streets that lack the number of the house. */
export const withoutNumber = '^[^0-9]*$';

/** Where it goes, when, and who pays how: what the shopper said last, or how the sample's own shopper lives. */
export function deliveryOf({ device }: Owner): Delivery {
  const row = database.prepare('select document from delivery where device = ?').get(device);
  const kept = { ...firstDelivery, ...(row ? JSON.parse((row as { document: string }).document) : undefined) };
  const [today = '', ...others] = deliveryDays();
  return { ...kept, date: others.find((day) => kept.date.startsWith(day)) ?? today };
}

/** Whoever leaves the checkout finds it again as it was. */
export function keepDelivery(owner: Owner, fields: Readonly<Record<string, string>>): void {
  const given = deliveryKeys.flatMap((key) => (fields[key] === undefined ? [] : [[key, fields[key]]]));
  const document = JSON.stringify({ ...deliveryOf(owner), ...Object.fromEntries(given) });
  database
    .prepare('insert into delivery values (?, ?) on conflict (device) do update set document = excluded.document')
    .run(owner.device, document);
}

/**
 * The next order is known by the one before it. However often it is sent, it is one order: its answer may be lost, so that
 * the shopper presses again, and browsers send twice by themselves.
 */
export function latestNumber(owner: Owner): string {
  return String(latestOf(owner)?.number ?? 0);
}

/** Places the order that the checkout describes. What doesn't hold is said in a sentence, and nothing is ordered. */
export function placeOrder({ device, fields }: Pick<Call, 'device' | 'fields'>): Order | string {
  const cart = cartOf({ device });
  const lines = linesOf(cart).map(({ product, count }) => ({
    id: product.id,
    count,
    price: priceOf(product, count),
  }));
  const total = sumOf(cart) + deliveryFee;
  const [name, street, phone, note] = ['name', 'street', 'phone', 'note'].map((key) => (fields[key] ?? '').trim());
  const { time = '', payment = '' } = fields;
  // The app sends days with an hour.
  const date = (fields.date ?? deliveryOf({ device }).date).slice(0, 10);
  const isRepeated = fields.after !== latestNumber({ device });
  if (lines.length === 0) return (isRepeated && latestOf({ device })) || 'Your cart is empty.';
  if (sumOf(cart) < smallestOrder) return `We deliver from ${money(smallestOrder)}.`;
  // The shopper pays what the screen said, or looks once more.
  if (isRepeated || fields.total !== String(total)) return 'Your cart has changed. Please look at the total again.';
  // The app sends the form also when it shows faults in it.
  if (!name || !street || !phone || new RegExp(withoutNumber).test(street)) return 'Please look at your address again.';
  const isOffered = deliveryDays().includes(date) && deliveryTimes.includes(time);
  if (!isOffered || !Object.hasOwn(payments, payment)) return 'Choose a time and a way to pay.';

  const chosen = gifts.map(({ id }) => ({ id, count: cart.get(id) ?? 0, price: 0 })).filter(({ count }) => count > 0);
  const order = {
    lines: [...lines, ...chosen],
    total,
    name,
    street,
    phone,
    note: note ?? '',
    date,
    time,
    payment,
    placed: Date.now(),
  };
  const save = database.transaction(() => {
    const { lastInsertRowid } = database
      .prepare('insert into orders (device, document) values (?, ?)')
      .run(device, JSON.stringify(order));
    // The next order is for another evening.
    keepDelivery({ device }, { name, street, phone, payment, note: '', date: '', time: firstDelivery.time });
    empty({ device });
    return Number(lastInsertRowid);
  });
  return { ...order, number: save() };
}

/** An order of this device. */
export function findOrder({ device, fields }: Pick<Call, 'device' | 'fields'>): Order | undefined {
  return read(
    database
      .prepare('select number, document from orders where device = ? and number = ?')
      .get(device, Number(fields.number)),
  );
}

function latestOf({ device }: Owner): Order | undefined {
  return read(
    database.prepare('select number, document from orders where device = ? order by number desc limit 1').get(device),
  );
}

function read(row: unknown): Order | undefined {
  if (!row) return undefined;
  const { number, document } = row as { number: number; document: string };
  return { ...JSON.parse(document), number };
}
