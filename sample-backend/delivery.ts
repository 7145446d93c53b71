import { now } from './clock';
import { viewOf, wayTo } from './map/town';
import { node, type PageNode } from './nodes';
import type { Order } from './orders';

/** So many minutes the shop packs an order, and its courier is under way. */
export const packing = 1;
const riding = 24;

/** How the delivery goes, in a sentence. */
export function stateOf(order: Order): string {
  const minutes = minutesLeft(order);
  if (minutes === 0) return `Order ${order.number} has arrived. Enjoy!`;
  if (minutes > packing + riding) return `We bring order ${order.number} at the time that you have chosen.`;
  const what = minutes > riding ? `We are packing order ${order.number}` : `Order ${order.number} is on its way`;
  return `${what}. It arrives in about ${minutes} ${minutes === 1 ? 'minute' : 'minutes'}.`;
}

/** The house, and from the packing on the courier, with the way that is left. */
export function deliveryMap(order: Order): PageNode {
  const way = wayTo(order.street);
  const minutes = minutesLeft(order);
  const isComing = minutes > 0 && minutes <= packing + riding;
  const left = way.slice(Math.round(Math.max(0, 1 - minutes / riding) * (way.length - 1)));
  const courier = { point: left[0], semanticLabel: 'The courier', styleOverrides: { iconName: 'bike' } };
  const house = { point: way.at(-1), semanticLabel: order.street, styleOverrides: { iconName: 'home' } };
  return node(
    'maps',
    {
      ...viewOf(way),
      // The app's own map has its pins above the way.
      provider: 'google',
      aspectRatio: 'rectangle1',
      semanticLabel: `The way to ${order.street}`,
      pins: isComing ? [courier, house] : [house],
      polylines: isComing ? [{ points: left }] : [],
      route: 'on',
    },
    'way',
  );
}

/** Until the courier rings; 0 for good when the order has arrived. */
export function minutesLeft(order: Order): number {
  return Math.max(0, Math.ceil((Date.parse(arrivalOf(order).start) - now().getTime()) / 60_000));
}

/** Lets the page of an order follow the clock until it has arrived. */
export function following(order: Order | undefined) {
  const again = { action: 'action:reload_page', type: 'get', timeInMilliseconds: 60_000 };
  return order && minutesLeft(order) > 0 ? [again] : [];
}

/** When the courier comes, as a calendar reads it. */
export function arrivalOf(order: Order) {
  const { date, time, placed = 0 } = order;
  const [from, to] = time.match(/\d\d:\d\d/g) ?? [];
  if (date && from) return { start: `${date}T${from}`, end: `${date}T${to}` };
  const after = (minutes: number) => new Date(placed + minutes * 60_000).toISOString();
  return { start: after(packing + riding), end: after(packing + riding + 30) };
}
