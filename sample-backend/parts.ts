import type { Call } from './call';
import { cartOf, sumOf } from './cart';
import { money, type Product } from './catalogue';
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
  wrap,
} from './nodes';
import { pictureAddress } from './pictures';

/** What the pages of the shop are made of. */

const line = node('divider', {
  styleOverrides: { color: 'qx-color-neutral-30', topMargin: 'qx-space-0', bottomMargin: 'qx-space-0' },
});

export function topBar(content: readonly PageNode[]): PageNode {
  return bar('16,8,16,8', content);
}

/** A top bar that leads back to the page before. */
export function backBar(content: readonly PageNode[]): PageNode {
  const back = node('iconButton', {
    icon: { iconName: 'back', semanticLabel: 'Back' },
    variant: 'inherit',
    onTap: open('action:close_page'),
  });
  return bar('8,8,16,8', [back, gap(4), ...content]);
}

function bar(padding: string, content: readonly PageNode[]): PageNode {
  const inside = node('container', { padding, constraints: { minHeight: 56 }, child: row(content) });
  return node('container', { color: 'qx-custom-component-surface', child: column([inside, line]) });
}

export function bottomBar(content: PageNode): PageNode {
  return node('container', { color: 'qx-custom-component-surface', child: column([line, content]) });
}

/** Shows what the products in the cart cost; all pages share that state. */
export function cartButton(call: Call): PageNode {
  return node('button', {
    text: { value: 'Cart', reactivePath: 'label' },
    context: { id: 'cart', keepState: true, contextData: [{ path: 'label', value: cartLabel(call) }] },
    size: 'small',
    variant: 'secondary',
    iconType: 'leading',
    icon: { iconName: 'shopping_cart' },
    semanticLabel: 'Open the cart',
    onTap: open('/cart'),
  });
}

export function cartLabel(call: Call): string {
  const sum = sumOf(cartOf(call));
  return sum > 0 ? money(sum) : 'Cart';
}

export function tabs(current: string): PageNode {
  const tab = (name: string, label: string, iconName: string) => {
    const color = name === current ? 'qx-color-brand-primary-text' : 'qx-color-interface-label-secondary';
    return expanded(
      node('gestureDetector', {
        action: open(`/${name}`),
        child: column(
          [
            node('icon', { iconName, styleOverrides: { color } }),
            space(2),
            text(label, { color, fontSize: 'qx-font-size-1', fontWeight: 'qx-font-weight-medium' }),
          ],
          { crossAxisAlignment: 'center', paddingTop: 'qx-space-2', paddingBottom: 'qx-space-2' },
        ),
      }),
    );
  };
  return bottomBar(
    row([tab('home', 'Home', 'home'), tab('categories', 'Categories', 'grid'), tab('cart', 'Cart', 'shopping_cart')]),
  );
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
    node('center', { child: picture(call, product.id, 104) }),
    space(12),
    productName(product),
    note(product.detail),
    space(8),
    price(product),
  ]);
  return node('card', { bottomPadding: 0, child: column([wayTo(product, about), space(12), amount(call, product)]) });
}

/** The amount stays outside: whoever misses one of its buttons opens no page. */
function wayTo({ id }: Product, child: PageNode): PageNode {
  return node('gestureDetector', { action: open(`/product?id=${id}`), child });
}

export function productList(call: Call, products: readonly Product[]): PageNode {
  return list(products.map((product) => productRow(call, product)));
}

/** Rows one below the other, on one card. */
export function list(rows: readonly PageNode[]): PageNode {
  return node('card', { bottomPadding: 0, styleOverrides: { padding: 0 }, child: column(between(line, rows)) });
}

/** The buttons stand beside the product, or on a very small screen below it. */
function productRow(call: Call, product: Product): PageNode {
  const about = row([
    picture(call, product.id, 56),
    gap(8),
    expanded(column([productName(product), note(product.detail), space(4), price(product)])),
  ]);
  const buttons = node('container', { width: 96, child: amount(call, product) });
  const children = [node('container', { width: 192, child: wayTo(product, about) }), buttons];
  return {
    ...wrap(children, { alignment: 'spaceBetween', padding: 'qx-space-4' }),
    key: `row-${product.id}`,
  };
}

/** In large letters a long word gets smaller rather than break. */
function productName({ name }: Product): PageNode {
  return text(name, { fontWeight: 'qx-font-weight-semibold', wrapWords: false });
}

/** Where the order goes, and when it arrives. */
export function delivery(): PageNode {
  return node('card', {
    bottomPadding: 0,
    styleOverrides: { padding: 0 },
    child: node('listItem', {
      text: '12 Harbour Street',
      subText: 'Arrives in about 25 minutes',
      leadingIcon: { iconName: 'map_pin' },
      last: true,
    }),
  });
}

/** The button that puts a product into the cart, or the ones that change how many there are. As wide as its place. */
export function amount(call: Call, product: Product, size: 'small' | 'large' = 'small'): PageNode {
  const count = cartOf(call).get(product.id) ?? 0;
  const nodeId = amountId(product, size);
  // In a queue no tap is lost, however quickly they follow each other.
  const change = (by: string) => ({ ...send(`${call.origin}/api/cart/change`, { id: product.id, by }), queue: 'cart' });
  if (count === 0) {
    return node('button', {
      nodeId,
      context: { id: nodeId, contextData: [{ path: 'loading', value: false }] },
      loading: { value: false, reactivePath: 'loading' },
      text: size === 'small' ? 'Add' : 'Add to cart',
      semanticLabel: `Add ${product.name}`,
      size,
      variant: size === 'small' ? 'secondary' : 'primary',
      shrinkWrapText: false,
      onTap: {
        ...change('1'),
        reactions: [set(nodeId, 'loading', true)],
        reactionsFallback: [set(nodeId, 'loading', false)],
      },
    });
  }
  const step = (iconName: string, semanticLabel: string, by: string) =>
    node('iconButton', { icon: { iconName, semanticLabel }, variant: 'secondary', size, onTap: change(by) });
  return row(
    [
      step('minus', `One ${product.name} less`, '-1'),
      text(String(count), {
        fontWeight: 'qx-font-weight-semibold',
        fontSize: size === 'small' ? 'qx-font-size-3' : 'qx-font-size-5',
      }),
      step('plus', `One ${product.name} more`, '1'),
    ],
    { nodeId, mainAxisAlignment: 'spaceBetween' },
  );
}

export function amountId({ id }: Product, size: 'small' | 'large'): string {
  return `${size}-amount-${id}`;
}

export function price({ price: now, oldPrice }: Product, fontSize = 'qx-font-size-3'): PageNode {
  const today = text(money(now), { fontSize, fontWeight: 'qx-font-weight-semibold', wrapWords: false });
  if (!oldPrice) return today;
  const before = note(money(oldPrice), { decorations: ['lineThrough'] });
  return wrap([today, before], { runSpacing: 0 });
}

export function picture({ origin }: Call, name: string, size: number): PageNode {
  return node('image', { path: pictureAddress(origin, name), width: size, height: size });
}
