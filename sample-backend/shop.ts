import { accountPage } from './accountPage';
import { deliveryAddressPage } from './addressForm';
import { cartPage } from './cartPage';
import { categories, findProduct, type Product, products } from './catalogue';
import { checkoutPage, orderProgressPage } from './checkout';
import { hasArrivalPeriodBegun } from './delivery';
import { actionExamplePage } from './examples';
import { loyaltyGiftsPage } from './gifts';
import { languageAndCountryPage } from './languages/languageAndCountryPage';
import {
  between,
  column,
  expanded,
  heading,
  horizontalSpace,
  node,
  note,
  openPageAction,
  type PageDocument,
  type PageNode,
  row,
  text,
  verticalSpace,
} from './nodes';
import { complaintPage } from './orderHelp';
import { findOrder } from './orders';
import { ordersPage } from './ordersPage';
import { pageWithTabBar } from './pageWithTabBar';
import {
  amountPicker,
  bindSharedText,
  bottomBar,
  cartButtonWithPrice,
  createSharedStateUpdates,
  deliveryDurationOrOpeningTime,
  openingHoursUpdate,
  picture,
  priceTag,
  productGrid,
  productList,
  section,
  streetOrHint,
  topBar,
  topBarButton,
  twoColumnGrid,
  wholeWords,
} from './parts';
import { mediaUrlWithoutLocale, removeLanguageAndCountryAtEnd, svgPictureUrl } from './pictures';
import { privacyPage } from './privacyPage';
import { categoryPage, pageWithNextBatchOfProducts } from './productLists';
import { searchPageWithPopularProducts } from './search';
import { sharedDataPage } from './sharedDataPage';
import type { ShopRequest, ShopResponse } from './shopRequest';
import { termsPage } from './terms';

const pages: Readonly<Record<string, (request: ShopRequest) => PageDocument | undefined>> = {
  home: homePage,
  categories: categoriesPage,
  category: categoryPage,
  product: productPage,
  products: pageWithNextBatchOfProducts,
  search: searchPageWithPopularProducts,
  gifts: loyaltyGiftsPage,
  cart: cartPage,
  checkout: checkoutPage,
  thanks: orderProgressPage,
  street: deliveryAddressPage,
  terms: termsPage,
  orders: ordersPage,
  help: complaintPage,
  privacy: privacyPage,
  others: sharedDataPage,
  languages: languageAndCountryPage,
  account: accountPage,
  example: actionExamplePage,
};

