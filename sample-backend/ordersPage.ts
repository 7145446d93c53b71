/*
 * Builds the page for `/orders` from the shopper's stored orders. Each order becomes a collapsible
 * card with its costs and a button that leads to `/thanks`, and `pageWithTabBar` puts the bars and
 * the menu around them. Without orders, a single notice takes the place of the cards.
 */
import { signInInvitation } from './accountPage';
import { formatCentsAsDollars } from './catalogue';
import { numberingSystem } from './deliveryTimes';
import { orderCostRows } from './invoice';
import { column, node, note, openPageAction, type PageDocument, type PageNode, verticalSpace } from './nodes';
import { loadOrders, type Order } from './orders';
import { pageWithTabBar } from './pageWithTabBar';
import { emptyListNoticeWithShopButton, expandableCard } from './parts';
import type { ShopRequest } from './shopRequest';

/** The page with all orders of the shopper. */
export function ordersPage(request: ShopRequest): PageDocument {
  const orders = loadOrders(request);
  // The notice is built even if orders exist, but is shown only for an empty list.
  const emptyNotice = request.visitor
    ? emptyListNoticeWithShopButton('No orders yet', 'What you order will stand here.')
    : signInInvitation(request, '/orders');
  const content = orders.length > 0 ? orders.map((order, index) => orderCard(request, order, index)) : [emptyNotice];
  return pageWithTabBar(request, '/orders', {
    title: 'Your orders',
    body: [column(content, { padding: 'qx-space-4' })],
  });
}

/** A card for one order. Only the latest order is expanded. */
function orderCard({ language }: ShopRequest, order: Order, index: number): PageNode {
  const { number, total, street, placed } = order;
  // With `h23`, five past midnight reads 00:05, not 24:05 or 12:05.
  const dateFormat = new Intl.DateTimeFormat(language, {
    day: 'numeric',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
    numberingSystem,
  });
  const title = placed ? dateFormat.format(placed) : `Order ${number}`;
  const content = column([
    note(`Order ${number} · ${street}`),
    verticalSpace(8),
    ...orderCostRows(order),
    verticalSpace(16),
    node('button', { text: 'See the order', variant: 'secondary', onTap: openPageAction(`/thanks?number=${number}`) }),
  ]);
  // `index` is the position in the loaded list, so the latest order must come first there to be
  // the open one.
  return expandableCard(`${title} · ${formatCentsAsDollars(total)}`, content, {
    key: `order-${number}`,
    isOpen: index === 0,
  });
}
