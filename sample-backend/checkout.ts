import { randomUUID } from 'node:crypto';
import { deliveryDetailsFields } from './addressForm';
import {
  type Cart,
  calculateProductsTotalCents,
  deliveryFeeCents,
  findOrderLinesOfGifts,
  findProductsInCart,
  loadCart,
} from './cart';
import { formatCentsAsDollars } from './catalogue';
import { courierRouteMap, describeDeliveryProgress, hasArrivalPeriodBegun } from './delivery';
import { deliveryTimeForm, paymentOptions } from './deliveryOptions';
import { asSoonAsPossible, formatDayOrEnglishToday } from './deliveryTimes';
import { costRow, courierCodeCard, describeOrderLine, invoiceCard, totalRow } from './invoice';
import {
  between,
  column,
  heading,
  node,
  note,
  openPageAction,
  type PageDocument,
  type PageNode,
  postAction,
  text,
  trackOnSuccess,
  verticalSpace,
} from './nodes';
import { orderServices } from './orderHelp';
import { findOrder, findRecentOrder, type Order, paymentLabels, pickDeliveryDetailsAndDecodeDay } from './orders';
import {
  bottomBar,
  buttonPropertiesWithSpinner,
  emptyListNoticeWithShopButton,
  listCard,
  listItem,
  section,
  topBar,
} from './parts';
import type { ShopRequest, ShopResponse } from './shopRequest';

export function emptyCartNotice(nodeId?: string): PageNode {
  return emptyListNoticeWithShopButton(
    'Your cart is empty',
    'Add something cold, something salty or something fresh.',
    nodeId,
  );
}

/** The checkout page: address, delivery time, payment method and totals. */
export function checkoutPage(request: ShopRequest): PageDocument {
  const appBar = topBar('Checkout', []);
  if (calculateProductsTotalCents(loadCart(request)) === 0) {
    // If the response to an order was lost, the shopper doesn't know whether the order was placed. So the checkout
    // shows the placed order instead of an empty cart.
    const order = findRecentOrder(request);
    const content = order ? placedOrderCard(order) : emptyCartNotice();
    return { type: 'page', appBar, body: [column([content], { padding: 'qx-space-4' })] };
  }
  return {
    type: 'page',
    appBar,
    body: [
      node('form', {
        crossAxisAlignment: 'stretch',
        mainAxisSize: 'min',
        padding: 'qx-space-4',
        children: [
          section('Where to?', column(deliveryDetailsFields(request))),
          verticalSpace(28),
          section('When?', deliveryTimeForm(request)),
          verticalSpace(28),
          section('How do you pay?', paymentOptions(request)),
          verticalSpace(28),
          cartTotals(request),
          verticalSpace(16),
          node('center', {
            child: node('textLink', {
              text: 'Terms of delivery',
              size: 'small',
              action: openPageAction('/terms'),
              styleOverrides: { fontColor: 'qx-color-interface-label-primary' },
            }),
          }),
        ],
      }),
    ],
    bottomBar: bottomBar(orderButton(request)),
  };
}

function placedOrderCard({ street, number }: Order): PageNode {
  return node('card', {
    bottomPadding: 0,
    child: column([
      heading('We have your order'),
      note(`It goes to ${street}.`),
      verticalSpace(16),
      node('button', { text: 'See the order', onTap: openPageAction(`/thanks?number=${number}`) }),
    ]),
  });
}

export function cartTotals(request: ShopRequest): PageNode {
  return column(cartCostRows(loadCart(request)), { nodeId: 'order-sums' });
}

export function orderButton(request: ShopRequest): PageNode {
  const cart = loadCart(request);
  const total = calculateProductsTotalCents(cart) + deliveryFeeCents;
  return node('button', {
    nodeId: 'order-button',
    text: `Place order · ${formatCentsAsDollars(total)}`,
    size: 'large',
    shrinkWrapText: false,
    disabled: findProductsInCart(cart).length === 0,
    ...buttonPropertiesWithSpinner('order-button', placeOrderAction(request, cart, total)),
  });
}

function placeOrderAction({ baseUrl }: ShopRequest, cart: Cart, totalCents: number) {
  const productIds = findProductsInCart(cart).map(({ product }) => product.id);
  return postAction(`${baseUrl}/api/cart/order`, {
    // With the key, the shop recognizes an order that arrives twice.
    key: randomUUID(),
    // The total that the shopper has seen. If the total has changed since then, the shop refuses the order.
    total: String(totalCents),
    // Adds the delivery day and time from the page's state "day".
    fromContext: 'day',
    // If the response is lost, the shopper can see in the list of orders whether the order was placed.
    openPageUnsure: '/orders',
    skeleton: 'spinner',
    ...trackOnSuccess('Order Placed', { total: totalCents / 100, currency: 'USD', products: productIds.join(',') }),
  });
}

