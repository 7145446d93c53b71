import { deliveryFee } from './cart';
import { findGift, findProduct, money, pointsOf } from './catalogue';
import { between, column, expanded, gap, heading, node, note, type PageNode, row, space, text } from './nodes';
import type { Order, OrderLine } from './orders';

export function invoice(order: Order): PageNode {
  const parts = [heading('Invoice'), space(12), ...costs(order), space(16), total(order.total)];
  return node('card', { bottomPadding: 0, child: column(parts) });
}

/** What an order costs, line by line. */
export function costs({ lines }: Order): PageNode[] {
  const all = [...lines.map(wordsFor), ['Delivery', money(deliveryFee)] as const];
  return between(
    space(4),
    all.map(([what, cost]) => costing(text(what), text(cost))),
  );
}

/** "2 × Mug" and "1000 points" */
export function wordsFor(line: OrderLine): readonly [what: string, cost: string] {
  const { id, count, price } = line;
  const gift = findGift(id);
  return [
    `${count} × ${(gift ?? findProduct(id))?.name ?? id}`,
    gift ? `${pointsOf([line])} points` : money(price * count),
  ];
}

export function total(cents: number): PageNode {
  return costing(heading('Total'), heading(money(cents)));
}

/** What something is, and across from it what it costs. */
export function costing(what: PageNode, cost: PageNode): PageNode {
  return row([expanded(what), gap(12), cost]);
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
