/** A kind of simulated shopper, together with the shop in which this shopper orders. */
export interface ShopperKind {
  /**
   * The pages that the shopper visits: a single page; three pages; a home page and two carts, one for each house that
   * the shopper orders for; or a list that can be searched.
   */
  readonly pages: 'one' | 'three' | 'carts' | 'list';
  /** The shop's response to a search in the list. */
  readonly searchResponse?: 'a part of the list' | 'the list' | 'the page' | 'the page by its parameters';
  /** Whether each page has a tray that repeats some of the page's controls. */
  readonly hasTrays?: boolean;
  /**
   * Whether the controls have neither a `formId` nor a `nodeId`. The app can then recognise a control only by the URL
   * of its action.
   */
  readonly hasControlsWithoutIds?: boolean;
  /** Whether somebody else changes the same shop's data on another phone. */
  readonly hasOtherPhone?: boolean;
  /**
   * Whether the shop may respond to a change with the whole page, even while the shopper is searching on that page.
   * Only read for shops with three pages: all other shops may always do so.
   */
  readonly mayRespondWithPage?: boolean;
  /**
   * How the page calculates values that depend on the controls, such as the total: in the action that runs when the
   * shopper changes a control, or in a state observer. Undefined if the page shows no such values.
   */
  readonly calculates?: 'with the tap' | 'by observers';
  /**
   * Whether the shop refuses some amounts because the price has changed, or because the product is sold out and its row
   * is gone.
   */
  readonly changesPrices?: boolean;
  /**
   * The queues in which changes are sent: one queue for all, one for each control, or one for the amounts only.
   * Undefined for no queue.
   */
  readonly queues?: 'one' | 'own' | 'amounts';
  /** Whether the session ends now and then. The shopper signs in again and continues on the same page. */
  readonly mayBeSignedOut?: boolean;
  /** Whether the shopper puts the phone away now and then, and whether the phone may end the app in the meantime. */
  readonly appInBackground?: 'continues' | 'may end';
  /** Whether the shopper reloads the browser page now and then, even while requests are pending. */
  readonly reloadsBrowser?: boolean;
  /** Whether the shopper presses "Order" within half a second after a refusal, too early to have read the message. */
  readonly ordersBeforeReadingRefusals?: boolean;
}

/** The kinds of shopper to simulate. */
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
  pageWithTrayWithoutIds: { pages: 'one', hasTrays: true, hasControlsWithoutIds: true },
  shopWithTrays: { pages: 'three', hasTrays: true },
  shopWithTraysWithoutIds: { pages: 'three', hasTrays: true, hasControlsWithoutIds: true },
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
