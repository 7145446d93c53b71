import { accountPage } from './accountPage';
import { streetPage } from './address';
import type { Answer, Call } from './call';
import { cartPage } from './cartPage';
import { categories, findProduct, type Product, products } from './catalogue';
import { checkoutPage, thanksPage } from './checkout';
import { following } from './delivery';
import { examplePage } from './examples';
import { giftsPage } from './gifts';
import { languagesPage } from './languages/languagesPage';
import { categoryPage, productsPage } from './lists';
import { mainPage } from './mainPage';
import { between, column, expanded, gap, heading, node, note, open, type PageNode, row, space, text } from './nodes';
import { helpPage } from './orderHelp';
import { findOrder } from './orders';
import { ordersPage } from './ordersPage';
import { othersPage } from './othersPage';
import {
  amount,
  barButton,
  bottomBar,
  cartButton,
  followingHours,
  grid,
  hours,
  picture,
  price,
  productGrid,
  productList,
  section,
  sharedState,
  street,
  topBar,
  wholeWords,
} from './parts';
import { fileAddress, pictureAddress, withoutLanguage } from './pictures';
import { privacyPage } from './privacyPage';
import { searchPage } from './search';
import { termsPage } from './terms';

const pages: Readonly<Record<string, (call: Call) => unknown>> = {
  home,
  categories: categoriesPage,
  category: categoryPage,
  product: productPage,
  products: productsPage,
  search: searchPage,
  gifts: giftsPage,
  cart: cartPage,
  checkout: checkoutPage,
  thanks: thanksPage,
  street: streetPage,
  terms: termsPage,
  orders: ordersPage,
  help: helpPage,
  privacy: privacyPage,
  others: othersPage,
  languages: languagesPage,
  account: accountPage,
  example: examplePage,
};

/** They show what the shopper has just changed. */
const unkept: ReadonlySet<string> = new Set([
  'example',
  'cart',
  'gifts',
  'street',
  'checkout',
  'thanks',
  'orders',
  'help',
  'account',
  'others',
]);

/** The routes of the shop: "/home", "/product?id=cola" and so on. */
export const shopPages = Object.keys(pages);

export function shopPage(call: Call): Answer | undefined {
  const page = Object.hasOwn(pages, call.name) ? pages[call.name]?.(call) : undefined;
  if (!page) return undefined;
  const showCart = [{ action: `${call.origin}/api/cart/show`, type: 'post' }];
  return {
    render: [page],
    // For so many seconds the app may show the page again by itself, also without a network.
    lifeTime: unkept.has(call.name) ? 0 : 600,
    action: {
      // The answer to an order, or to another change, may have been lost on its way.
      reactions: sharedState(call),
      // Amounts may have changed in another tab or on another phone.
      onAppResumed: showCart,
      // The app loads a page again when something has changed on those above it, but not a list that has grown, nor a cart
      // whose order was placed on another phone.
      onPageResumed: ['products', 'cart'].includes(call.name) ? showCart : [],
      pollings: call.name === 'thanks' ? following(findOrder(call)) : followingHours(call),
    },
  };
}

function home(call: Call) {
  const isOffer = ({ oldPrice }: Product) => oldPrice !== undefined;
  const address = column([
    note('', {
      ...hours(),
      fontSize: 'qx-font-size-1',
      lineHeight: 'qx-font-line-height-3',
      maxLines: 1,
      // Half an opening time would be a wrong one.
      styleOverrides: { minFontSize: 8 },
    }),
    node('text', {
      ...street(call),
      fontSize: 'qx-font-size-2',
      fontWeight: 'qx-font-weight-semibold',
      maxLines: 2,
      wrapWords: false,
      styleOverrides: { minFontSize: 8 },
    }),
  ]);
  return mainPage(call, '/home', {
    // In a bar there is no room for very large letters.
    title: node('gestureDetector', {
      action: open('/street'),
      child: node('mediaQuery', { minTextScaleFactor: 0.8, maxTextScaleFactor: 1.3, child: address }),
    }),
    actions: [barButton('search', 'Search', open('/search'))],
    body: [
      offers(call),
      ...body([
        row(
          between(
            gap(12),
            categories.map(({ id, name, picture }) => expanded(shortcut(call, id, name, picture))),
          ),
          { crossAxisAlignment: 'start' },
        ),
        section('Today’s offers', productGrid(call, products.filter(isOffer))),
        section('Popular now', productList(call, products.filter((product) => !isOffer(product)).slice(0, 4))),
        node('button', {
          text: 'All products',
          variant: 'secondary',
          size: 'large',
          shrinkWrapText: false,
          onTap: open('/products'),
        }),
      ]),
    ],
  });
}

