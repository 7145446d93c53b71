import { whenItComes } from '../code';
import type { Device } from '../device';
import { storedLocale } from '../settings';
import { english, type Translations } from './english';

/** Those in the language that the app speaks. */
let spoken = english;

/** The app speaks the stored language from now on. */
export async function applyLocale({ store, tellLanguage }: Device): Promise<void> {
  const { language = 'en-US' } = storedLocale(store);
  tellLanguage(language);
  const speak = async () => {
    // They are part of the app, so they are there without a network.
    const { translations } = /^en(?![-_]BG)/.test(language) ? { translations: {} } : await import('./translations');
    spoken = translationIn(translations, storedLocale(store).language);
  };
  await speak().catch((error) => {
    // Nobody waits for words that are lost, but they are wanted all the same.
    whenItComes(speak).catch(() => {});
    throw error;
  });
}

/** One of the app's own texts in the shopper's language. */
export function ownText(name: keyof typeof english): string {
  return spoken[name];
}

/** "pt-BR" has some texts of its own, "pt-AO" those of "pt". */
function translationIn(translations: Translations, language = 'en'): typeof english {
  const [code = '', ...rest] = language.split(/[-_]/);
  const known = oldCodes[code.toLowerCase()] ?? code.toLowerCase();
  return { ...english, ...translations[known], ...translations[`${known}_${rest.join('_').toUpperCase()}`] };
}

const oldCodes: Readonly<Record<string, string | undefined>> = { fil: 'tl', he: 'iw', id: 'in' };
