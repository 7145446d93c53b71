import type { Answer, Call } from './call';
import { products } from './catalogue';
import { translate } from './languages/translate';
import { column, node, note, type PageNode, space } from './nodes';
import { cartButton, productList, topBar } from './parts';

const resultsId = 'search-results';

export function searchPage(call: Call) {
  const field = node(
    'search',
    {
      hintText: 'What are you looking for?',
      formId: 'words',
      onChanged: { type: 'search', url: `${call.origin}/api/search`, parameters: { minCharToSearch: '0' } },
    },
    'search',
  );
  return {
    type: 'page',
    appBar: topBar('Search', [cartButton(call)]),
    body: [column([field, space(16), oftenBought(call)], { padding: 'qx-space-4' })],
  };
}

/** GET /api/search: the products that have all the words in what is said of them. */
export function search(call: Call): Answer {
  const words = wordsIn(call.fields.searchString ?? '');
  const found = products.filter(({ name, detail, about }) => {
    const said = wordsIn(translate([name, detail, about], call.language).join(' '));
    return words.every((word) => said.some((other) => other.startsWith(word)));
  });
  const title = found.length === 1 ? 'One product' : `${found.length} products`;
  const widget = words.length > 0 ? results(call, found, title) : oftenBought(call);
  return { action: { partialUpdates: [{ targetNodeId: resultsId, widget }] } };
}

function oftenBought(call: Call): PageNode {
  return results(call, products.slice(0, 6), 'Often bought');
}

/** Who looks for cola wants no chocolate. */
function wordsIn(text: string): string[] {
  return text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
}

function results(call: Call, found: typeof products, title: string): PageNode {
  const nothing = node('pageEmptyState', { headerText: 'Nothing found', text: 'Try a shorter or another word.' });
  return column(found.length > 0 ? [note(title), space(8), productList(call, found)] : [nothing], {
    nodeId: resultsId,
  });
}
