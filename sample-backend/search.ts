import type { Answer, Call } from './call';
import { categories, products } from './catalogue';
import { translate } from './languages/translate';
import { column, node, note, type PageNode, space } from './nodes';
import { cartButton, productList, topBar } from './parts';
import { wordsIn } from './words';

const resultsId = 'search-results';

export function searchPage(call: Call) {
  const field = {
    type: 'search',
    scrollKey: 'search',
    parameters: {
      hintText: 'What are you looking for?',
      formId: 'words',
      onChanged: { type: 'search', url: `${call.origin}/api/search`, parameters: { minCharToSearch: '0' } },
    },
  };
  return {
    type: 'page',
    initialScrollPosition: { widgetKey: 'search' },
    appBar: topBar('Search', [cartButton(call)]),
    body: [column([field, space(16), oftenBought(call)], { padding: 'qx-space-4' })],
  };
}

/** What shoppers also call it. */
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

/** GET /api/search: what the shop has of what is typed. */
export function search(call: Call): Answer {
  const words = wordsIn(call.fields.searchString ?? '');
  const found = find(words, call.language);
  const title = found.length === 1 ? 'One product' : `${found.length} products`;
  const widget = words.length > 0 ? results(call, found, title) : oftenBought(call);
  return { action: { partialUpdates: [{ targetNodeId: resultsId, widget }] } };
}

function oftenBought(call: Call): PageNode {
  return results(call, products.slice(0, 6), 'Often bought');
}

/**
 * The products that have all the words in what is said of them, first those that are called so. When there are none, the
 * words may name a category, or many of what the shop calls by one: "beers".
 */
function find(words: readonly string[], language: string): typeof products {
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
      const there = places.flatMap((place) => wordsIn(said[index]?.[place].join(' ') ?? ''));
      // Who looks for cola wants no chocolate.
      return wanted.every((word) => there.some((other) => other.startsWith(word)));
    });
  const about = (wanted: readonly string[]) => [...having(wanted, 'names'), ...having(wanted, 'names', 'texts')];
  const one = words.map((word) => word.replace(/(?<=...)e?s$/, ''));
  return [...new Set([about(words), having(words, 'category'), about(one)].find(({ length }) => length > 0))];
}

function results(call: Call, found: typeof products, title: string): PageNode {
  const nothing = node('pageEmptyState', { headerText: 'Nothing found', text: 'Try a shorter or another word.' });
  return column(found.length > 0 ? [note(title), space(8), productList(call, found)] : [nothing], {
    nodeId: resultsId,
  });
}
