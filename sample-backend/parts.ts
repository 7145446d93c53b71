import { calculateProductsTotalCents, loadCart, maxCountPerProduct } from './cart';
import { formatCentsAsDollars, type Product } from './catalogue';
import { asSoonAsPossible, formatDayOrEnglishToday, isShopOpen, msUntilOpeningOrClosing } from './deliveryTimes';
import {
  between,
  bindToEntry,
  column,
  declareState,
  expanded,
  heading,
  horizontalSpace,
  node,
  note,
  openPageAction,
  type PageNode,
  postAction,
  row,
  setEntry,
  text,
  trackOnSuccess,
  verticalSpace,
  wrap,
} from './nodes';
import { loadDeliveryDetailsWithAvailableTime } from './orders';
import { svgPictureUrl } from './pictures';
import type { ShopRequest } from './shopRequest';

const divider = node('divider', {
  styleOverrides: { color: 'qx-color-neutral-30', topMargin: 'qx-space-0', bottomMargin: 'qx-space-0' },
});

/** A top bar with a back button. */
export function topBar(title: string, actions: readonly PageNode[], nodeId?: string): PageNode {
  return node('topNavigation', { nodeId, title, semanticBack: 'Back', alignment: 'centerLeft', actions });
}

/** A button for the top bar that has only an icon. */
export function topBarButton(iconName: string, semanticLabel: string, onPressed: object): PageNode {
  const styleOverrides = { iconButtonVariant: 'inherit', size: 'medium' };
  return node('topNavigationAction', { icon: { iconName }, semanticLabel, styleOverrides, onPressed });
}

export function bottomBar(content: PageNode, nodeId?: string): PageNode {
  return node('bottomBarFlex', {
    nodeId,
    child: content,
    styleOverrides: { horizontalPadding: 16, verticalPadding: 12, backgroundColor: 'qx-custom-component-surface' },
  });
}

/** A button that opens the cart and shows the price of its products. */
export function cartButtonWithPrice(request: ShopRequest): PageNode {
  const { label, spoken } = cartTexts(request);
  return node('button', {
    text: bindToEntry('label', label),
    semanticLabel: bindToEntry('spoken', spoken),
    // With `keepState`, all pages share this state. So a single response updates the cart buttons of all pages.
    context: { ...declareState('cart', { label, spoken }), keepState: true },
    size: 'small',
    variant: 'secondary',
    iconType: 'leading',
    icon: { iconName: 'shopping_cart' },
    onTap: openPageAction('/cart'),
  });
}

/**
 * Returns the changes with which a response updates the state that all pages share: the cart's price, the street and
 * the opening hours.
 */
export function createSharedStateUpdates(request: ShopRequest) {
  const { label, spoken } = cartTexts(request);
  return [
    setEntry('cart', 'label', label),
    setEntry('cart', 'spoken', spoken),
    setEntry('delivery', 'label', streetOrHint(request)),
    setEntry('hours', 'label', deliveryDurationOrOpeningTime()),
  ];
}

/** Makes the app update the page when the shop opens or closes. */
export function openingHoursUpdate({ baseUrl }: ShopRequest) {
  return { action: `${baseUrl}/api/cart/show`, type: 'post', timeInMilliseconds: msUntilOpeningOrClosing() };
}

function cartTexts(request: ShopRequest): { readonly label: string; readonly spoken: string } {
  const sum = calculateProductsTotalCents(loadCart(request));
  return sum > 0
    ? { label: formatCentsAsDollars(sum), spoken: `Open the cart: ${formatCentsAsDollars(sum)}` }
    : { label: 'Cart', spoken: 'Open the cart' };
}

/** A part of a page with a heading. */
export function section(title: string, content: PageNode): PageNode {
  return column([heading(title), verticalSpace(12), content]);
}

/** A grid with two columns. Both nodes of a row have the same height. */
export function twoColumnGrid(nodes: readonly PageNode[]): PageNode {
  const leftNodes = nodes.filter((_, index) => index % 2 === 0);
  const rows = leftNodes.map((left, rowIndex) => {
    const right = nodes[rowIndex * 2 + 1] ?? verticalSpace(0);
    return row([expanded(left), horizontalSpace(12), expanded(right)], { crossAxisAlignment: 'stretch' });
  });
  return column(between(verticalSpace(12), rows));
}

export function productGrid(request: ShopRequest, products: readonly Product[]): PageNode {
  return twoColumnGrid(products.map((product) => productCard(request, product)));
}

