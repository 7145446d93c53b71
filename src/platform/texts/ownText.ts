import type { Device } from '../device';
import { storedLocale } from '../settings';

/** Where a language lacks one, it is shown in English. */
const english = {
  dismiss: 'Dismiss',
  refresh: 'Refresh',
  offlineMessageTitle: 'No internet connection',
  offlineMessageDescription: 'Please check your data connection and try again.',
  offlineRetryButton: 'Try again',
  missingPageTitle: 'Page not found',
  missingPageButton: 'Go to home page',
  unsureMessage: 'This may have reached us. Please check before you try again.',
  unsureButton: 'Check',
  refusedMessage: 'This did not work. Please try again later.',
  refusedPage: 'This page can’t be shown here.',
  trackingUsageTitle: 'Manage data privacy',
  trackingUsageDescription:
    'This allows us to identify you across channels and tailor our ads for you where you enjoy the most. You can change your settings at any time. For more information, review our Privacy Notice.',
  allow: 'Allow',
  deny: 'Deny',
};
type Translation = { readonly [Name in keyof typeof english]?: string };
export type Translations = Readonly<Record<string, Translation | undefined>>;

/** Those in the language that the app speaks. */
let spoken: Translation = english;

/** The app speaks the stored language from now on. */
export async function applyLocale({ store, tellLanguage }: Device): Promise<void> {
  const { language = 'en-US' } = storedLocale(store);
  tellLanguage(language);
  // They are part of the app, so they are there without a network.
  const { translations } = /^en(?![-_]BG)/.test(language) ? { translations: {} } : await import('./translations');
  spoken = translationIn(translations, storedLocale(store).language);
}

/** One of the app's own texts in the shopper's language. */
export function ownText(name: keyof typeof english): string {
  return spoken[name] ?? english[name];
}

/** "pt-BR" has texts of its own, "pt-AO" those of "pt". */
function translationIn(translations: Translations, language = 'en'): Translation {
  const [code = '', ...rest] = language.split(/[-_]/);
  const known = oldCodes[code.toLowerCase()] ?? code.toLowerCase();
  return translations[`${known}_${rest.join('_').toUpperCase()}`] ?? translations[known] ?? english;
}

const oldCodes: Readonly<Record<string, string | undefined>> = { fil: 'tl', he: 'iw', id: 'in' };