/** The costs of the cart: all products in one line, then gifts, delivery and the total. */
export function cartCostRows(cart: Cart): PageNode[] {
  const products = calculateProductsTotalCents(cart);
  const costs = [
    ['Products', formatCentsAsDollars(products)],
    ...findOrderLinesOfGifts(cart).map(describeOrderLine),
    ['Delivery', formatCentsAsDollars(deliveryFeeCents)],
  ] as const;
  const rows = costs.map(([what, cost]) => costRow(note(what), text(cost)));
  return [...between(verticalSpace(8), rows), verticalSpace(16), totalRow(products + deliveryFeeCents)];
}

/** The page of a placed order: where the courier is, what was ordered, and services such as the invoice. */
export function orderProgressPage(request: ShopRequest): PageDocument {
  const order = findOrder(request);
  if (!order)
    return { type: 'page', appBar: topBar('', []), body: [column([orderNotFound], { padding: 'qx-space-4' })] };
  return {
    type: 'page',
    appBar: topBar(`Order ${order.number}`, []),
    pullToRefresh: true,
    pullToRefreshAction: { type: 'get', url: 'action:reload_page' },
    body: [
      column(
        [
          node('card', {
            bottomPadding: 16,
            header: courierRouteMap(order),
            child: column([
              heading('Thank you!', { fontSize: 'qx-font-size-6', lineHeight: 'qx-font-line-height-7' }),
              note(describeDeliveryProgress(order)),
              verticalSpace(16),
              // This button is far away from the position of "Place order" on the previous page. Otherwise, an
              // impatient second tap would close this page before the shopper has read it.
              node('button', { text: 'Back to the shop', variant: 'secondary', onTap: openPageAction('/home') }),
            ]),
          }),
          ...orderDetails(order, request),
          verticalSpace(16),
          orderServices(request, order),
        ],
        { padding: 'qx-space-4' },
      ),
    ],
  };
}

/**
 * Shown when the order belongs to another account. Push messages and links can open an order's page after its owner has
 * signed out.
 */
const orderNotFound = node('pageEmptyState', {
  headerText: 'This order is not here',
  text: 'Sign in with the account that placed it.',
  primaryButtonText: 'Your account',
  primaryButtonOnPressed: openPageAction('/account'),
});

function orderDetails(order: Order, { language }: ShopRequest): PageNode[] {
  return [
    listCard([
      listItem({
        text: order.street,
        ...(order.note && { subText: order.note }),
        leadingIcon: { iconName: 'map_pin', semanticLabel: 'Delivery address' },
      }),
      deliveryTimeRow(order, language),
      listItem({
        text: paymentLabels[order.payment],
        leadingIcon: { iconName: 'credit_card', semanticLabel: 'Payment' },
      }),
    ]),
    verticalSpace(16),
    ...(hasArrivalPeriodBegun(order) ? [] : [courierCodeCard(order), verticalSpace(16)]),
    invoiceCard(order),
  ];
}

/** The day and time of a delivery. Orders from earlier versions of the shop have only a time. */
function deliveryTimeRow(order: Order, language: string): PageNode {
  const { date, time } = order;
  // When the order has arrived, "As soon as possible" would be confusing below the date.
  const isTimeOutdated = time === asSoonAsPossible && hasArrivalPeriodBegun(order);
  const texts = date
    ? { text: formatDayOrEnglishToday(date, language), subText: isTimeOutdated ? undefined : time }
    : { text: time };
  return listItem({ ...texts, leadingIcon: { iconName: 'calendar', semanticLabel: 'Delivery day' } });
}

/** Shows a banner that explains why the shopper's last action had no effect. */
export function errorBannerAction(message: string): ShopResponse['action'] {
  return { overlayMessage: { type: 'banner', style: 'error', message } };
}

/**
 * Opens the page of a placed order. If the response to the order was lost, the shopper may order again. If the second
 * order is different, for example because of a new address, a dialog says that the shop keeps the first one.
 */
export function openOrderAction(order: Order, { fields }: ShopRequest): ShopResponse['action'] {
  const requested: Partial<Order> = { ...pickDeliveryDetailsAndDecodeDay(fields), total: Number(fields.total) };
  const hasChanged = Object.entries(requested).some(([key, value]) => order[key as keyof Order] !== value);
  const message = 'We had this order already, as it stands here. To change it, call 555 0100.';
  return {
    goTo: `/thanks?number=${order.number}`,
    closePage: true,
    cleanStack: true,
    ...(hasChanged && { overlayMessage: { type: 'dialog', message } }),
  };
}
