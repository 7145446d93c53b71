import { createStreetErrorAndRuleUpdates } from './addressForm';
import {
  type CartLine,
  calculateProductsTotalCents,
  clearCart,
  deliveryFeeCents,
  findProductsInCart,
  isCartEmpty,
  loadCart,
  minOrderCents,
  setProductCountWithinLimits,
} from './cart';
import { findProduct, formatCentsAsDollars, type Product, unitPriceFor } from './catalogue';
import { cartCostRows, cartTotals, emptyCartNotice, errorBannerAction, openOrderAction, orderButton } from './checkout';
import { deliveryTimeForm } from './deliveryOptions';
import { deliveryDayToIsoDate } from './deliveryTimes';
import {
  column,
  expanded,
  horizontalSpace,
  node,
  note,
  openPageAction,
  type PageDocument,
  type PageNode,
  replaceSameNode,
  row,
  text,
  verticalSpace,
} from './nodes';
import {
  containsKnownStreetAndHouseNumber,
  loadDeliveryDetailsWithAvailableTime,
  pickDeliveryDetailsAndDecodeDay,
  placeOrderOnce,
  storeDeliveryDetails,
} from './orders';
import {
  amountPicker,
  bottomBar,
  createSharedStateUpdates,
  deliveryCard,
  linkRow,
  listCard,
  openingHoursUpdate,
  productList,
  stopSpinner,
  streetOrHint,
  topBar,
  topBarButton,
} from './parts';
import { schedulePush } from './push';
import { type ShopRequest, type ShopResponse, splitQueuedChanges } from './shopRequest';

export function cartPage(request: ShopRequest): PageDocument {
  return {
    type: 'page',
    appBar: cartBar(request),
    body: [node('container', { padding: '16', child: cartContent(request) })],
    bottomBar: checkoutBar(request),
  };
}

function cartBar(request: ShopRequest): PageNode {
  return topBar('Your cart', isCartEmpty(loadCart(request)) ? [] : [clearCartButton(request)], 'cart-bar');
}

/** A button that empties the cart after a confirmation dialog. */
function clearCartButton({ baseUrl }: ShopRequest): PageNode {
  return topBarButton('trash', 'Empty the cart', {
    type: 'get',
    url: 'action:action_confirmation',
    parameters: {
      messageType: 'dialog',
      title: 'Empty the cart?',
      message: 'Everything in it will be gone.',
      confirmationLabel: 'Empty it',
      confirmationEvent: `${baseUrl}/api/cart/empty`,
      confirmationType: 'post',
      discardLabel: 'Keep it',
    },
  });
}

const cartActions: Readonly<Record<string, (request: ShopRequest) => ShopResponse>> = {
  add: addMissingProducts,
  change: setProductCounts,
  empty: emptyCart,
  show: showCurrentCart,
  delivery: saveDeliveryDetails,
  street: saveStreet,
  day: saveDeliveryDay,
  order: orderCart,
};

/** POST /api/cart/NAME: runs the function with this name in `cartActions`. */
export function handleCartRequest(request: ShopRequest): ShopResponse | undefined {
  return Object.hasOwn(cartActions, request.name) ? cartActions[request.name]?.(request) : undefined;
}

function addMissingProducts(request: ShopRequest): ShopResponse {
  for (const { identifier = '' } of splitQueuedChanges(request)) {
    // If the page is outdated, the cart may already contain the product. In that case, "Add" keeps the number of
    // pieces.
    setProductCountWithinLimits(request, identifier, Math.max(1, loadCart(request).get(identifier) ?? 0));
  }
  return { action: { partialUpdates: updatedCartNodes(request), ...updateAllPagesAction(request) } };
}

function setProductCounts(request: ShopRequest): ShopResponse {
  for (const { identifier = '', quantity } of splitQueuedChanges(request)) {
    setProductCountWithinLimits(request, identifier, Number(quantity || Number.NaN));
  }
  return { action: { partialUpdates: updatedCartNodes(request), ...updateAllPagesAction(request) } };
}

function emptyCart(request: ShopRequest): ShopResponse {
  clearCart(request);
  return { action: { reload: true, ...updateAllPagesAction(request) } };
}

/** Updates an open page, for example when the shopper returns to the app. */
function showCurrentCart(request: ShopRequest): ShopResponse {
  return {
    action: {
      partialUpdates: updatedCartNodes(request),
      reactions: createSharedStateUpdates(request),
      pollings: [openingHoursUpdate(request)],
    },
  };
}

/**
 * Saves fields of the checkout. Of these fields, other pages show only the street. So the response updates other pages
 * only if the street has changed.
 */
function saveDeliveryDetails(request: ShopRequest): ShopResponse {
  const previousStreet = streetOrHint(request);
  for (const fields of splitQueuedChanges(request)) {
    storeDeliveryDetails(request, pickDeliveryDetailsAndDecodeDay(fields, fields.about ?? ''));
  }
  if (streetOrHint(request) === previousStreet) return { action: {} };
  return { action: updateAllPagesAction(request, createStreetErrorAndRuleUpdates(request)) };
}