/** Pages that the app must not cache, because they show what the shopper has just changed. */
const uncachedPages: ReadonlySet<string> = new Set([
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

/**
 * Pages that request the current cart whenever the shopper returns to them:
 * - The cart may have been changed on another phone.
 * - The list of all products would otherwise keep old amounts, because the app doesn't reload a list after the shopper
 *   has scrolled down and loaded more rows.
 *
 * The app reloads all other pages when the shopper has changed something.
 */
const pagesThatUpdateWhenResumed: ReadonlySet<string> = new Set(['products', 'cart']);

/** The names of all pages. Each has the route "/NAME", such as "/product?id=cola". */
export const shopPageNames = Object.keys(pages);

/** Returns the requested page, and the actions that keep it up to date. Returns undefined if there is no such page. */
export function answerPageRequest(request: ShopRequest): ShopResponse | undefined {
  const page = Object.hasOwn(pages, request.name) ? pages[request.name]?.(request) : undefined;
  if (!page) return undefined;
  const showCart = [{ action: `${request.baseUrl}/api/cart/show`, type: 'post' }];
  return {
    render: [page],
    // How many seconds the app may show the page from its cache.
    lifeTime: uncachedPages.has(request.name) ? 0 : 600,
    action: {
      // Every page sends the shared state again, in case the response to an earlier change was lost.
      reactions: createSharedStateUpdates(request),
      // When the shopper returns to the app, the page requests the current cart, because the cart may have been changed
      // in another tab or on another phone.
      onAppResumed: showCart,
      onPageResumed: pagesThatUpdateWhenResumed.has(request.name) ? showCart : [],
      pollings: scheduledUpdates(request),
    },
  };
}

/**
 * Returns the updates that a page needs as time passes. The page of a placed order shows the remaining delivery time,
 * and all other pages show whether the shop is open.
 */
function scheduledUpdates(request: ShopRequest) {
  if (request.name !== 'thanks') return [openingHoursUpdate(request)];
  const order = findOrder(request);
  return order && !hasArrivalPeriodBegun(order)
    ? [{ action: 'action:reload_page', type: 'get', timeInMilliseconds: 60_000 }]
    : [];
}

function homePage(request: ShopRequest): PageDocument {
  const isOffer = ({ oldPrice }: Product) => oldPrice !== undefined;
  const otherProducts = products.filter((product) => !isOffer(product));
  const categoryLinks = categories.map(({ id, name, picture }) => expanded(categoryLink(request, id, name, picture)));
  return pageWithTabBar(request, '/home', {
    title: deliverySummary(request),
    actions: [topBarButton('search', 'Search', openPageAction('/search'))],
    body: [
      offerCarousel(request),
      ...bodyWithSpacing([
        row(between(horizontalSpace(12), categoryLinks), { crossAxisAlignment: 'start' }),
        section('Today’s offers', productGrid(request, products.filter(isOffer))),
        section('Popular now', productList(request, otherProducts.slice(0, 4))),
        node('button', {
          text: 'All products',
          variant: 'secondary',
          size: 'large',
          shrinkWrapText: false,
          onTap: openPageAction('/products'),
        }),
      ]),
    ],
  });
}

/** The title of the home page: how long a delivery takes, and where it goes. A tap opens the page for the address. */
function deliverySummary(request: ShopRequest): PageNode {
  const summary = column([
    note('', {
      ...bindSharedText('hours', deliveryDurationOrOpeningTime()),
      fontSize: 'qx-font-size-1',
      lineHeight: 'qx-font-line-height-3',
      maxLines: 1,
      // On narrow phones, the font shrinks before the text is cut off, because a truncated opening time would be
      // misleading.
      styleOverrides: { minFontSize: 8 },
    }),
    node('text', {
      ...bindSharedText('delivery', streetOrHint(request)),
      fontSize: 'qx-font-size-2',
      fontWeight: 'qx-font-weight-semibold',
      maxLines: 2,
      wrapWords: false,
      styleOverrides: { minFontSize: 8 },
    }),
  ]);
  return node('gestureDetector', {
    action: openPageAction('/street'),
    // The top bar has no space for very large fonts, so the font size is limited.
    child: node('mediaQuery', { minTextScaleFactor: 0.8, maxTextScaleFactor: 1.3, child: summary }),
  });
}

function categoriesPage(request: ShopRequest): PageDocument {
  const tiles = categories.map(({ id, name, picture }) =>
    node('gridTile', {
      text: name,
      path: svgPictureUrl(request.baseUrl, picture),
      onPressed: openPageAction(`/category?id=${id}`),
      styleOverrides: { backgroundColor: 'qx-custom-component-surface' },
    }),
  );
  return pageWithTabBar(request, '/categories', { title: 'Categories', body: bodyWithSpacing([twoColumnGrid(tiles)]) });
}

function productPage(request: ShopRequest): PageDocument | undefined {
  const product = findProduct(request.fields.id);
  if (!product) return undefined;
  const others = products.filter(({ category, id }) => category === product.category && id !== product.id);
  return {
    type: 'page',
    appBar: topBar('', [shareButton(request, product), cartButtonWithPrice(request)]),
    body: bodyWithSpacing([
      node('card', { bottomPadding: 0, child: node('center', { child: picture(request, product.id, 220) }) }),
      column([
        heading(product.name, { fontSize: 'qx-font-size-7', lineHeight: 'qx-font-line-height-8' }),
        note(product.detail),
        verticalSpace(16),
        text(product.about, { lineHeight: 'qx-font-line-height-6' }),
      ]),
      ...(product.hasVideo ? [videoCard(request, product.id)] : []),
      section('Goes well with it', productGrid(request, others.slice(0, 2))),
    ]),
    bottomBar: bottomBar(
      row([
        expanded(priceTag(product, 'large')),
        // This space is as high as the large "Add" button, so that the bar keeps its height when the smaller buttons
        // for the amount replace that button.
        node('sizedBox', { width: 12, height: 48 }),
        node('container', { width: 160, child: amountPicker(request, product, 'large') }),
      ]),
    ),
  };
}

function shareButton({ baseUrl }: ShopRequest, { id, name }: Product): PageNode {
  return topBarButton('share_2', 'Share', {
    type: 'get',
    url: 'action:share_text',
    parameters: { text: `${name}: ${removeLanguageAndCountryAtEnd(baseUrl)}/product?id=${id}` },
  });
}

function videoCard({ baseUrl }: ShopRequest, name: string): PageNode {
  const video = mediaUrlWithoutLocale(baseUrl, `${name}.webm`);
  const cover = mediaUrlWithoutLocale(baseUrl, `${name}.webp`);
  return node('card', {
    bottomPadding: 0,
    styleOverrides: { padding: 0 },
    child: node('videoPlayer', { video, cover, showExpandButton: true }, 'film'),
  });
}

/** Puts the parts of a page below each other, with space between them. */
function bodyWithSpacing(parts: readonly PageNode[]): readonly PageNode[] {
  return [column(between(verticalSpace(28), parts), { padding: 'qx-space-4' })];
}

/** A carousel with special offers at the top of the home page. */
function offerCarousel(request: ShopRequest): PageNode {
  return node('carousel', {
    haveAutoPlay: true,
    indicator: true,
    // The carousel is short enough that the first price is visible below it on small phones.
    styleOverrides: { height: 96, selectedIndicatorLightColor: 'qx-color-brand-primary-basis' },
    children: offers.map((offer) => offerSlide(request, offer)),
  });
}

const offers = [
  {
    category: 'drinks',
    title: 'Ice-cold drinks',
    words: 'From the fridge to your door',
    picture: 'banner_cold_drinks',
  },
  {
    category: 'snacks',
    title: 'Snacks for tonight',
    words: 'Crisps, nuts and something sweet',
    picture: 'banner_snacks',
  },
  { category: 'fresh', title: 'Fresh every morning', words: 'Fruit, bread and milk', picture: 'banner_groceries' },
] as const;

function offerSlide({ baseUrl }: ShopRequest, { category, title, words, picture }: (typeof offers)[number]): PageNode {
  const texts = node('container', {
    padding: '16,4,12,4',
    alignment: 'centerLeft',
    child: column([heading(title, { ...wholeWords, fontSize: 'qx-font-size-4' }), note(words, wholeWords)]),
  });
  const image = node('image', { path: svgPictureUrl(baseUrl, picture), width: 96, fill: 'fill' });
  return node('carouselItem', {
    action: openPageAction(`/category?id=${category}`),
    child: node('container', {
      color: 'qx-custom-component-surface',
      child: row([expanded(texts), image], { crossAxisAlignment: 'stretch' }),
    }),
  });
}

/** A small picture with a name, which opens a category. */
function categoryLink(request: ShopRequest, id: string, name: string, pictureName: string): PageNode {
  return node('gestureDetector', {
    action: openPageAction(`/category?id=${id}`),
    child: column([
      node('card', {
        bottomPadding: 0,
        styleOverrides: { padding: 8 },
        child: node('center', { child: picture(request, pictureName, 44) }),
      }),
      verticalSpace(8),
      text(name, {
        align: 'center',
        fontSize: 'qx-font-size-1',
        fontWeight: 'qx-font-weight-medium',
        ...wholeWords,
      }),
    ]),
  });
}
