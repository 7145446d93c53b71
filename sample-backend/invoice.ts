import { deliveryFee } from './cart';
import { findGift, findProduct, money } from './catalogue';
import { column, expanded, gap, heading, node, note, type PageNode, row } from './nodes';
import type { Order } from './orders';

/** What the order costs, line by line. */
export function invoice({ lines, total }: Order): PageNode {
  const bought = lines.map(({ id, count, price }) => [
    `${count} × ${(findProduct(id) ?? findGift(id))?.name ?? id}`,
    price > 0 ? money(price * count) : 'Free',
  ]);
  return node('card', {
    bottomPadding: 0,
    styleOverrides: { padding: 8 },
    child: node('table', {
      semanticLabel: 'Invoice',
      columnWidths: { 1: 'IntrinsicColumn' },
      children: [
        [node('tableHeader', { label: 'Invoice' }), node('tableHeader', { label: 'Price', alignment: 'right' })],
        ...[...bought, ['Delivery', money(deliveryFee)]].map((labels) => cells(labels)),
        cells(['Total', money(total)], { cellHighlight: 'on' }, { bottomLabelFontWeight: 'qx-font-weight-semibold' }),
      ],
    }),
  });
}

function cells([left, right]: readonly string[], more: object = {}, looks: object = {}): PageNode[] {
  const shared = {
    ...more,
    styleOverrides: { height: 48, defaultBackgroundColor: 'qx-custom-component-surface', ...looks },
  };
  return [
    node('tableCell', { label: left, ...shared }),
    node('tableCell', { label: right, alignment: 'right', ...shared }),
  ];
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
