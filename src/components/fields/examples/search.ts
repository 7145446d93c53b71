import { type Examples, node, open } from '../../../../sample-backend/nodes';

export const about = 'A field that searches while the shopper types.';

const searching = { onChanged: { ...open('/search'), type: 'search' }, formId: 'words' };

export const examples: Examples = {
  'In both sizes': [
    node('search', { hintText: 'Search for products', ...searching }),
    node('search', { hintText: 'Search for products', size: 'small', paddingTop: 12, ...searching }),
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
