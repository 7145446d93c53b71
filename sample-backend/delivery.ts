import { currentOrSimulatedTime } from './clock';
import { fitMapToPositions, routeFromShopTo } from './map/town';
import { node, type PageNode } from './nodes';
import type { Order } from './orders';

/** How long the shop packs an order before the courier leaves. */
export const packingMinutes = 1;
const ridingMinutes = 24;

/** Describes the state of a delivery in a sentence: "Order 7 is on its way. It arrives in about 12 minutes." */
export function describeDeliveryProgress(order: Order): string {
  const minutes = minutesUntilArrival(order);
  if (minutes === 0) return `Order ${order.number} has arrived. Enjoy!`;
  if (minutes > packingMinutes + ridingMinutes)
    return `We bring order ${order.number} at the time that you have chosen.`;
  const progress =
    minutes > ridingMinutes ? `We are packing order ${order.number}` : `Order ${order.number} is on its way`;
  return `${progress}. It arrives in about ${minutes} ${minutes === 1 ? 'minute' : 'minutes'}.`;
}

/**
 * A map with the delivery address. While the order is being delivered, it also shows the courier and the rest of the
 * route.
 */
export function courierRouteMap(order: Order): PageNode {
  const route = routeFromShopTo(order.street);
  const minutes = minutesUntilArrival(order);
  const isComing = minutes > 0 && minutes <= packingMinutes + ridingMinutes;
  const completedPart = Math.max(0, 1 - minutes / ridingMinutes);
  const remainingRoute = route.slice(Math.round(completedPart * (route.length - 1)));
  const courier = { point: remainingRoute[0], semanticLabel: 'The courier', styleOverrides: { iconName: 'bike' } };
  const house = { point: route.at(-1), semanticLabel: order.street, styleOverrides: { iconName: 'home' } };
  return node(
    'maps',
    {
      ...fitMapToPositions(route),
      // Maps with the provider "google" draw the pins above the route. On other maps, the route would cover the pins.
      provider: 'google',
      aspectRatio: 'rectangle1',
      semanticLabel: `The way to ${order.street}`,
      pins: isComing ? [courier, house] : [house],
      polylines: isComing ? [{ points: remainingRoute }] : [],
      route: 'on',
    },
    'way',
  );
}

/** Minutes until the courier arrives, or 0 if the order has been delivered. */
export function minutesUntilArrival(order: Order): number {
  return Math.max(0, Math.ceil((Date.parse(arrivalPeriod(order).start) - currentOrSimulatedTime().getTime()) / 60_000));
}

export function hasArrivalPeriodBegun(order: Order): boolean {
  return minutesUntilArrival(order) === 0;
}

/** Returns the start and end of the time in which the courier arrives, for a calendar event. */
export function arrivalPeriod({ date, time, placed = 0 }: Order) {
  // A chosen time, such as "10:00 – 10:30", has no time zone, because the shop and the shopper are in the same town.
  const [from, to] = time.match(/\d\d:\d\d/g) ?? [];
  if (date && from) return { start: `${date}T${from}`, end: `${date}T${to}` };
  // An order without a chosen time is delivered as soon as possible. The courier may be up to half an hour late.
  const minutesAfterOrder = (minutes: number) => new Date(placed + minutes * 60_000).toISOString();
  const expectedMinutes = packingMinutes + ridingMinutes;
  return { start: minutesAfterOrder(expectedMinutes), end: minutesAfterOrder(expectedMinutes + 30) };
}
