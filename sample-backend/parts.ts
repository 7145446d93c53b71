import { loadCart, maxCountPerProduct, productsTotalCents } from './cart';
import { formatMoney, type Product } from './catalogue';
import { asSoonAsPossible, formatDayOrToday, isShopOpen, msUntilOpeningOrClosing } from './deliveryTimes';
import {
  between,
  column,
  expanded,
  heading,
  horizontalSpace,
  node,
  note,
  open,
  type PageNode,
  postAction,
  row,
  set,
  text,
  trackOnSuccess,
  verticalSpace,
  wrap,
} from './nodes';
import { loadDeliveryDetails } from './orders';
import { pictureUrl } from './pictures';
import type { ShopRequest } from './shopRequest';

/** What the pages of the shop are made of. */

const divider = node('divider', {
  styleOverrides: { color: 'qx-color-neutral-30', topMargin: 'qx-space-0', bottomMargin: 'qx-space-0' },
});

/** With a way back. */
export function topBar(title: string, actions: readonly PageNode[], nodeId?: string): PageNode {
  return node('topNavigation', { nodeId, title, semanticBack: 'Back', alignment: 'centerLeft', actions });
}

/** A button with an icon alone, at the end of a top bar. */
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

/** Shows what the products in the cart cost. */
export function cartButton(request: ShopRequest): PageNode {
  const { label, spoken } = cartTexts(request);
  return node('button', {
    text: { value: label, reactivePath: 'label' },
    semanticLabel: { value: spoken, reactivePath: 'spoken' },
    // All pages share them.
    context: {
      id: 'cart',
      keepState: true,
      contextData: [
        { path: 'label', value: label },
        { path: 'spoken', value: spoken },
      ],
    },
    size: 'small',
    variant: 'secondary',
    iconType: 'leading',
    icon: { iconName: 'shopping_cart' },
    onTap: open('/cart'),
  });
}

/** What all pages show alike, as it is now. */
export function sharedStateReactions(request: ShopRequest) {
  const { label, spoken } = cartTexts(request);
  return [
    set('cart', 'label', label),
    set('cart', 'spoken', spoken),
    set('delivery', 'label', streetOrHint(request)),
    set('hours', 'label', waitOrOpeningTime()),
  ];
}

/** Lets a page that nobody touches say it when the shop opens or closes. */
export function updateWhenShopOpensOrCloses({ origin }: ShopRequest) {
  return [{ action: `${origin}/api/cart/show`, type: 'post', timeInMilliseconds: msUntilOpeningOrClosing() }];
}

function cartTexts(request: ShopRequest): { readonly label: string; readonly spoken: string } {
  const sum = productsTotalCents(loadCart(request));
  return sum > 0
    ? { label: formatMoney(sum), spoken: `Open the cart: ${formatMoney(sum)}` }
    : { label: 'Cart', spoken: 'Open the cart' };
}

/** A part of a page under its heading. */
export function section(title: string, content: PageNode): PageNode {
  return column([heading(title), verticalSpace(12), content]);
}

/** Two nodes in a row, equally high. */
export function twoColumnGrid(nodes: readonly PageNode[]): PageNode {
  const rows = nodes.flatMap((item, index) =>
    index % 2 === 0
      ? [
          row([expanded(item), horizontalSpace(12), expanded(nodes[index + 1] ?? verticalSpace(0))], {
            crossAxisAlignment: 'stretch',
          }),
        ]
      : [],
  );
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
    price(product),
  ]);
  // Whatever the lines above it, the button stands at the bottom.
  const parts = column([linkToProduct(product, about), verticalSpace(12), addButtonOrAmountPicker(request, product)], {
    mainAxisAlignment: 'spaceBetween',
  });
  return node('card', { bottomPadding: 0, child: expanded(parts) });
}

/** The amount stays outside: whoever misses one of its buttons opens no page. */
function linkToProduct({ id }: Product, child: PageNode): PageNode {
  const action = { ...open(`/product?id=${id}`), parameters: trackOnSuccess('Product Viewed', { product: id }) };
  return node('gestureDetector', { action, child });
}

export function productList(request: ShopRequest, products: readonly Product[]): PageNode {
  return listCard(products.map((product) => productRow(request, product)));
}

/** Rows one below the other, on one card. */
export function listCard(rows: readonly PageNode[]): PageNode {
  return node('card', { bottomPadding: 0, styleOverrides: { padding: 0 }, child: column(between(divider, rows)) });
}

/** A row of a list that leads on. */
export function linkRow(text: string, iconName: string, onPressed?: object): PageNode {
  return node('listItem', {
    text,
    leadingIcon: { iconName },
    trailingIcon: { iconName: 'chevron_right' },
    onPressed,
    last: true,
  });
}

/** A card that shows its title, and its content when the title is pressed. */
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
  // In a row it is as wide as its letters need.
  const buttons = row(
    [node('container', { constraints: { minWidth: 104 }, child: addButtonOrAmountPicker(request, product) })],
    {
      mainAxisSize: 'min',
    },
  );
  // On a narrow phone, or in large letters, the button goes below the price.
  const bottom = wrap([price(product), buttons], { alignment: 'spaceBetween' });
  return {
    ...column([linkToProduct(product, about), row([horizontalSpace(56), expanded(bottom)])], { padding: 'qx-space-4' }),
    key: `row-${product.id}`,
  };
}

