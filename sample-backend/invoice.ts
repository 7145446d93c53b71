import { deliveryFeeCents } from './cart';
import { findGift, findProduct, formatCentsAsDollars, pointsSpentOn } from './catalogue';
import {
  between,
  column,
  expanded,
  heading,
  horizontalSpace,
  node,
  note,
  type PageNode,
  row,
  text,
  verticalSpace,
} from './nodes';
import type { Order, OrderLine } from './orders';

/** A card with the costs of an order and their total. */
export function invoiceCard(order: Order): PageNode {
  const parts = [
    heading('Invoice'),
    verticalSpace(12),
    ...orderCostRows(order),
    verticalSpace(16),
    totalRow(order.total),
  ];
  return node('card', { bottomPadding: 0, child: column(parts) });
}

/** The costs of an order: one row for each product and gift, and one for the delivery. */
export function orderCostRows({ lines }: Order): PageNode[] {
  const all = [...lines.map(describeOrderLine), ['Delivery', formatCentsAsDollars(deliveryFeeCents)] as const];
  return between(
    verticalSpace(4),
    all.map(([what, cost]) => costRow(text(what), text(cost))),
  );
}

/** Returns a name and a price, such as "2 × Mug" and "1000 points". */
export function describeOrderLine(line: OrderLine): readonly [what: string, cost: string] {
  const { id, count, price } = line;
  const gift = findGift(id);
  return [
    `${count} × ${(gift ?? findProduct(id))?.name ?? id}`,
    gift ? `${pointsSpentOn([line])} points` : formatCentsAsDollars(price * count),
  ];
}

export function totalRow(cents: number): PageNode {
  return costRow(heading('Total'), heading(formatCentsAsDollars(cents)));
}

/** A row with a label at the start and its price at the end. */
export function costRow(label: PageNode, cost: PageNode): PageNode {
  return row([expanded(label), horizontalSpace(12), cost]);
}

/** A QR code that the courier scans at the door, so that nobody else gets the order. */
export function courierCodeCard({ number }: Order): PageNode {
  return node('card', {
    bottomPadding: 0,
    child: row([
      node('qrCode', { data: `order:${number}`, semanticLabel: 'Code of your order', styleOverrides: { size: 96 } }),
      horizontalSpace(16),
      expanded(column([heading('At the door'), note('Show this code to the courier.')])),
    ]),
  });
}
