import { categories, type Product, products } from './catalogue';
import { translate } from './languages/translate';
import { column, node, note, type PageDocument, type PageNode, verticalSpace } from './nodes';
import { cartButtonWithPrice, productList, topBar } from './parts';
import type { ShopRequest, ShopResponse } from './shopRequest';
import { splitIntoPlainWords } from './words';

const resultsId = 'search-results';

export function searchPageWithPopularProducts(request: ShopRequest): PageDocument {
  const field = {
    type: 'search',
    scrollKey: 'search',
    parameters: {
      hintText: 'What are you looking for?',
      formId: 'words',
      onChanged: { type: 'search', url: `${request.baseUrl}/api/search`, parameters: { minCharToSearch: '0' } },
    },
  };
  return {
    type: 'page',
    initialScrollPosition: { widgetKey: 'search' },
    appBar: topBar('Search', [cartButtonWithPrice(request)]),
    body: [column([field, verticalSpace(16), popularProducts(request)], { padding: 'qx-space-4' })],
  };
}

/** Other words that shoppers use for a product. */
const otherNames: Readonly<Record<string, string>> = {
  cola: 'Soda',
  chips: 'Crisps',
  peanuts: 'Nuts',
  chocolate: 'Sweets',
  cookies: 'Biscuits, sweets',
  avocado: 'Fruit',
  bananas: 'Fruit',
  apple: 'Fruit',
  lemons: 'Fruit',
};

/** GET /api/search: shows the products that match the typed words. */
export function searchProducts(request: ShopRequest): ShopResponse {
  const words = splitIntoPlainWords(request.fields.searchString ?? '');
  const found = findProducts(words, request.language);
  const title = found.length === 1 ? 'One product' : `${found.length} products`;
  const widget = words.length > 0 ? resultList(request, found, title) : popularProducts(request);
  return { action: { partialUpdates: [{ targetNodeId: resultsId, widget }] } };
}

function popularProducts(request: ShopRequest): PageNode {
  return resultList(request, products.slice(0, 6), 'Often bought');
}

/**
 * Returns the products whose name or description contains all words. If there are none, searches the names of the
 * categories, and then the names and descriptions without plural endings: "beers" finds "beer".
 */
function findProducts(words: readonly string[], language: string): readonly Product[] {
  const texts = translate(products.map(searchableTexts), language);
  const found = findMatches(words, texts);
  if (found.length > 0) return found;
  const foundInCategory = products.filter((_, index) => containsAllWords(texts[index]?.category ?? [], words));
  return foundInCategory.length > 0 ? foundInCategory : findMatches(words.map(removePluralEnding), texts);
}

/**
 * Returns the products whose names contain all words, followed by the products where some of the words appear only in
 * the description.
 */
function findMatches(words: readonly string[], textsOfProducts: readonly SearchableTexts[]): readonly Product[] {
  const findIn = (selectTexts: (texts: SearchableTexts) => readonly string[]) =>
    products.filter((_, index) => {
      const texts = textsOfProducts[index];
      return texts !== undefined && containsAllWords(selectTexts(texts), words);
    });
  const foundByName = findIn(({ names }) => names);
  const foundByAllTexts = findIn(({ names, descriptions }) => [...names, ...descriptions]);
  return [...new Set([...foundByName, ...foundByAllTexts])];
}

/** Removes "s" or "es" from the end of a word, unless fewer than three letters would be left, as in "gas". */
function removePluralEnding(word: string): string {
  return word.replace(/(?<=...)e?s$/, '');
}

/** Whether each search word is the start of a word in the texts. So "late" doesn't find "chocolate". */
function containsAllWords(texts: readonly string[], searchWords: readonly string[]): boolean {
  const textWords = splitIntoPlainWords(texts.join(' '));
  return searchWords.every((searchWord) => textWords.some((textWord) => textWord.startsWith(searchWord)));
}

interface SearchableTexts {
  readonly names: readonly string[];
  readonly descriptions: readonly string[];
  readonly category: readonly string[];
}

function searchableTexts({ id, name, detail, about, category }: Product): SearchableTexts {
  return {
    names: [name, otherNames[id] ?? ''],
    descriptions: [detail, about],
    category: [categories.find((other) => other.id === category)?.name ?? ''],
  };
}

function resultList(request: ShopRequest, found: readonly Product[], title: string): PageNode {
  const emptyNotice = node('pageEmptyState', { headerText: 'Nothing found', text: 'Try a shorter or another word.' });
  const content = found.length > 0 ? [note(title), verticalSpace(8), productList(request, found)] : [emptyNotice];
  return column(content, { nodeId: resultsId });
}