/** In large letters a long word gets smaller rather than break. */
export const wholeWords = { wrapWords: false, styleOverrides: { minFontSize: 6 } };

function productName({ name }: Product): PageNode {
  return text(name, { fontWeight: 'qx-font-weight-semibold', ...wholeWords });
}

/** Where the order goes, and when it arrives. */
export function deliveryCard(request: ShopRequest): PageNode {
  const { date, time } = loadDeliveryDetails(request);
  return node('card', {
    bottomPadding: 0,
    styleOverrides: { padding: 0 },
    child: node('listItem', {
      ...streetTextFromState(request),
      subText:
        time === asSoonAsPossible
          ? 'Arrives in about 25 minutes'
          : `${formatDayOrToday(date, request.language)} · ${time}`,
      leadingIcon: { iconName: 'map_pin', semanticLabel: 'Delivery address' },
      trailingIcon: { iconName: 'chevron_right' },
      onPressed: open('/street'),
      last: true,
    }),
  });
}

/** The text of a node that says where the order goes. */
export function streetTextFromState(request: ShopRequest) {
  return textFromSharedState('delivery', streetOrHint(request));
}

/** The text of a node that says how soon the courier comes, or when the shop opens. */
export function waitOrOpeningTimeFromState() {
  return textFromSharedState('hours', waitOrOpeningTime());
}

/** All pages share it, and each answer brings it up to date. */
function textFromSharedState(id: string, value: string) {
  return {
    text: { value, reactivePath: 'label' },
    context: { id, keepState: true, contextData: [{ path: 'label', value }] },
  };
}

/** Where the shopper has nothing yet. */
export function emptyListNotice(headerText: string, text: string, nodeId?: string): PageNode {
  return node('pageEmptyState', {
    nodeId,
    headerText,
    text,
    primaryButtonText: 'Start shopping',
    primaryButtonOnPressed: open('/home'),
  });
}

export function streetOrHint(request: ShopRequest): string {
  return loadDeliveryDetails(request).street.trim() || 'Add your address';
}

function waitOrOpeningTime(): string {
  return isShopOpen() ? '25 minutes' : 'Opens at 8:00';
}

/** The button that puts a product into the cart, or how many there are. As wide as its place. */
export function addButtonOrAmountPicker(
  request: ShopRequest,
  product: Product,
  size: 'small' | 'large' = 'small',
): PageNode {
  const count = loadCart(request).get(product.id) ?? 0;
  const nodeId = amountNodeId(product, size);
  // In a queue no change is lost, however quickly they follow each other.
  const change = (name: string) => ({ ...postAction(`${request.origin}/api/cart/${name}`), queue: 'cart' });
  if (count > 0) {
    return node('quantity', {
      nodeId,
      identifier: product.id,
      semanticLabel: product.name,
      size: size === 'small' ? 'small' : 'medium',
      initialValue: count,
      end: maxCountPerProduct,
      debounceMs: 300,
      onChanged: change('change'),
    });
  }
  return node('button', {
    nodeId,
    // Whoever speaks to the phone says what stands there, so the name has the same words.
    ...(size === 'small'
      ? { text: 'Add', semanticLabel: `Add ${product.name}` }
      : { text: 'Add to cart', semanticLabel: `Add to cart: ${product.name}` }),
    size,
    variant: size === 'small' ? 'secondary' : 'primary',
    shrinkWrapText: false,
    ...withLoadingState(nodeId, { ...change('add'), parameters: { identifier: product.id } }),
  });
}

/** For a button whose answer may take a while. An answer that leaves it on the page, and doesn't bring it anew, says `endLoading`. */
export function withLoadingState(id: string, onTap: object) {
  return {
    context: { id, contextData: [{ path: 'loading', value: false }] },
    loading: { value: false, reactivePath: 'loading' },
    onTap: { ...onTap, reactions: [set(id, 'loading', true)], reactionsFallback: [endLoading(id)] },
  };
}

export const endLoading = (id: string) => set(id, 'loading', false);

export function amountNodeId({ id }: Product, size: 'small' | 'large'): string {
  return `${size}-amount-${id}`;
}

export function price({ price: now, oldPrice, bulk }: Product, size: 'small' | 'large' = 'small'): PageNode {
  const letters =
    size === 'small'
      ? { fontSize: 'qx-font-size-3', lineHeight: 'qx-font-line-height-5' }
      : { fontSize: 'qx-font-size-6', lineHeight: 'qx-font-line-height-7' };
  const today = text(formatMoney(now), { ...letters, fontWeight: 'qx-font-weight-semibold', wrapWords: false });
  const before = oldPrice ? [note(formatMoney(oldPrice), { decorations: ['lineThrough'] })] : [];
  const many = bulk ? [note(`from ${bulk.from}: ${formatMoney(bulk.price)}`)] : [];
  return wrap([today, ...before, ...many], { runSpacing: 0 });
}

export function picture({ origin }: ShopRequest, name: string, size: number): PageNode {
  return node('image', { path: pictureUrl(origin, name), width: size, height: size });
}
