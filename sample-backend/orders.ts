import {
  calculateProductsTotalCents,
  clearCart,
  deliveryFeeCents,
  findOrderLinesOfGifts,
  findProductsInCart,
  loadCart,
  minOrderCents,
} from './cart';
import { formatCentsAsDollars, pointsPerMonth, pointsSpentOn, unitPriceFor } from './catalogue';
import { currentOrSimulatedTime } from './clock';
import { database } from './database';
import { availableDeliveryDays, availableDeliveryTimes, deliveryDayToIsoDate } from './deliveryTimes';
import { findKnownStreetIn } from './map/town';
import type { ShopRequest } from './shopRequest';

/** The number of pieces of a product or gift, and the price per piece in cents. Gifts have the price 0. */
export interface OrderLine {
  readonly id: string;
  readonly count: number;
  readonly price: number;
}

/** An order with the prices that the shopper has seen. Amounts are in cents. */
export interface Order {
  readonly number: number;
  /**
   * Identifies an order that arrives twice: browsers repeat requests by themselves, and shoppers order again when a
   * response is lost.
   */
  readonly key: string;
  readonly lines: readonly OrderLine[];
  readonly total: number;
  readonly name: string;
  readonly street: string;
  readonly phone: string;
  readonly note: string;
  /** The delivery day, such as "2026-12-31". Orders from earlier versions of the shop have none. */
  readonly date?: string;
  readonly time: string;
  readonly payment: string;
  /**
   * When the order was placed, in milliseconds since 1970. Orders from earlier versions of the shop have no such time.
   */
  readonly placed?: number;
  /** The shopper's text about broken or missing products. */
  readonly complaint?: string;
  /** The name and size of a photo for the complaint, such as "bottle.jpg, 120 KB". */
  readonly photo?: string;
}

/** The fields that the shopper fills in at the checkout. */
type DeliveryDetails = Required<Pick<Order, (typeof deliveryKeys)[number]>>;

const deliveryKeys = ['name', 'street', 'phone', 'note', 'date', 'time', 'payment'] as const;

type Owner = Pick<ShopRequest, 'ownerId'>;
type CheckoutOwner = Pick<ShopRequest, 'ownerId' | 'phoneId'>;

export const paymentLabels: Readonly<Record<string, string>> = { card: 'Card at the door', cash: 'Cash at the door' };

/** Matches streets without a house number. */
export const streetWithoutNumberPattern = '^[^0-9]*$';

/** Matches phone numbers with fewer than six digits. */
export const shortPhoneNumberPattern = '^([^0-9]*[0-9]){0,5}[^0-9]*$';

/** Whether an address has a house number and a street that exists in the town, so that the courier can find it. */
export function containsKnownStreetAndHouseNumber(address: string): boolean {
  return findKnownStreetIn(address) !== undefined && !new RegExp(streetWithoutNumberPattern).test(address);
}

/**
 * Loads the delivery details that the shopper has last entered on this phone. If they contain no street, the details
 * from another phone of the same account are used.
 */
export function loadDeliveryDetailsWithAvailableTime(owner: CheckoutOwner): DeliveryDetails {
  const stored = loadStoredDetails(owner);
  // If the stored day or time is in the past, the earliest available one replaces it.
  const days = availableDeliveryDays();
  const date = days.includes(stored.date) ? stored.date : (days[0] ?? '');
  const times = availableDeliveryTimes(date);
  const isTimeAvailable = date === stored.date && times.includes(stored.time);
  return { ...stored, date, time: isTimeAvailable ? stored.time : (times[0] ?? '') };
}

function loadStoredDetails({ ownerId, phoneId }: CheckoutOwner): DeliveryDetails {
  // SQL sorts false before true. So rows with a street come first, and among them the row of this phone.
  const row = database
    .prepare("select document from checkout where device = ? order by document ->> 'street' = '', phone <> ? limit 1")
    .get(ownerId, phoneId);
  return { ...defaultDetails, ...(row ? JSON.parse((row as { document: string }).document) : undefined) };
}

const defaultDetails: DeliveryDetails = {
  name: '',
  street: '',
  phone: '',
  note: '',
  date: '',
  time: '',
  payment: 'card',
};

/** Stores the delivery details, so that the shopper finds them again after leaving the checkout. */
export function storeDeliveryDetails(owner: CheckoutOwner, changes: Partial<DeliveryDetails>): void {
  const document = JSON.stringify({ ...loadDeliveryDetailsWithAvailableTime(owner), ...changes });
  database
    .prepare(
      'insert into checkout values (?, ?, ?) on conflict (phone, device) do update set document = excluded.document',
    )
    .run(owner.phoneId, owner.ownerId, document);
}

/** Returns the delivery details that a request contains. With `onlyField`, returns only the field with this name. */
export function pickDeliveryDetailsAndDecodeDay(
  fields: ShopRequest['fields'],
  onlyField?: string,
): Partial<DeliveryDetails> {
  const details: Partial<Record<keyof DeliveryDetails, string>> = {};
  for (const key of deliveryKeys) {
    const value = fields[key]?.trim();
    const isWanted = onlyField === undefined || key === onlyField;
    if (value === undefined || !isWanted) continue;
    details[key] = key === 'date' ? deliveryDayToIsoDate(value) : value;
  }
  return details;
}

type OrderRequest = Pick<ShopRequest, 'ownerId' | 'phoneId' | 'fields'>;
type NewOrder = Omit<Order, 'number'> & DeliveryDetails;

