/** Where a language lacks one, it is shown in English. */
export const english = {
  dismiss: 'Dismiss',
  refresh: 'Refresh',
  centerMap: 'Center the map',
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
  refusedPage: 'This page can’t be shown here.',
  pageOutside: 'Not working here? Open in the browser',
  trackingUsageTitle: 'Manage data privacy',
  trackingUsageDescription:
    'This allows us to identify you across channels and tailor our ads for you where you enjoy the most. You can change your settings at any time. For more information, review our Privacy Notice.',
  allow: 'Allow',
  deny: 'Deny',
  licenses: 'Licenses',
};

export type Translations = Readonly<Record<string, Partial<typeof english> | undefined>>;
