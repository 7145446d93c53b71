import { sayAtStreet } from './address';
import { type Answer, type Call, changesIn } from './call';
import { type CartLine, cartOf, deliveryFee, empty, isEmpty, linesOf, put, smallestOrder, sumOf } from './cart';
import { findProduct, money, type Product, priceOf } from './catalogue';
import { emptyCart, orderAnswer, orderButton, orderSums, refusal, sums } from './checkout';
import { deliveryTime } from './choices';
import { readDay } from './deliveryTimes';
import { again, column, expanded, gap, node, note, open, type PageNode, row, space, text } from './nodes';
import { deliveryIn, deliveryOf, isAddress, keepDelivery, placeOrder } from './orders';
import {
  amount,
  amountId,
  barButton,
  bottomBar,
  delivery,
  entry,
  followingHours,
  list,
  over,
  productList,
  sharedState,
  streetLine,
  topBar,
} from './parts';
import { announce } from './push';

export function cartPage(call: Call) {
  return {
    type: 'page',
    appBar: cartBar(call),
    body: [node('container', { padding: '16', child: cartContent(call) })],
    bottomBar: checkoutBar(call),
  };
}

function cartBar(call: Call): PageNode {
  return topBar('Your cart', isEmpty(cartOf(call)) ? [] : [emptying(call)], 'cart-bar');
}

/** Asks before it takes everything out. */
function emptying({ origin }: Call): PageNode {
  return barButton('trash', 'Empty the cart', {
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
  });
}

/** POST /api/cart/change, /add, /show, /empty, /delivery, /street, /day and /order. */
export function changeCart(call: Call): Answer | undefined {
  switch (call.name) {
    case 'empty':
      empty(call);
      return { action: { reload: true, ...changed(call) } };
    case 'order': {
      const order = placeOrder(call);
      if (typeof order !== 'string') {
        announce(order, call);
        // The checkout stays as it was until it goes: the cart is empty now, and its sums would flash up.
        return { action: { ...orderAnswer(order, call), ...changed(call) } };
      }
      // What the shopper reads once more is what they have chosen here, and not on another page.
      keepDelivery(call, deliveryIn(call.fields));
      // These two change only when the shopper has done something, and never under a finger that is about to order.
      const partialUpdates = [...shownAgain(call), ...[orderSums(call), orderButton(call)].map(again)];
      return { action: { ...orderAnswer(order, call), partialUpdates, ...changed(call, sayAtStreet(call)) } };
    }
    case 'show':
      return {
        action: { partialUpdates: shownAgain(call), reactions: sharedState(call), pollings: followingHours(call) },
      };
    case 'delivery': {
      const before = streetLine(call);
      for (const fields of changesIn(call)) keepDelivery(call, deliveryIn(fields, fields.about ?? ''));
      return { action: before === streetLine(call) ? {} : changed(call, sayAtStreet(call)) };
    }
    case 'street': {
      keepDelivery(call, deliveryIn(call.fields, 'street'));
      if (isAddress(deliveryOf(call).street)) return { action: { closePage: true, ...changed(call) } };
      const message = refusal('Please look at your address again.');
      return { action: { ...message, reactions: [...sayAtStreet(call), over('deliver-here')] } };
    }
    case 'day':
      keepDelivery(call, { date: readDay(call.fields.selectedDay ?? '') });
      return { action: { partialUpdates: [again(deliveryTime(call))] } };
    case 'add':
      // A page that the shopper has just come back to may not know yet that the cart has some.
      for (const { identifier = '' } of changesIn(call))
        put(call, identifier, Math.max(1, cartOf(call).get(identifier) ?? 0));
      return { action: { partialUpdates: shownAgain(call), ...changed(call) } };
    case 'change':
      for (const { identifier = '', quantity } of changesIn(call))
        put(call, identifier, Number(quantity || Number.NaN));
      return { action: { partialUpdates: shownAgain(call), ...changed(call) } };
  }
}

/** Pages that the app has kept show the cart as it was. */
function changed(call: Call, reactions: readonly object[] = []) {
  return { cleanAllCache: true, reactions: [...sharedState(call), ...reactions] };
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
    ...[cartBar(call), cartContent(call), checkoutBar(call), deliveryTime(call)].map(again),
  ];
}

function cartContent(call: Call): PageNode {
  const cart = cartOf(call);
  const products = linesOf(cart).map(asBought);
  const nodeId = 'cart-content';
  if (isEmpty(cart)) return emptyCart(nodeId);
  return column(
    [
      ...(products.length > 0 ? [productList(call, products), space(16)] : []),
      delivery(call),
      space(16),
      list([entry('Gifts for your points', 'gift', open('/gifts'))]),
      space(28),
      ...sums(cart),
    ],
    { nodeId },
  );
}

/** With the price that counts for so many. */
function asBought({ product, count }: CartLine): Product {
  const { bulk, ...single } = product;
  const price = priceOf(product, count);
  return price === product.price ? product : { ...single, price, oldPrice: product.price };
}

/** Stays under the thumb, however long the cart is. */
function checkoutBar(call: Call): PageNode {
  const nodeId = 'checkout-bar';
  const cart = cartOf(call);
  const sum = sumOf(cart);
  if (isEmpty(cart)) return node('sizedBox', { nodeId, width: 0, height: 0 });
  const missing = smallestOrder - sum;
  const hint = note(`Add products for ${money(missing)} and we deliver.`);
  const total = text(money(sum + deliveryFee), {
    fontSize: 'qx-font-size-6',
    fontWeight: 'qx-font-weight-semibold',
    wrapWords: false,
  });
  const button = node('button', {
    text: 'Checkout',
    size: 'large',
    shrinkWrapText: false,
    disabled: missing > 0,
    onTap: open('/checkout'),
  });
  const way = row([expanded(total), gap(12), node('container', { width: 160, child: button })]);
  return bottomBar(missing > 0 ? column([hint, space(8), way]) : way, nodeId);
}