/** The placed order, or a message that tells the shopper why the shop refuses the order. */
type OrderResult = { readonly order: Order } | { readonly error: string };

/** Places an order for the cart. If the same order has arrived before, returns the first one. */
export function placeOrderOnce(request: OrderRequest): OrderResult {
  const earlierOrder = findEarlierOrder(request);
  if (earlierOrder) return { order: earlierOrder };
  const order = createOrderFromCart(request);
  const error = findOrderError(order, request);
  return error ? { error } : { order: storeOrder(order, request) };
}

/**
 * Finds the order that this request repeats: the order with the same key or, if the cart is empty, an order from the
 * last hour. The shopper may have placed that order in another tab.
 */
function findEarlierOrder(request: OrderRequest): Order | undefined {
  const { key } = request.fields;
  const sameOrder = key ? loadOrders(request).find((order) => order.key === key) : undefined;
  const isCartEmpty = findProductsInCart(loadCart(request)).length === 0;
  return sameOrder ?? (isCartEmpty ? findRecentOrder(request) : undefined);
}

function createOrderFromCart(request: OrderRequest): NewOrder {
  const cart = loadCart(request);
  const products = findProductsInCart(cart).map(({ product, count }) => ({
    id: product.id,
    count,
    price: unitPriceFor(product, count),
  }));
  return {
    key: request.fields.key ?? '',
    lines: [...products, ...findOrderLinesOfGifts(cart)],
    total: calculateProductsTotalCents(cart) + deliveryFeeCents,
    ...defaultDetails,
    ...pickDeliveryDetailsAndDecodeDay(request.fields),
    placed: currentOrSimulatedTime().getTime(),
  };
}

/** Returns an error message if the shop can't accept the order. */
function findOrderError(order: NewOrder, request: OrderRequest): string | undefined {
  return findCartError(order, request) ?? findDeliveryDetailsError(order);
}

function findCartError({ lines, total }: NewOrder, request: OrderRequest): string | undefined {
  if (total === deliveryFeeCents) return 'Your cart is empty.';
  if (total - deliveryFeeCents < minOrderCents)
    return `We deliver products for ${formatCentsAsDollars(minOrderCents)} or more.`;
  // If the total on the screen is outdated, the shopper must see the new total before ordering.
  if (request.fields.total !== String(total)) return 'Your cart has changed. Please look at the total again.';
  if (pointsSpentOn(lines) > calculatePointsLeftAfterOrders(request))
    return 'Your points are not enough for these gifts.';
  return undefined;
}

function findDeliveryDetailsError({ name, street, phone, date, time, payment }: NewOrder): string | undefined {
  // The app sends an order even if the form has errors, so the backend has to check all fields again.
  if (!name || !containsKnownStreetAndHouseNumber(street)) return 'Please look at your address again.';
  if (new RegExp(shortPhoneNumberPattern).test(phone)) return 'Please look at your phone number again.';
  const isTimeAvailable = availableDeliveryDays().includes(date) && availableDeliveryTimes(date).includes(time);
  if (!isTimeAvailable) return 'We can’t come at that time any more. Please choose again.';
  if (!Object.hasOwn(paymentLabels, payment)) return 'Please choose how to pay.';
  return undefined;
}

/** Stores the order and empties the cart. */
function storeOrder(order: NewOrder, request: OrderRequest): Order {
  const store = database.transaction(() => {
    const { lastInsertRowid } = database
      .prepare('insert into orders (device, document) values (?, ?)')
      .run(request.ownerId, JSON.stringify(order));
    // The next order starts with the same address, but without a note and with a new delivery time.
    const { name, street, phone, payment } = order;
    storeDeliveryDetails(request, { name, street, phone, payment, note: '', date: '', time: '' });
    clearCart(request);
    return Number(lastInsertRowid);
  });
  return { ...order, number: store() };
}

/** All orders of a phone or an account, the latest first. */
export function loadOrders({ ownerId }: Owner): readonly Order[] {
  const rows = database
    .prepare('select number, document from orders where device = ? order by number desc')
    .all(ownerId);
  return (rows as { number: number; document: string }[]).map(({ number, document }) => ({
    ...JSON.parse(document),
    number,
  }));
}

/**
 * Returns the latest order if it was placed within the last hour. If the response to that order was lost, the checkout
 * shows the order to explain why the cart is empty.
 */
export function findRecentOrder(owner: Owner): Order | undefined {
  const [latest] = loadOrders(owner);
  return latest?.placed && currentOrSimulatedTime().getTime() - latest.placed < 60 * 60_000 ? latest : undefined;
}

export function findOrder(request: Pick<ShopRequest, 'ownerId' | 'fields'>): Order | undefined {
  return loadOrders(request).find(({ number }) => number === Number(request.fields.number));
}

export function storeComplaint({ number }: Order, complaint: Pick<Order, 'complaint' | 'photo'>): void {
  database
    .prepare('update orders set document = json_patch(document, ?) where number = ?')
    .run(JSON.stringify(complaint), number);
}

/** Returns the loyalty points that the shopper's orders have not used up. Gifts in the cart don't reduce them yet. */
export function calculatePointsLeftAfterOrders(owner: Owner): number {
  const collectedPoints = pointsPerMonth.reduce((sum, points) => sum + points);
  return Math.max(0, collectedPoints - pointsSpentOn(loadOrders(owner).flatMap(({ lines }) => lines)));
}
