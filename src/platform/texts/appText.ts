import type { Device } from '../device';
import { retryUntilCodeLoaded } from '../loadChunk';
import { storedLocale } from '../settings';
import { timeLimits, withTimeout } from '../timeLimits';
import { english, type OwnTexts, type Translations } from './english';

/** The app's own texts in the shopper's language. */
let currentTexts: OwnTexts = english;

/** The stored translations, with the name of their file. They are stored to be available without a network. */
const storedKey = 'persistent:translations';
type StoredTranslations = readonly [file?: string, translations?: Translations];

/** Switches the app's own texts to the stored language. Resolves when they have loaded, or after a timeout. */
export async function applyLocale({
  store,
  setDocumentLanguageAndDirection,
  fetchTranslations,
}: Device): Promise<void> {
  const { language: tag = 'en-US' } = storedLocale(store);
  setDocumentLanguageAndDirection(tag);
  // Converts outdated codes, such as "iw" to "he", and accepts "pt_BR" for "pt-BR".
  const { language, region } = new Intl.Locale(tag.replaceAll('_', '-'));
  const setTexts = (translations: Translations = {}) => {
    currentTexts = { ...english, ...translations[language], ...translations[`${language}_${region}`] };
  };
  const [storedFile, stored]: StoredTranslations = JSON.parse(store.read(storedKey) ?? '[]');
  // Translations of an older release are shown until the new ones have loaded.
  setTexts(stored);
  const file = `${import.meta.env.TRANSLATIONS}/${language}.json`;
  if (file === storedFile || (language === 'en' && region !== 'BG')) return;
  const loadTranslations = async () => {
    const translations = await fetchTranslations(file);
    // The shopper may have chosen another language in the meantime.
    if (storedLocale(store).language !== tag) return;
    store.write(storedKey, JSON.stringify([file, translations] satisfies StoredTranslations));
    setTexts(translations);
  };
  await withTimeout(retryUntilCodeLoaded(loadTranslations), timeLimits.translations);
}

/** Returns one of the app's own texts in the shopper's language. */
export function appText<Name extends keyof OwnTexts>(name: Name): OwnTexts[Name] {
  return currentTexts[name];
}
