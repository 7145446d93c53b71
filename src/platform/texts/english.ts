/** The English texts. They are also shown where a language lacks a translation. */
export const english = {
  dismiss: 'Dismiss',
  refresh: 'Refresh',
  quantity: 'Quantity',
  offlineMessageTitle: 'No internet connection',
  offlineMessageDescription: 'Please check your data connection and try again.',
  offlineRetryButton: 'Try again',
  missingPageTitle: 'Page not found',
  missingPageButton: 'Go to home page',
  unsureMessage: 'This may have reached us. Please check before you try again.',
  unsureButton: 'Check',
  changeMessage: 'There was a problem with your last change. Please check it.',
  arrivedMessage: 'This has reached us.',
  outdatedMessage: 'This page has changed in the meantime. Please check it.',
  refusedMessage: 'This did not work. Please try again later.',
  signedOutMessage: 'You have been signed out. Sign in to see your cart again.',
  signInButton: 'Sign in',
};

/** Texts that few pages need. Those pages contain the English version themselves, to keep the first script small. */
type LateText =
  | 'centerMap'
  | 'refusedPage'
  | 'pageOutside'
  | 'trackingUsageTitle'
  | 'trackingUsageDescription'
  | 'allow'
  | 'deny'
  | 'licenses';

/** The app's own texts in one language. */
export type OwnTexts = typeof english & Partial<Record<LateText, string>>;

/** Texts by language and region, such as "pt" and "pt_BR". */
export type Translations = Readonly<Record<string, Partial<OwnTexts> | undefined>>;
