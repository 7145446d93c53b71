import type { Call } from './call';
import { deliveryFee } from './cart';
import { findGift, findProduct, money } from './catalogue';
import { database } from './database';
import { between, column, expanded, node, note, open, type PageNode, row, space, text } from './nodes';
import type { Order } from './orders';
import { cartButton, topBar } from './parts';

/** What the shopper has ordered so far. */
export function ordersPage(call: Call) {
  const orders = ordersOf(call);
  const nothing = node('pageEmptyState', {
    headerText: 'No orders yet',
    text: 'What you order will stand here.',
    primaryButtonText: 'Start shopping',
    primaryButtonOnPressed: open('/home'),
  });
  return {
    type: 'page',
    appBar: topBar('Your orders', [cartButton(call)]),
    body: [column(orders.length > 0 ? orders.map(section) : [nothing], { padding: 'qx-space-4' })],
  };
}

/** The latest one first, and open. */
function section({ number, total, street, lines }: Order, place: number): PageNode {
  const cost = (what: string, cents: number) => row([expanded(text(what)), text(cents > 0 ? money(cents) : 'Free')]);
  const bought = lines.map(({ id, count, price }) =>
    cost(`${count} × ${(findProduct(id) ?? findGift(id))?.name ?? id}`, price * count),
  );
  return node(
    'expandableSections',
    {
      title: `Order ${number} · ${money(total)}`,
      state: place === 0 ? 'expanded' : 'collapsed',
      content: column([
        note(street),
        space(8),
        ...between(space(4), [...bought, cost('Delivery', deliveryFee)]),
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
