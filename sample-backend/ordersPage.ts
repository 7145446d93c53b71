import type { Call } from './call';
import { money } from './catalogue';
import { database } from './database';
import { costs } from './invoice';
import { mainPage } from './mainPage';
import { column, node, note, open, type PageNode, space } from './nodes';
import type { Order } from './orders';
import { nothingYet } from './parts';

/** What the shopper has ordered so far. */
export function ordersPage(call: Call) {
  const orders = ordersOf(call);
  const content =
    orders.length > 0 ? orders.map(section) : [nothingYet('No orders yet', 'What you order will stand here.')];
  return mainPage(call, '/orders', { title: 'Your orders', body: [column(content, { padding: 'qx-space-4' })] });
}

/** The latest one first, and open. */
function section(order: Order, place: number): PageNode {
  const { number, total, street } = order;
  return node(
    'expandableSections',
    {
      title: `Order ${number} · ${money(total)}`,
      state: place === 0 ? 'expanded' : 'collapsed',
      content: column([
        note(street),
        space(8),
        ...costs(order),
        space(16),
        node('button', { text: 'See the order', variant: 'secondary', onTap: open(`/thanks?number=${number}`) }),
      ]),
    },
    `order-${number}`,
  );
}

export function ordersOf({ device }: Call): readonly Order[] {
  const rows = database
    .prepare('select number, document from orders where device = ? order by number desc')
    .all(device);
  return (rows as { number: number; document: string }[]).map(({ number, document }) => ({
    ...JSON.parse(document),
    number,
  }));
}
