import { invitation } from './accountPage';
import type { Call } from './call';
import { money } from './catalogue';
import { numberingSystem } from './deliveryTimes';
import { costs } from './invoice';
import { mainPage } from './mainPage';
import { column, node, note, open, type PageNode, space } from './nodes';
import { type Order, ordersOf } from './orders';
import { fold, nothingYet } from './parts';

/** What the shopper has ordered so far. */
export function ordersPage(call: Call) {
  const orders = ordersOf(call);
  const none = call.visitor
    ? nothingYet('No orders yet', 'What you order will stand here.')
    : invitation(call, '/orders');
  const content = orders.length > 0 ? orders.map((order, place) => section(call, order, place)) : [none];
  return mainPage(call, '/orders', { title: 'Your orders', body: [column(content, { padding: 'qx-space-4' })] });
}

/** The latest one first, and open. */
function section({ language }: Call, order: Order, place: number): PageNode {
  const { number, total, street, placed } = order;
  const time = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;
  const minute = { day: 'numeric', month: 'short', ...time, numberingSystem } as const;
  const when = placed ? new Date(placed).toLocaleString(language, minute) : `Order ${number}`;
  const content = column([
    note(`Order ${number} · ${street}`),
    space(8),
    ...costs(order),
    space(16),
    node('button', { text: 'See the order', variant: 'secondary', onTap: open(`/thanks?number=${number}`) }),
  ]);
  return fold(`${when} · ${money(total)}`, content, { key: `order-${number}`, isOpen: place === 0 });
}
