import { exactMatchPattern } from '../words';
import { texts } from './texts';

/** Translates all texts of a document. Texts without a translation stay English. */
export function translate<T>(document: T, language: string): T {
  const column = ['es', 'ar'].indexOf(language.replace(/-.*/, ''));
  if (column < 0) return document;
  const dictionary = Object.entries(texts).map(([english, translations]) => [english, translations[column] ?? english]);
  return translateValue(document, new Translator(new Map(dictionary as [string, string][]), language)) as T;
}

/** Translates the texts of a web page. */
export function translateHtmlAndSetDirection(html: string, language: string): string {
  const direction = language.startsWith('ar') ? 'rtl' : 'ltr';
  return html
    .replace('<html lang="en">', `<html lang="${language}" dir="${direction}">`)
    .replace(/(?<=>)[^<>{}]*\S[^<>{}]*(?=<)/g, (text) => translate(text, language));
}

function translateValue(value: unknown, translator: Translator): unknown {
  if (typeof value === 'string') return translator.localizeTextAmountOrArrow(value);
  if (Array.isArray(value)) return value.map((item) => translateValue(item, translator));
  if (typeof value !== 'object' || value === null) return value;
  const object = value as DocumentObject;
  const translated = translateEntries(object, translator);
  return translator.isRightToLeft && object.type === 'row' ? layOutFromRightToLeft(translated) : translated;
}

type DocumentObject = Readonly<Record<string, unknown>>;

/**
 * Translates everything in an object except values that the app sends back to the shop. Texts in the page's state are
 * always translated, because the shopper can see them.
 */
function translateEntries(object: DocumentObject, translator: Translator): DocumentObject {
  const isShown = isVisibleState(object);
  const translateEntry = (key: string, item: unknown) =>
    isShown || !keysSentBack.has(key) ? translateValue(item, translator) : item;
  return Object.fromEntries(Object.entries(object).map(([key, item]) => [key, translateEntry(key, item)]));
}

/**
 * Whether an object displays or changes a value of the page's state that is visible on the page, such as the text of a
 * label.
 */
function isVisibleState(object: DocumentObject): boolean {
  const isBoundOrChanged = 'reactivePath' in object || 'operation' in object;
  return isBoundOrChanged || translatedStateEntries.has(object.path);
}

/**
 * The app lays out rows from left to right by default, so translations into Arabic set the opposite direction. If the
 * document already sets the direction of a row, this direction stays.
 */
function layOutFromRightToLeft(row: DocumentObject): DocumentObject {
  return { ...row, parameters: { textDirection: 'rtl', ...Object(row.parameters) } };
}

/** The keys of values that the app sends back to the shop, such as the value of a radio button. */
const keysSentBack: ReadonlySet<string> = new Set(['value', 'groupValue', 'selectedValue', 'initialValue']);

/** The entries of a page's state that contain texts for shoppers. */
const translatedStateEntries: ReadonlySet<unknown> = new Set(['label', 'spoken', 'fault', 'rules']);

class Translator {
  private readonly patterns: readonly (readonly [RegExp, string])[];
  private readonly money: Intl.NumberFormat;
  readonly isRightToLeft: boolean;

  constructor(
    private readonly dictionary: ReadonlyMap<string, string>,
    language: string,
  ) {
    // Longer templates come first, because they are more specific: "Arrives in about {}" translates a whole sentence
    // with the right word order, "{} minutes" only a part of it.
    this.patterns = [...dictionary]
      .filter(([english]) => english.includes('{}'))
      .sort(([one], [other]) => other.length - one.length)
      .map(([english, translation]) => [templateToRegExp(english), translation]);
    this.isRightToLeft = language.startsWith('ar');
    this.money = new Intl.NumberFormat(language, {
      style: 'currency',
      currency: 'USD',
      currencyDisplay: 'narrowSymbol',
    });
  }

  localizeTextAmountOrArrow(english: string): string {
    if (english === 'chevron_right' && this.isRightToLeft) return 'chevron_left';
    return this.dictionary.get(english) ?? this.translateTemplate(english) ?? this.formatIfDollarAmount(english);
  }

  /** Translates texts such as "12 minutes", which match the template "{} minutes". */
  private translateTemplate(english: string): string | undefined {
    for (const [pattern, translation] of this.patterns) {
      const match = pattern.exec(english);
      if (!match) continue;
      const values = match.slice(1).map((value) => this.isolateIfLatin(this.localizeTextAmountOrArrow(value)));
      return translation.replaceAll('{}', () => values.shift() ?? '');
    }
    return undefined;
  }

  /** Formats amounts such as "$1,187.01" for the language, and returns all other texts as they are. */
  private formatIfDollarAmount(english: string): string {
    return english.replace(/^\$([\d,]+\.\d\d)$/, (dollars, amount) => {
      // In Arabic, invisible direction marks keep the dollar sign in front of its number.
      return this.isRightToLeft ? `\u200e${dollars}\u200e` : this.money.format(amount.replaceAll(',', ''));
    });
  }

  /**
   * Isolates a text in Latin letters, such as "7 Mill Lane", within an Arabic sentence. Without the isolation, the
   * browser would move the house number to the other end.
   */
  private isolateIfLatin(insertedText: string): string {
    return this.isRightToLeft && /\p{Script=Latin}/u.test(insertedText) ? `\u2068${insertedText}\u2069` : insertedText;
  }
}

function templateToRegExp(english: string): RegExp {
  return new RegExp(exactMatchPattern(english).replaceAll('\\{\\}', '(.+)'), 's');
}
