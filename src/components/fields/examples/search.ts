/*
 * Builds sample nodes for search fields as plain data, most of which share one action and form id.
 */
import { type Examples, node, openPageAction } from '../../../../sample-backend/nodes';

export const about = 'A search field. It can send each search while the shopper is typing.';

/**
 * The type comes after the spread, so that it wins over a type in the spread action.
 */
const searching = { onChanged: { ...openPageAction('/search'), type: 'search' }, formId: 'words' };

/**
 * Samples that spread the shared parameters last must not set "onChanged" or "formId" themselves,
 * as these would be overwritten. In the sample with options, "Shops" gets the value "shops", but
 * selecting it passes its index, "1", to "onItemSelected".
 */
export const examples: Examples = {
  'Values of "size"': [
    node('search', { hintText: 'Search for products', ...searching }),
    node('search', { hintText: 'Search for products', size: 'small', paddingTop: 12, ...searching }),
  ],
  // The backend answers with `partialUpdates` for the node below the field.
  'With results below the field': [
    node('search', { hintText: 'What are you looking for?', onChanged: { type: 'get', url: '/api/search' } }),
    node('text', { nodeId: 'search-results', text: 'The answer’s “partialUpdates” stand here.', paddingTop: 12 }),
  ],
  'With a text': node('search', { text: 'Sparkling water', ...searching }),
  'With a choice of where to search': node('search', {
    hintText: 'Search',
    options: ['Products', 'Shops', 'Recipes'].map((label) => ({ label, value: label.toLowerCase() })),
    onItemSelected: openPageAction('/search'),
    ...searching,
  }),
  'With an error message': node('search', {
    text: 'wtaer',
    errorText: 'We have found nothing of that name.',
    ...searching,
  }),
  Disabled: node('search', { text: 'Sparkling water', disabled: true }),
};
