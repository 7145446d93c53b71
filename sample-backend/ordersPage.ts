import type { Call } from './call';
import { money } from './catalogue';
import { costs } from './invoice';
import { mainPage } from './mainPage';
import { column, node, note, open, type PageNode, space } from './nodes';
import { type Order, ordersOf } from './orders';
import { nothingYet } from './parts';

/** What the shopper has ordered so far. */
export function ordersPage(call: Call) {
  const orders = ordersOf(call);
  const content =
    orders.length > 0
      ? orders.map((order, place) => section(call, order, place))
      : [nothingYet('No orders yet', 'What you order will stand here.')];
  return mainPage(call, '/orders', { title: 'Your orders', body: [column(content, { padding: 'qx-space-4' })] });
}

/** The latest one first, and open. */
function section({ language }: Call, order: Order, place: number): PageNode {
  const { number, total, street, placed } = order;
  const minute = { day: 'numeric', month: 'short', hour: 'numeric', minute: '2-digit' } as const;
  const when = placed ? new Date(placed).toLocaleString(language, minute) : `Order ${number}`;
  return node(
    'expandableSections',
    {
      title: `${when} · ${money(total)}`,
      state: place === 0 ? 'expanded' : 'collapsed',
      content: column([
        note(`Order ${number} · ${street}`),
        space(8),
        ...costs(order),
        space(16),
        node('button', { text: 'See the order', variant: 'secondary', onTap: open(`/thanks?number=${number}`) }),
      ]),
    },
    `order-${number}`,
  );
}
