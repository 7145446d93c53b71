import { type Examples, node, open } from '../../../../sample-backend/nodes';

export const about = 'A field that searches while the shopper types.';

const searching = { onChanged: { ...open('/search'), type: 'search' }, formId: 'words' };

export const examples: Examples = {
  'In both sizes': [
    node('search', { hintText: 'Search for products', ...searching }),
    node('search', { hintText: 'Search for products', size: 'small', paddingTop: 12, ...searching }),
  ],
  // The backend answers with "partialUpdates" for the node below.
  'Results below it while the shopper types': [
    node('search', { hintText: 'What are you looking for?', onChanged: { type: 'get', url: '/api/search' } }),
    node('text', { nodeId: 'search-results', text: 'The answer’s “partialUpdates” stand here.', paddingTop: 12 }),
  ],
  'With a text': node('search', { text: 'Sparkling water', ...searching }),
  'Where to search': node('search', {
    hintText: 'Search',
    options: ['Products', 'Shops', 'Recipes'].map((label) => ({ label, value: label.toLowerCase() })),
    onItemSelected: open('/search'),
    ...searching,
  }),
  'Something is wrong': node('search', {
    text: 'wtaer',
    errorText: 'We have found nothing of that name.',
    ...searching,
  }),
  Locked: node('search', { text: 'Sparkling water', disabled: true }),
};
