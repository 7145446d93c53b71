import { deliveryFee } from './cart';
import { findGift, findProduct, money } from './catalogue';
import { between, column, expanded, gap, heading, node, note, type PageNode, row, space, text } from './nodes';
import type { Order } from './orders';

export function invoice(order: Order): PageNode {
  const parts = [heading('Invoice'), space(12), ...costs(order), space(16), total(order.total)];
  return node('card', { bottomPadding: 0, child: column(parts) });
}

/** What an order costs, line by line. */
export function costs({ lines }: Order): PageNode[] {
  const cost = (what: string, cents: number) => row([expanded(text(what)), text(cents > 0 ? money(cents) : 'Free')]);
  const bought = lines.map(({ id, count, price }) =>
    cost(`${count} × ${(findProduct(id) ?? findGift(id))?.name ?? id}`, price * count),
  );
  return between(space(4), [...bought, cost('Delivery', deliveryFee)]);
}

export function total(cents: number): PageNode {
  return row([expanded(heading('Total')), heading(money(cents))]);
}

/** What the courier scans at the door, so that nobody else gets the order. */
export function courierCode({ number }: Order): PageNode {
  return node('card', {
    bottomPadding: 0,
    child: row([
      node('qrCode', { data: `order:${number}`, semanticLabel: 'Code of your order', styleOverrides: { size: 96 } }),
      gap(16),
      expanded(column([heading('At the door'), note('Show this code to the courier.')])),
    ]),
  });
}
