import type { Device } from '../device';
import { retryWhileCodeFailsToLoad } from '../loadChunk';
import { readLocaleIfStored } from '../settings';
import { timeLimits, withTimeout } from '../timeLimits';
import { english, type OwnTexts, type Translations } from './english';

/** The app's own texts in the shopper's language. */
let currentTexts: OwnTexts = english;

/** The stored translations, with the name of their file. They are stored to be available without a network. */
const storedKey = 'persistent:translations';
type StoredTranslations = readonly [file?: string, translations?: Translations];

/**
 * Switches the page and the app's own texts to the stored language. Resolves when the texts have loaded, or after a
 * timeout.
 */
export async function switchToStoredLanguageOrEnglish(device: Device): Promise<void> {
  const { language: tag = 'en-US' } = readLocaleIfStored(device.store);
  device.setDocumentLanguage(tag);
  // Converts outdated codes, such as "iw" to "he", and accepts "pt_BR" for "pt-BR".
  const locale = new Intl.Locale(tag.replaceAll('_', '-'));
  const [storedFile, storedTranslations = {}]: StoredTranslations = JSON.parse(device.store.read(storedKey) ?? '[]');
  // Shows the stored translations until the current ones have loaded. The stored ones may be from an older release. If
  // they are for another language, the app shows English.
  showTexts(storedTranslations, locale);
  const file = findTranslationsFile(locale);
  if (file === undefined || file === storedFile) return;
  await withTimeout(loadTexts(file, locale, device), timeLimits.translations);
}

/**
 * Returns the file with the translations for a language. Returns undefined for English, which is built into the app.
 */
function findTranslationsFile({ language, region }: Intl.Locale): string | undefined {
  // Of all variants of English, only "en-BG" (Bulgaria) differs from the built-in texts.
  const isBuiltIn = language === 'en' && region !== 'BG';
  return isBuiltIn ? undefined : `${import.meta.env.TRANSLATIONS}/${language}.json`;
}

async function loadTexts(file: string, locale: Intl.Locale, device: Device): Promise<void> {
  const { language } = readLocaleIfStored(device.store);
  const translations = await retryWhileCodeFailsToLoad(() => device.fetchTranslations(file));
  // The shopper may have chosen another language in the meantime.
  if (readLocaleIfStored(device.store).language !== language) return;
  device.store.write(storedKey, JSON.stringify([file, translations] satisfies StoredTranslations));
  showTexts(translations, locale);
}

/** Texts that are missing in the translations stay English. */
function showTexts(translations: Translations, { language, region }: Intl.Locale): void {
  currentTexts = { ...english, ...translations[language], ...translations[`${language}_${region}`] };
}

/** Returns one of the app's own texts in the shopper's language. */
export function appText<Name extends keyof OwnTexts>(name: Name): OwnTexts[Name] {
  return currentTexts[name];
}
