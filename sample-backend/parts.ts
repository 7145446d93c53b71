import type { Call } from './call';
import { cartOf, most, sumOf } from './cart';
import { money, type Product } from './catalogue';
import { dayLine, isOpen, soon, untilOpenOrClosed } from './deliveryTimes';
import {
  between,
  column,
  expanded,
  gap,
  heading,
  node,
  note,
  open,
  type PageNode,
  row,
  send,
  set,
  space,
  text,
  told,
  wrap,
} from './nodes';
import { deliveryOf } from './orders';
import { pictureAddress } from './pictures';

/** What the pages of the shop are made of. */

const line = node('divider', {
  styleOverrides: { color: 'qx-color-neutral-30', topMargin: 'qx-space-0', bottomMargin: 'qx-space-0' },
});

/** With a way back. */
export function topBar(title: string, actions: readonly PageNode[], nodeId?: string): PageNode {
  return node('topNavigation', { nodeId, title, semanticBack: 'Back', alignment: 'centerLeft', actions });
}

/** A button with an icon alone, at the end of a top bar. */
export function barButton(iconName: string, semanticLabel: string, onPressed: object): PageNode {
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
export function cartButton(call: Call): PageNode {
  const { label, spoken } = cartWords(call);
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
export function sharedState(call: Call) {
  const { label, spoken } = cartWords(call);
  return [
    set('cart', 'label', label),
    set('cart', 'spoken', spoken),
    set('delivery', 'label', streetLine(call)),
    set('hours', 'label', hoursLine()),
  ];
}

/** Lets a page that nobody touches say it when the shop opens or closes. */
export function followingHours({ origin }: Call) {
  return [{ action: `${origin}/api/cart/show`, type: 'post', timeInMilliseconds: untilOpenOrClosed() }];
}

function cartWords(call: Call): { readonly label: string; readonly spoken: string } {
  const sum = sumOf(cartOf(call));
  return sum > 0
    ? { label: money(sum), spoken: `Open the cart: ${money(sum)}` }
    : { label: 'Cart', spoken: 'Open the cart' };
}

/** A part of a page under its heading. */
export function section(title: string, content: PageNode): PageNode {
  return column([heading(title), space(12), content]);
}

/** Two nodes in a row, equally high. */
export function grid(nodes: readonly PageNode[]): PageNode {
  const rows = nodes.flatMap((item, index) =>
    index % 2 === 0
      ? [row([expanded(item), gap(12), expanded(nodes[index + 1] ?? space(0))], { crossAxisAlignment: 'stretch' })]
      : [],
  );
  return column(between(space(12), rows));
}

export function productGrid(call: Call, products: readonly Product[]): PageNode {
  return grid(products.map((product) => productCard(call, product)));
}

function productCard(call: Call, product: Product): PageNode {
  const about = column([
    node('center', { child: picture(call, product.id, 88) }),
    space(8),
    productName(product),
    note(product.detail, { wrapWords: false }),
    space(8),
    price(product),
  ]);
  // Whatever the lines above it, the button stands at the bottom.
  const parts = column([wayTo(product, about), space(12), amount(call, product)], {
    mainAxisAlignment: 'spaceBetween',
  });
  return node('card', { bottomPadding: 0, child: expanded(parts) });
}

/** The amount stays outside: whoever misses one of its buttons opens no page. */
function wayTo({ id }: Product, child: PageNode): PageNode {
  const action = { ...open(`/product?id=${id}`), parameters: told('Product Viewed', { product: id }) };
  return node('gestureDetector', { action, child });
}

export function productList(call: Call, products: readonly Product[]): PageNode {
  return list(products.map((product) => productRow(call, product)));
}

/** Rows one below the other, on one card. */
export function list(rows: readonly PageNode[]): PageNode {
  return node('card', { bottomPadding: 0, styleOverrides: { padding: 0 }, child: column(between(line, rows)) });
}

/** A row of a list that leads on. */
export function entry(text: string, iconName: string, onPressed?: object): PageNode {
  return node('listItem', {
    text,
    leadingIcon: { iconName },
    trailingIcon: { iconName: 'chevron_right' },
    onPressed,
    last: true,
  });
}

/** A card that shows its title, and its content when the title is pressed. */
export function fold(title: string, content: PageNode, { key, isOpen }: { key: string; isOpen: boolean }): PageNode {
  const state = isOpen ? 'expanded' : 'collapsed';
  const styleOverrides = { iconColor: 'qx-color-interface-label-primary' };
  return node('expandableSections', { title, content, state, styleOverrides }, key);
}

function productRow(call: Call, product: Product): PageNode {
  const about = row([
    picture(call, product.id, 48),
    gap(8),
    expanded(column([productName(product), note(product.detail)])),
  ]);
  // In a row it is as wide as its letters need.
  const buttons = row([node('container', { constraints: { minWidth: 104 }, child: amount(call, product) })], {
    mainAxisSize: 'min',
  });
  // On a narrow phone, or in large letters, the button goes below the price.
  const bottom = wrap([price(product), buttons], { alignment: 'spaceBetween' });
  return {
    ...column([wayTo(product, about), row([gap(56), expanded(bottom)])], { padding: 'qx-space-4' }),
    key: `row-${product.id}`,
  };
}

/** In large letters a long word gets smaller rather than break. */
export const wholeWords = { wrapWords: false, styleOverrides: { minFontSize: 6 } };

function productName({ name }: Product): PageNode {
  return text(name, { fontWeight: 'qx-font-weight-semibold', ...wholeWords });
}

/** Where the order goes, and when it arrives. */
export function delivery(call: Call): PageNode {
  const { date, time } = deliveryOf(call);
  return node('card', {
    bottomPadding: 0,
    styleOverrides: { padding: 0 },
    child: node('listItem', {
      ...street(call),
      subText: time === soon ? 'Arrives in about 25 minutes' : `${dayLine(date, call.language)} · ${time}`,
      leadingIcon: { iconName: 'map_pin', semanticLabel: 'Delivery address' },
      trailingIcon: { iconName: 'chevron_right' },
      onPressed: open('/street'),
      last: true,
    }),
  });
}

/** The text of a node that says where the order goes. */
export function street(call: Call) {
  return shared('delivery', streetLine(call));
}

/** The text of a node that says how soon the courier comes, or when the shop opens. */
export function hours() {
  return shared('hours', hoursLine());
}

/** All pages share it, and each answer brings it up to date. */
function shared(id: string, value: string) {
  return {
    text: { value, reactivePath: 'label' },
    context: { id, keepState: true, contextData: [{ path: 'label', value }] },
  };
}

/** Where the shopper has nothing yet. */
export function nothingYet(headerText: string, text: string, nodeId?: string): PageNode {
  return node('pageEmptyState', {
    nodeId,
    headerText,
    text,
    primaryButtonText: 'Start shopping',
    primaryButtonOnPressed: open('/home'),
  });
}

export function streetLine(call: Call): string {
  return deliveryOf(call).street.trim() || 'Add your address';
}

function hoursLine(): string {
  return isOpen() ? '25 minutes' : 'Opens at 8:00';
}

/** The button that puts a product into the cart, or how many there are. As wide as its place. */
export function amount(call: Call, product: Product, size: 'small' | 'large' = 'small'): PageNode {
  const count = cartOf(call).get(product.id) ?? 0;
  const nodeId = amountId(product, size);
  // In a queue no change is lost, however quickly they follow each other.
  const change = (name: string) => ({ ...send(`${call.origin}/api/cart/${name}`), queue: 'cart' });
  if (count > 0) {
    return node('quantity', {
      nodeId,
      identifier: product.id,
      semanticLabel: product.name,
      size: size === 'small' ? 'small' : 'medium',
      initialValue: count,
      end: most,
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
    ...busyWhile(nodeId, { ...change('add'), parameters: { identifier: product.id } }),
  });
}

/** For a button whose answer may take a while. An answer that leaves it on the page, and doesn't bring it anew, says `over`. */
export function busyWhile(id: string, onTap: object) {
  return {
    context: { id, contextData: [{ path: 'loading', value: false }] },
    loading: { value: false, reactivePath: 'loading' },
    onTap: { ...onTap, reactions: [set(id, 'loading', true)], reactionsFallback: [over(id)] },
  };
}

export const over = (id: string) => set(id, 'loading', false);

export function amountId({ id }: Product, size: 'small' | 'large'): string {
  return `${size}-amount-${id}`;
}

export function price({ price: now, oldPrice, bulk }: Product, size: 'small' | 'large' = 'small'): PageNode {
  const letters =
    size === 'small'
      ? { fontSize: 'qx-font-size-3', lineHeight: 'qx-font-line-height-5' }
      : { fontSize: 'qx-font-size-6', lineHeight: 'qx-font-line-height-7' };
  const today = text(money(now), { ...letters, fontWeight: 'qx-font-weight-semibold', wrapWords: false });
  const before = oldPrice ? [note(money(oldPrice), { decorations: ['lineThrough'] })] : [];
  const many = bulk ? [note(`from ${bulk.from}: ${money(bulk.price)}`)] : [];
  return wrap([today, ...before, ...many], { runSpacing: 0 });
}

export function picture({ origin }: Call, name: string, size: number): PageNode {
  return node('image', { path: pictureAddress(origin, name), width: size, height: size });
}
