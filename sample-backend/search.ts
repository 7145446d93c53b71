import { categories, products } from './catalogue';
import { translate } from './languages/translate';
import { column, node, note, type PageNode, verticalSpace } from './nodes';
import { cartButton, productList, topBar } from './parts';
import type { ShopRequest, ShopResponse } from './shopRequest';
import { splitIntoPlainWords } from './words';

const resultsId = 'search-results';

export function searchPage(request: ShopRequest) {
  const field = {
    type: 'search',
    scrollKey: 'search',
    parameters: {
      hintText: 'What are you looking for?',
      formId: 'words',
      onChanged: { type: 'search', url: `${request.origin}/api/search`, parameters: { minCharToSearch: '0' } },
    },
  };
  return {
    type: 'page',
    initialScrollPosition: { widgetKey: 'search' },
    appBar: topBar('Search', [cartButton(request)]),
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
 * Returns the products whose texts contain all words. Matches in the name come first. If there are none, it searches
 * the names of the categories, and then the singular of each word: "beer" for "beers".
 */
function findProducts(words: readonly string[], language: string): typeof products {
  const said = translate(
    products.map(({ id, name, detail, about, category }) => ({
      names: [name, otherNames[id] ?? ''],
      texts: [detail, about],
      category: [categories.find((other) => other.id === category)?.name ?? ''],
    })),
    language,
  );
  const having = (wanted: readonly string[], ...places: readonly (keyof (typeof said)[number])[]) =>
    products.filter((_, index) => {
      const there = places.flatMap((place) => splitIntoPlainWords(said[index]?.[place].join(' ') ?? ''));
      // Each word must match the start of a word in the text, so that "cola" doesn't find "chocolate".
      return wanted.every((word) => there.some((other) => other.startsWith(word)));
    });
  const about = (wanted: readonly string[]) => [...having(wanted, 'names'), ...having(wanted, 'names', 'texts')];
  const one = words.map((word) => word.replace(/(?<=...)e?s$/, ''));
  return [...new Set([about(words), having(words, 'category'), about(one)].find(({ length }) => length > 0))];
}

function resultList(request: ShopRequest, found: typeof products, title: string): PageNode {
  const nothing = node('pageEmptyState', { headerText: 'Nothing found', text: 'Try a shorter or another word.' });
  return column(found.length > 0 ? [note(title), verticalSpace(8), productList(request, found)] : [nothing], {
    nodeId: resultsId,
  });
}