function productCard(request: ShopRequest, product: Product): PageNode {
  const about = column([
    node('center', { child: picture(request, product.id, 88) }),
    verticalSpace(8),
    productName(product),
    note(product.detail, { wrapWords: false }),
    verticalSpace(8),
    priceTag(product),
  ]);
  // The button is at the bottom of the card, whatever the height of the texts above it.
  const parts = column([linkToProduct(product, about), verticalSpace(12), amountPicker(request, product)], {
    mainAxisAlignment: 'spaceBetween',
  });
  return node('card', { bottomPadding: 0, child: expanded(parts) });
}

/**
 * Makes a node open the product's page when the shopper taps the node. The buttons for the amount must stay outside
 * this node. Otherwise, a tap that narrowly misses such a button would open the page.
 */
function linkToProduct({ id }: Product, child: PageNode): PageNode {
  const action = {
    ...openPageAction(`/product?id=${id}`),
    parameters: trackOnSuccess('Product Viewed', { product: id }),
  };
  return node('gestureDetector', { action, child });
}

export function productList(request: ShopRequest, products: readonly Product[]): PageNode {
  return listCard(products.map((product) => productRow(request, product)));
}

/** A card that contains a list of rows, with lines between them. */
export function listCard(rows: readonly PageNode[]): PageNode {
  return node('card', { bottomPadding: 0, styleOverrides: { padding: 0 }, child: column(between(divider, rows)) });
}

/**
 * A row for a `listCard`. With `last`, the row doesn't draw a line below itself, because the card draws the lines
 * between its rows.
 */
export function listItem(parameters: object, key?: string): PageNode {
  return node('listItem', { ...parameters, last: true }, key);
}

/** A list row with an icon and an arrow, which opens another page. */
export function linkRow(text: string, iconName: string, onPressed?: object): PageNode {
  return listItem({
    text,
    leadingIcon: { iconName },
    trailingIcon: { iconName: 'chevron_right' },
    onPressed,
  });
}

/** A card that expands and collapses when its title is tapped. */
export function expandableCard(
  title: string,
  content: PageNode,
  { key, isOpen }: { key: string; isOpen: boolean },
): PageNode {
  const state = isOpen ? 'expanded' : 'collapsed';
  const styleOverrides = { iconColor: 'qx-color-interface-label-primary' };
  return node('expandableSections', { title, content, state, styleOverrides }, key);
}

function productRow(request: ShopRequest, product: Product): PageNode {
  const about = row([
    picture(request, product.id, 48),
    horizontalSpace(8),
    expanded(column([productName(product), note(product.detail)])),
  ]);
  // Inside a row, the button is only as wide as its label.
  const buttons = row([node('container', { constraints: { minWidth: 104 }, child: amountPicker(request, product) })], {
    mainAxisSize: 'min',
  });
  // On a narrow phone, or with a large font, the button moves below the price.
  const bottom = wrap([priceTag(product), buttons], { alignment: 'spaceBetween' });
  return {
    ...column([linkToProduct(product, about), row([horizontalSpace(56), expanded(bottom)])], { padding: 'qx-space-4' }),
    key: `row-${product.id}`,
  };
}

/** Long words get a smaller font instead of breaking into two lines. */
export const wholeWords = { wrapWords: false, styleOverrides: { minFontSize: 6 } };

function productName({ name }: Product): PageNode {
  return text(name, { fontWeight: 'qx-font-weight-semibold', ...wholeWords });
}

/** A card with the delivery address and the time of arrival. A tap opens the page for the address. */
export function deliveryCard(request: ShopRequest): PageNode {
  const { date, time } = loadDeliveryDetailsWithAvailableTime(request);
  return listCard([
    listItem({
      ...bindSharedText('delivery', streetOrHint(request)),
      subText:
        time === asSoonAsPossible
          ? 'Arrives in about 25 minutes'
          : `${formatDayOrEnglishToday(date, request.language)} · ${time}`,
      leadingIcon: { iconName: 'map_pin', semanticLabel: 'Delivery address' },
      trailingIcon: { iconName: 'chevron_right' },
      onPressed: openPageAction('/street'),
    }),
  ]);
}

/**
 * Binds a text to a state that all pages share, so that a response on one page also updates the text on all others.
 * `label` is the current text.
 */
export function bindSharedText(id: 'delivery' | 'hours', label: string) {
  return { text: bindToEntry('label', label), context: { ...declareState(id, { label }), keepState: true } };
}