function categoriesPage(call: Call) {
  const tiles = categories.map(({ id, name, picture }) =>
    node('gridTile', {
      text: name,
      path: pictureAddress(call.origin, picture),
      onPressed: open(`/category?id=${id}`),
      styleOverrides: { backgroundColor: 'qx-custom-component-surface' },
    }),
  );
  return mainPage(call, '/categories', { title: 'Categories', body: body([grid(tiles)]) });
}

function productPage(call: Call) {
  const product = findProduct(call.fields.id);
  if (!product) return undefined;
  const others = products.filter(({ category, id }) => category === product.category && id !== product.id);
  return {
    type: 'page',
    appBar: topBar('', [sharing(call, product), cartButton(call)]),
    body: body([
      node('card', { bottomPadding: 0, child: node('center', { child: picture(call, product.id, 220) }) }),
      column([
        heading(product.name, { fontSize: 'qx-font-size-7', lineHeight: 'qx-font-line-height-8' }),
        note(product.detail),
        space(16),
        text(product.about, { lineHeight: 'qx-font-line-height-6' }),
      ]),
      ...(product.hasFilm ? [film(call, product.id)] : []),
      section('Goes well with it', productGrid(call, others.slice(0, 2))),
    ]),
    bottomBar: bottomBar(
      row([
        expanded(price(product, 'large')),
        // As high as the button, whose place a lower one takes.
        node('sizedBox', { width: 12, height: 48 }),
        node('container', { width: 160, child: amount(call, product, 'large') }),
      ]),
    ),
  };
}

function sharing({ origin }: Call, { id, name }: Product): PageNode {
  return barButton('share_2', 'Share', {
    type: 'get',
    url: 'action:share_text',
    parameters: { text: `${name}: ${withoutLanguage(origin)}/product?id=${id}` },
  });
}

function film({ origin }: Call, name: string): PageNode {
  const address = fileAddress(origin, `pictures/${name}`);
  return node('card', {
    bottomPadding: 0,
    styleOverrides: { padding: 0 },
    child: node('videoPlayer', { video: `${address}.webm`, cover: `${address}.webp`, showExpandButton: true }, 'film'),
  });
}

/** The parts of a page, with room between them. */
function body(parts: readonly PageNode[]): readonly PageNode[] {
  return [column(between(space(28), parts), { padding: 'qx-space-4' })];
}

/** What the shop would like to be seen first. */
function offers({ origin }: Call): PageNode {
  const offer = (picture: string, title: string, words: string, url: string): PageNode => ({
    type: 'carouselItem',
    parameters: {
      action: open(url),
      child: node('container', {
        color: 'qx-custom-component-surface',
        child: row(
          [
            expanded(
              node('container', {
                padding: '16,4,12,4',
                alignment: 'centerLeft',
                child: column([heading(title, { ...wholeWords, fontSize: 'qx-font-size-4' }), note(words, wholeWords)]),
              }),
            ),
            node('image', { path: pictureAddress(origin, picture), width: 96, fill: 'fill' }),
          ],
          { crossAxisAlignment: 'stretch' },
        ),
      }),
    },
  });
  return node('carousel', {
    haveAutoPlay: true,
    indicator: true,
    // Low enough for a first price below them on a small phone.
    styleOverrides: { height: 96, selectedIndicatorLightColor: 'qx-color-brand-primary-basis' },
    children: [
      offer('banner_cold_drinks', 'Ice-cold drinks', 'From the fridge to your door', '/category?id=drinks'),
      offer('banner_snacks', 'Snacks for tonight', 'Crisps, nuts and something sweet', '/category?id=snacks'),
      offer('banner_groceries', 'Fresh every morning', 'Fruit, bread and milk', '/category?id=fresh'),
    ],
  });
}

/** A small way into a category. */
function shortcut(call: Call, id: string, name: string, pictureName: string): PageNode {
  return node('gestureDetector', {
    action: open(`/category?id=${id}`),
    child: column([
      node('card', {
        bottomPadding: 0,
        styleOverrides: { padding: 8 },
        child: node('center', { child: picture(call, pictureName, 44) }),
      }),
      space(8),
      text(name, {
        align: 'center',
        fontSize: 'qx-font-size-1',
        fontWeight: 'qx-font-weight-medium',
        ...wholeWords,
      }),
    ]),
  });
}
