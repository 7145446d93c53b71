/** A kind of shopper, with the shop that they go to. */
export interface ShopperKind {
  /** They stay on one page, go through three, open the carts of two houses again and again, or look for things in a list. */
  readonly pages: 'one' | 'three' | 'carts' | 'list';
  /** What the shop answers to whoever looks for something in its list. */
  readonly searchResponse?: 'a part of the list' | 'the list' | 'the page' | 'the page by its parameters';
  /** Each page has a tray, with controls that stand on the page, too. */
  readonly hasTrays?: boolean;
  /** Nothing names the controls but the address that they tell. */
  readonly hasUnnamedControls?: boolean;
  /** Somebody else changes things meanwhile, on another phone. */
  readonly hasOtherPhone?: boolean;
  /** After a change the shop may send the whole page, also in the middle of a search. On a single one it always may. */
  readonly mayRespondWithPage?: boolean;
  /** How its pages calculate what depends on what is set. */
  readonly calculates?: 'with the tap' | 'by observers';
  /** The shop refuses an amount because the price has changed, or because the product is sold out: then its row is gone. */
  readonly changesPrices?: boolean;
  /** In which queue the shop hears of things: in one for all, in one for each, or in one for the amounts alone. */
  readonly queues?: 'one' | 'own' | 'amounts';
  /** Their session ends now and then. They sign in again, and go on where they were. */
  readonly mayBeSignedOut?: boolean;
  /** They put the phone away now and then, and it may end the app meanwhile. */
  readonly appInBackground?: 'continues' | 'may end';
  /** They reload the page in the browser now and then, whatever is still on its way. */
  readonly reloadsBrowser?: boolean;
  /** They press "Order" within half a second after a refusal, before they can have read it. */
  readonly ordersBeforeReadingRefusals?: boolean;
}

/** What shares a sum doesn't go through queues of its own, unless observers calculate that. */
export const shopperKinds: Readonly<Record<string, ShopperKind>> = {
  page: { pages: 'one' },
  pageInQueue: { pages: 'one', queues: 'one' },
  pageInQueues: { pages: 'one', queues: 'own' },
  pageAway: { pages: 'one', appInBackground: 'continues' },
  pageInQueueAway: { pages: 'one', queues: 'one', appInBackground: 'continues' },
  taps: { pages: 'one', calculates: 'with the tap' },
  tapsInQueue: { pages: 'one', calculates: 'with the tap', queues: 'one' },
  tapsAway: { pages: 'one', calculates: 'with the tap', appInBackground: 'continues' },
  observers: { pages: 'one', calculates: 'by observers' },
  observersInQueue: { pages: 'one', calculates: 'by observers', queues: 'one' },
  observersInQueues: { pages: 'one', calculates: 'by observers', queues: 'own' },
  observersInQueueAway: {
    pages: 'one',
    calculates: 'by observers',
    queues: 'one',
    appInBackground: 'continues',
  },
  shop: { pages: 'three' },
  shopWithPages: { pages: 'three', mayRespondWithPage: true },
  shopInQueue: { pages: 'three', queues: 'one' },
  shopInQueues: { pages: 'three', queues: 'own' },
  shopAmountsInQueue: { pages: 'three', queues: 'amounts' },
  shopAway: { pages: 'three', appInBackground: 'continues' },
  shopInQueueAway: { pages: 'three', queues: 'one', appInBackground: 'continues' },
  shopEnded: { pages: 'three', appInBackground: 'may end' },
  pageWithTray: { pages: 'one', hasTrays: true },
  pageWithTrayInQueues: { pages: 'one', hasTrays: true, queues: 'own' },
  pageWithTrayNameless: { pages: 'one', hasTrays: true, hasUnnamedControls: true },
  shopWithTrays: { pages: 'three', hasTrays: true },
  shopWithTraysNameless: { pages: 'three', hasTrays: true, hasUnnamedControls: true },
  carts: { pages: 'carts', hasOtherPhone: true },
  cartsWithTrays: { pages: 'carts', hasTrays: true, hasOtherPhone: true },
  cartsInQueue: { pages: 'carts', hasTrays: true, queues: 'one' },
  pageSignedOut: { pages: 'one', mayBeSignedOut: true },
  pageInQueueSignedOut: { pages: 'one', queues: 'one', mayBeSignedOut: true },
  listInParts: { pages: 'list', searchResponse: 'a part of the list' },
  list: { pages: 'list', searchResponse: 'the list' },
  listWithPages: { pages: 'list', searchResponse: 'the page' },
  listByParameters: { pages: 'list', searchResponse: 'the page by its parameters' },
  pageReloaded: { pages: 'one', reloadsBrowser: true },
  shopReloaded: { pages: 'three', reloadsBrowser: true },
  pageHasty: { pages: 'one', ordersBeforeReadingRefusals: true },
  tapsHasty: { pages: 'one', calculates: 'with the tap', ordersBeforeReadingRefusals: true },
  shopHasty: { pages: 'three', ordersBeforeReadingRefusals: true },
  prices: { pages: 'one', calculates: 'by observers', changesPrices: true },
  pricesInQueue: { pages: 'one', calculates: 'by observers', changesPrices: true, queues: 'one' },
  pricesByTap: { pages: 'one', calculates: 'with the tap', changesPrices: true },
  pricesWithTray: { pages: 'one', hasTrays: true, changesPrices: true },
  shopWithPrices: { pages: 'three', changesPrices: true },
};