/** Saves the street of the address page. The page closes, or shows an error if the courier can't find the address. */
function saveStreet(request: ShopRequest): ShopResponse {
  // Invalid streets are stored, too, so that the shopper finds what they have typed when the page opens again.
  storeDeliveryDetails(request, pickDeliveryDetailsAndDecodeDay(request.fields, 'street'));
  const { street } = loadDeliveryDetailsWithAvailableTime(request);
  if (containsKnownStreetAndHouseNumber(street))
    return { action: { closePage: true, ...updateAllPagesAction(request) } };
  const message = errorBannerAction('Please look at your address again.');
  return {
    action: { ...message, reactions: [...createStreetErrorAndRuleUpdates(request), stopSpinner('deliver-here')] },
  };
}

function saveDeliveryDay(request: ShopRequest): ShopResponse {
  storeDeliveryDetails(request, { date: deliveryDayToIsoDate(request.fields.selectedDay ?? '') });
  return { action: { partialUpdates: [replaceSameNode(deliveryTimeForm(request))] } };
}

function orderCart(request: ShopRequest): ShopResponse {
  const result = placeOrderOnce(request);
  if ('error' in result) return explainRefusedOrder(result.error, request);
  schedulePush(result.order, request);
  // Doesn't update the nodes of the checkout: the cart is empty now, so the totals would briefly show $0 before the
  // next page opens.
  return { action: { ...openOrderAction(result.order, request), ...updateAllPagesAction(request) } };
}

/** Shows why an order was refused, and updates the checkout. */
function explainRefusedOrder(error: string, request: ShopRequest): ShopResponse {
  // If the shopper has two pages open, the other page may have overwritten the stored delivery details. So the details
  // in the order are stored again, and the updated checkout shows what the shopper has entered.
  storeDeliveryDetails(request, pickDeliveryDetailsAndDecodeDay(request.fields));
  // Only this response updates the totals and the order button. If responses to other requests updated them, too, the
  // price on the button could change just when the shopper taps the button.
  const checkoutNodes = [cartTotals(request), orderButton(request)];
  return {
    action: {
      ...errorBannerAction(error),
      partialUpdates: [...updatedCartNodes(request), ...checkoutNodes.map(replaceSameNode)],
      ...updateAllPagesAction(request, createStreetErrorAndRuleUpdates(request)),
    },
  };
}

/**
 * Updates the cart's price and the delivery address on all open pages. Also clears the app's page cache, because cached
 * pages would still show the old cart.
 */
function updateAllPagesAction(request: ShopRequest, reactions: readonly object[] = []) {
  return { cleanAllCache: true, reactions: [...createSharedStateUpdates(request), ...reactions] };
}

/** All nodes that depend on the cart, with their new content: product buttons, the cart page and the delivery times. */
function updatedCartNodes(request: ShopRequest) {
  // Removed products stay in the cart with the count 0. So this list contains them, too, and their buttons change back
  // to "Add".
  const products = [...loadCart(request).keys()].flatMap((id) => findProduct(id) ?? []);
  return [
    ...products.map((product) => amountPicker(request, product, 'small')),
    ...products.map((product) => amountPicker(request, product, 'large')),
    cartBar(request),
    cartContent(request),
    checkoutBar(request),
    deliveryTimeForm(request),
  ].map(replaceSameNode);
}

function cartContent(request: ShopRequest): PageNode {
  const cart = loadCart(request);
  const products = findProductsInCart(cart).map(withPriceForCount);
  const nodeId = 'cart-content';
  if (isCartEmpty(cart)) return emptyCartNotice(nodeId);
  return column(
    [
      ...(products.length > 0 ? [productList(request, products), verticalSpace(16)] : []),
      deliveryCard(request),
      verticalSpace(16),
      listCard([linkRow('Gifts for your points', 'gift', openPageAction('/gifts'))]),
      verticalSpace(28),
      ...cartCostRows(cart),
    ],
    { nodeId },
  );
}

/**
 * Returns the product with the price per piece for this count. If a bulk price applies, `oldPrice` is the regular
 * price.
 */
function withPriceForCount({ product, count }: CartLine): Product {
  const { bulk, ...single } = product;
  const price = unitPriceFor(product, count);
  return price === product.price ? product : { ...single, price, oldPrice: product.price };
}

/** The bar with the total and the checkout button. It stays at the bottom of the screen while a long cart scrolls. */
function checkoutBar(request: ShopRequest): PageNode {
  const nodeId = 'checkout-bar';
  const cart = loadCart(request);
  if (isCartEmpty(cart)) return node('sizedBox', { nodeId, width: 0, height: 0 });
  const sum = calculateProductsTotalCents(cart);
  const missing = minOrderCents - sum;
  const total = text(formatCentsAsDollars(sum + deliveryFeeCents), {
    fontSize: 'qx-font-size-6',
    fontWeight: 'qx-font-weight-semibold',
    wrapWords: false,
  });
  const button = node('button', {
    text: 'Checkout',
    size: 'large',
    shrinkWrapText: false,
    disabled: missing > 0,
    onTap: openPageAction('/checkout'),
  });
  const totalAndButton = row([expanded(total), horizontalSpace(12), node('container', { width: 160, child: button })]);
  if (missing <= 0) return bottomBar(totalAndButton, nodeId);
  const hint = note(`Add products for ${formatCentsAsDollars(missing)} and we deliver.`);
  return bottomBar(column([hint, verticalSpace(8), totalAndButton]), nodeId);
}
