import type { Answer, Call } from './call';
import { cartOf, change, countOf, deliveryFee, linesOf, sumOf } from './cart';
import { findProduct, money } from './catalogue';
import { column, expanded, heading, node, note, open, type PageNode, row, send, set, space, text } from './nodes';
import { amount, amountId, bottomBar, cartLabel, delivery, productList, tabs, topBar } from './parts';
import { pictureAddress } from './pictures';

export function cartPage(call: Call) {
  return {
    type: 'page',
    appBar: topBar('Your cart', sumOf(cartOf(call)) > 0 ? [emptying(call)] : []),
    body: [node('container', { padding: '16', child: cartContent(call) })],
    bottomBar: tabs(call, 2),
  };
}

export function thanksPage({ origin }: Call) {
  const banner = { path: pictureAddress(origin, 'banner_delivery'), aspectRatio: 'rectangle1', fill: 'fill' };
  return {
    type: 'page',
    body: [
      column(
        [
          node('card', {
            bottomPadding: 16,
            header: node('image', banner),
            child: column([
              heading('Thank you!', { fontSize: 'qx-font-size-6', lineHeight: 'qx-font-line-height-7' }),
              note('We are packing your order right now.'),
            ]),
          }),
          delivery(),
        ],
        { padding: 'qx-space-4' },
      ),
    ],
    bottomBar: bottomBar(
      node('button', { text: 'Back to the shop', size: 'large', shrinkWrapText: false, onTap: open('/home') }),
    ),
  };
}

/** Asks before it takes everything out. */
function emptying({ origin }: Call): PageNode {
  return node('topNavigationAction', {
    icon: { iconName: 'trash' },
    semanticLabel: 'Empty the cart',
    styleOverrides: { iconButtonVariant: 'inherit' },
    onPressed: {
      type: 'get',
      url: 'action:action_confirmation',
      parameters: {
        messageType: 'dialog',
        title: 'Empty the cart?',
        message: 'Everything in it will be gone.',
        confirmationLabel: 'Empty it',
        confirmationEvent: `${origin}/api/cart/empty`,
        confirmationType: 'post',
        discardLabel: 'Keep it',
      },
    },
  });
}

/** POST /api/cart/change, /show, /empty and /order. */
export function changeCart(call: Call): Answer | undefined {
  const cart = cartOf(call);
  switch (call.name) {
    case 'empty':
      for (const id of cart.keys()) cart.set(id, 0);
      return { action: { reload: true, ...changed(call) } };
    case 'order':
      for (const id of cart.keys()) cart.set(id, 0);
      return { action: { goTo: '/thanks', closePage: true, cleanStack: true, ...changed(call) } };
    case 'show':
      return { action: { partialUpdates: shownAgain(call) } };
    case 'change':
      for (const { id, by } of changesIn(call)) if (findProduct(id)) change(cart, id, Number(by) || 0);
      return { action: { partialUpdates: shownAgain(call), ...changed(call) } };
  }
}

/** Taps that have waited in a queue come together. */
function changesIn({ fields }: Call): readonly { id: string; by: string }[] {
  return JSON.parse(fields.agregated ?? JSON.stringify([fields]));
}

/** Pages that the app has kept show the cart as it was. */
function changed(call: Call) {
  return {
    cleanAllCache: true,
    reactions: [set('cart', 'label', cartLabel(call)), set('cart', 'count', countOf(cartOf(call)))],
  };
}

/** Whatever a page shows of the cart, as it is now. */
function shownAgain(call: Call) {
  const products = [...cartOf(call).keys()].flatMap((id) => findProduct(id) ?? []);
  return [
    ...products.flatMap((product) =>
      (['small', 'large'] as const).map((size) => ({
        targetNodeId: amountId(product, size),
        widget: amount(call, product, size),
      })),
    ),
    { targetNodeId: 'cart-content', widget: cartContent(call) },
  ];
}

function cartContent(call: Call): PageNode {
  const cart = cartOf(call);
  const products = linesOf(cart).map(({ product }) => product);
  const nodeId = 'cart-content';
  if (products.length === 0) {
    return node('pageEmptyState', {
      nodeId,
      headerText: 'Your cart is empty',
      text: 'Add something cold, something salty or something fresh.',
      primaryButtonText: 'Start shopping',
      primaryButtonOnPressed: open('/home'),
    });
  }
  const total = money(sumOf(cart) + deliveryFee);
  const cost = (name: string, cents: number) => row([expanded(note(name)), text(money(cents))]);
  return column(
    [
      productList(call, products),
      space(16),
      delivery(),
      space(28),
      cost('Products', sumOf(cart)),
      space(8),
      cost('Delivery', deliveryFee),
      space(16),
      row([expanded(heading('Total')), heading(total)]),
      space(24),
      node('button', {
        text: 'Place order',
        size: 'large',
        shrinkWrapText: false,
        onTap: send(`${call.origin}/api/cart/order`, { skeleton: 'spinner' }),
      }),
    ],
    { nodeId },
  );
}
