import type { Device } from '../device';
import { retryUntilLoaded } from '../loadChunk';
import { storedLocale } from '../settings';
import { timeLimits, withTimeout } from '../timeLimits';
import { english, type OwnTexts, type Translations } from './english';

/** The app's own texts in the shopper's language. */
let currentTexts: OwnTexts = english;

/** The translations of the shopper's language, and the file that had them: stored, so that they are there without a network. */
const storedKey = 'persistent:translations';
type StoredTranslations = readonly [file?: string, translations?: Translations];

/** Shows the app's own texts in the stored language from now on. Ends when they are there, or take too long. */
export async function applyLocale({ store, setDocumentLanguage, fetchTranslations }: Device): Promise<void> {
  const { language: tag = 'en-US' } = storedLocale(store);
  setDocumentLanguage(tag);
  // Old codes become new ones, such as "iw" "he". Some backends write "pt_BR".
  const { language, region } = new Intl.Locale(tag.replaceAll('_', '-'));
  const speak = (translations: Translations = {}) => {
    currentTexts = { ...english, ...translations[language], ...translations[`${language}_${region}`] };
  };
  const [storedFile, stored]: StoredTranslations = JSON.parse(store.read(storedKey) ?? '[]');
  // Those of an older release are good enough until the new ones have come.
  speak(stored);
  const file = `${import.meta.env.TRANSLATIONS}/${language}.json`;
  if (file === storedFile || (language === 'en' && region !== 'BG')) return;
  const load = async () => {
    const translations = await fetchTranslations(file);
    // The shopper may have chosen another language meanwhile.
    if (storedLocale(store).language !== tag) return;
    store.write(storedKey, JSON.stringify([file, translations] satisfies StoredTranslations));
    speak(translations);
  };
  await withTimeout(retryUntilLoaded(load), timeLimits.translations);
}

/** One of the app's own texts in the shopper's language. */
export function appText<Name extends keyof OwnTexts>(name: Name): OwnTexts[Name] {
  return currentTexts[name];
}
