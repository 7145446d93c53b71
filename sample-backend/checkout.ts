import { randomUUID } from 'node:crypto';
import { addressFields } from './address';
import type { Answer, Call } from './call';
import { type Cart, cartOf, deliveryFee, giftsIn, linesOf, sumOf } from './cart';
import { money } from './catalogue';
import { deliveryTime, paying } from './choices';
import { deliveryMap, minutesLeft, stateOf } from './delivery';
import { dayLine, soon } from './deliveryTimes';
import { costing, courierCode, invoice, total, wordsFor } from './invoice';
import { between, column, heading, node, note, open, type PageNode, send, space, text, told } from './nodes';
import { orderServices } from './orderHelp';
import { deliveryIn, findOrder, justPlaced, type Order, payments } from './orders';
import { bottomBar, busyWhile, list, nothingYet, section, topBar } from './parts';

export function emptyCart(nodeId?: string): PageNode {
  return nothingYet('Your cart is empty', 'Add something cold, something salty or something fresh.', nodeId);
}

/** Where it goes, when, and who pays how. */
export function checkoutPage(call: Call) {
  const appBar = topBar('Checkout', []);
  if (sumOf(cartOf(call)) === 0) {
    const order = justPlaced(call);
    const content = order ? orderPlaced(order) : emptyCart();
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
          section('Where to?', column(addressFields(call))),
          space(28),
          section('When?', deliveryTime(call)),
          space(28),
          section('How do you pay?', paying(call)),
          space(28),
          orderSums(call),
          space(16),
          node('center', {
            child: node('textLink', {
              text: 'Terms of delivery',
              size: 'small',
              action: open('/terms'),
              styleOverrides: { fontColor: 'qx-color-interface-label-primary' },
            }),
          }),
        ],
      }),
    ],
    bottomBar: bottomBar(orderButton(call)),
  };
}

function orderPlaced({ street, number }: Order): PageNode {
  return node('card', {
    bottomPadding: 0,
    child: column([
      heading('We have your order'),
      note(`It goes to ${street}.`),
      space(16),
      node('button', { text: 'See the order', onTap: open(`/thanks?number=${number}`) }),
    ]),
  });
}

export function orderSums(call: Call): PageNode {
  return column(sums(cartOf(call)), { nodeId: 'order-sums' });
}

export function orderButton(call: Call): PageNode {
  const cart = cartOf(call);
  const total = sumOf(cart) + deliveryFee;
  return node('button', {
    nodeId: 'order-button',
    text: `Place order · ${money(total)}`,
    size: 'large',
    shrinkWrapText: false,
    disabled: linesOf(cart).length === 0,
    ...busyWhile(
      'order-button',
      send(`${call.origin}/api/cart/order`, {
        key: randomUUID(),
        total: String(total),
        fromContext: 'day',
        openPageUnsure: '/orders',
        skeleton: 'spinner',
        ...told('Order Placed', {
          total: total / 100,
          currency: 'USD',
          products: linesOf(cart)
            .map(({ product }) => product.id)
            .join(','),
        }),
      }),
    ),
  });
}

/** What the cart will cost, with all products in one line. */
export function sums(cart: Cart): PageNode[] {
  const products = sumOf(cart);
  const costs = [
    ['Products', money(products)],
    ...giftsIn(cart).map(wordsFor),
    ['Delivery', money(deliveryFee)],
  ] as const;
  const rows = costs.map(([what, cost]) => costing(note(what), text(cost)));
  return [...between(space(8), rows), space(16), total(products + deliveryFee)];
}

export function thanksPage(call: Call) {
  const order = findOrder(call);
  if (!order) return { type: 'page', appBar: topBar('', []), body: [column([noOrder], { padding: 'qx-space-4' })] };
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
            header: deliveryMap(order),
            child: column([
              heading('Thank you!', { fontSize: 'qx-font-size-6', lineHeight: 'qx-font-line-height-7' }),
              note(stateOf(order)),
              space(16),
              // Far from where "Place order" was: an impatient finger would leave this page unread.
              node('button', { text: 'Back to the shop', variant: 'secondary', onTap: open('/home') }),
            ]),
          }),
          ...orderDetails(order, call),
          space(16),
          orderServices(call, order),
        ],
        { padding: 'qx-space-4' },
      ),
    ],
  };
}

/** Messages and links lead here also after a sign-out. */
const noOrder = node('pageEmptyState', {
  headerText: 'This order is not here',
  text: 'Sign in with the account that placed it.',
  primaryButtonText: 'Your account',
  primaryButtonOnPressed: open('/account'),
});

function orderDetails(order: Order, { language }: Call): PageNode[] {
  // When the courier has gone nobody has to show the code, and "as soon as possible" is over.
  const isComing = minutesLeft(order) > 0;
  const code = isComing ? [courierCode(order), space(16)] : [];
  const time = isComing || order.time !== soon ? order.time : undefined;
  return [
    list([
      node('listItem', {
        text: order.street,
        ...(order.note && { subText: order.note }),
        leadingIcon: { iconName: 'map_pin', semanticLabel: 'Delivery address' },
        last: true,
      }),
      node('listItem', {
        ...(order.date ? { text: dayLine(order.date, language), subText: time } : { text: order.time }),
        leadingIcon: { iconName: 'calendar', semanticLabel: 'Delivery day' },
        last: true,
      }),
      node('listItem', {
        text: payments[order.payment],
        leadingIcon: { iconName: 'credit_card', semanticLabel: 'Payment' },
        last: true,
      }),
    ]),
    space(16),
    ...code,
    invoice(order),
  ];
}

/** Says why nothing comes of what the shopper has pressed. */
export function refusal(message: string): Answer['action'] {
  return { overlayMessage: { type: 'banner', style: 'error', message } };
}

/** What the app does after an order, or why there is none. */
export function orderAnswer(order: Order | string, call: Call): Answer['action'] {
  if (typeof order === 'string') return refusal(order);
  // The shopper has had no answer, and has changed something before the next try.
  const wanted = { ...order, ...deliveryIn(call.fields), total: Number(call.fields.total) };
  const isOther = JSON.stringify(wanted) !== JSON.stringify(order);
  const message = 'We had this order already, as it stands here. To change it, call 555 0100.';
  return {
    goTo: `/thanks?number=${order.number}`,
    closePage: true,
    cleanStack: true,
    ...(isOther && { overlayMessage: { type: 'dialog', message } }),
  };
}
