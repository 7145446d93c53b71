import type { Device } from '../device';
import { storedLocale } from '../settings';

/** A new one goes to the end. */
const names = [
  'dismiss',
  'offlineMessageTitle',
  'offlineMessageDescription',
  'offlineRetryButton',
  'missingPageTitle',
  'missingPageButton',
  'unsureMessage',
  'unsureButton',
  'refusedMessage',
  'refusedPage',
  'trackingUsageTitle',
  'trackingUsageDescription',
  'allow',
  'deny',
] as const;
type TextName = (typeof names)[number];

/** The texts in the order of their names. English ones stand in for those at the end that nobody has translated. */
type Translation = readonly string[];

const english: Translation = [
  'Dismiss',
  'No internet connection',
  'Please check your data connection and try again.',
  'Try again',
  'Page not found',
  'Go to home page',
  'This may have reached us. Please check before you try again.',
  'Check',
  'This did not work. Please try again later.',
  'This page can’t be shown here.',
  'Manage data privacy',
  'This allows us to identify you across channels and tailor our ads for you where you enjoy the most. You can change your settings at any time. For more information, review our Privacy Notice.',
  'Allow',
  'Deny',
];

/** Those in the language that the app speaks. */
let spoken = english;

/** The app speaks the stored language from now on. */
export async function applyLocale({ store, tellLanguage }: Device): Promise<void> {
  const { language = 'en-US' } = storedLocale(store);
  tellLanguage(language);
  // They are part of the app, so they are there without a network.
  const { translations } = /^en(?![-_]BG)/.test(language) ? { translations: {} } : await import('./translations');
  spoken = translationIn(translations, storedLocale(store).language);
}

/** One of the app's own texts in the shopper's language. */
export function ownText(name: TextName): string {
  const place = names.indexOf(name);
  return spoken[place] ?? english[place] ?? '';
}

/** "pt-BR" has texts of its own, "pt-AO" those of "pt". */
function translationIn(translations: Readonly<Record<string, Translation | undefined>>, language = 'en'): Translation {
  const [code = '', ...rest] = language.split(/[-_]/);
  const known = oldCodes[code.toLowerCase()] ?? code.toLowerCase();
  return translations[`${known}_${rest.join('_').toUpperCase()}`] ?? translations[known] ?? english;
}

const oldCodes: Readonly<Record<string, string | undefined>> = { fil: 'tl', he: 'iw', id: 'in' };