/** A notice on an empty page, with a button that leads to the shop. */
export function emptyListNoticeWithShopButton(headerText: string, text: string, nodeId?: string): PageNode {
  return node('pageEmptyState', {
    nodeId,
    headerText,
    text,
    primaryButtonText: 'Start shopping',
    primaryButtonOnPressed: openPageAction('/home'),
  });
}

/** Returns the street to which the shop delivers, or a hint if the shopper has not entered one yet. */
export function streetOrHint(request: ShopRequest): string {
  return loadDeliveryDetailsWithAvailableTime(request).street.trim() || 'Add your address';
}

/** Returns how long a delivery takes, or when the shop opens. */
export function deliveryDurationOrOpeningTime(): string {
  return isShopOpen() ? '25 minutes' : 'Opens at 8:00';
}

type AmountPickerSize = 'small' | 'large';

/** The "Add" button of a product, or the buttons for its amount if the product is in the cart. */
export function amountPicker(request: ShopRequest, product: Product, size: AmountPickerSize = 'small'): PageNode {
  const count = loadCart(request).get(product.id) ?? 0;
  if (count === 0) return addButton(request, product, size);
  return node('quantity', {
    nodeId: amountPickerId(product, size),
    identifier: product.id,
    semanticLabel: product.name,
    size: size === 'small' ? 'small' : 'medium',
    initialValue: count,
    end: maxCountPerProduct,
    debounceMs: 300,
    onChanged: changeCartAction(request, 'change'),
  });
}

function addButton(request: ShopRequest, product: Product, size: AmountPickerSize): PageNode {
  const nodeId = amountPickerId(product, size);
  // People who control their phone by voice say the visible label. So the accessible name (`semanticLabel`) starts with
  // the visible label.
  const appearance =
    size === 'small'
      ? { text: 'Add', semanticLabel: `Add ${product.name}`, variant: 'secondary' }
      : { text: 'Add to cart', semanticLabel: `Add to cart: ${product.name}`, variant: 'primary' };
  const action = { ...changeCartAction(request, 'add'), parameters: { identifier: product.id } };
  return node('button', {
    nodeId,
    ...appearance,
    size,
    shrinkWrapText: false,
    ...buttonPropertiesWithSpinner(nodeId, action),
  });
}

/**
 * The "Add" button and the buttons for the amount have the same ID, so that a response can replace one by the other.
 */
function amountPickerId({ id }: Product, size: AmountPickerSize): string {
  return `${size}-amount-${id}`;
}

function changeCartAction({ baseUrl }: ShopRequest, name: 'add' | 'change') {
  // A named queue sends quick taps one after the other, so that no change gets lost.
  return { ...postAction(`${baseUrl}/api/cart/${name}`), queue: 'cart' };
}

/**
 * Returns the properties of a button that shows a spinner while its request is running. The response must stop the
 * spinner with `stopSpinner`, unless it replaces the button or opens another page.
 */
export function buttonPropertiesWithSpinner(stateId: string, action: object) {
  return {
    context: declareState(stateId, { loading: false }),
    loading: bindToEntry('loading', false),
    onTap: { ...action, reactions: [setEntry(stateId, 'loading', true)], reactionsFallback: [stopSpinner(stateId)] },
  };
}

export const stopSpinner = (id: string) => setEntry(id, 'loading', false);

/** The price of a product, with its old price if it is an offer, and its price for larger amounts. */
export function priceTag({ price, oldPrice, bulk }: Product, size: 'small' | 'large' = 'small'): PageNode {
  const fontStyle =
    size === 'small'
      ? { fontSize: 'qx-font-size-3', lineHeight: 'qx-font-line-height-5' }
      : { fontSize: 'qx-font-size-6', lineHeight: 'qx-font-line-height-7' };
  const currentPrice = text(formatCentsAsDollars(price), {
    ...fontStyle,
    fontWeight: 'qx-font-weight-semibold',
    wrapWords: false,
  });
  const crossedOutPrice = oldPrice ? [note(formatCentsAsDollars(oldPrice), { decorations: ['lineThrough'] })] : [];
  const bulkPrice = bulk ? [note(`from ${bulk.from}: ${formatCentsAsDollars(bulk.price)}`)] : [];
  return wrap([currentPrice, ...crossedOutPrice, ...bulkPrice], { runSpacing: 0 });
}

export function picture({ baseUrl }: ShopRequest, name: string, size: number): PageNode {
  return node('image', { path: svgPictureUrl(baseUrl, name), width: size, height: size });
}
