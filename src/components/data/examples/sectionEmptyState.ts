/*
 * Sample empty states for a section: one with just a text, one whose overrides name another image
 * and its package.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Explains why a part of a page is empty.';

export const examples: Examples = {
  'An image and a text': node('sectionEmptyState', { text: 'You have no favourites yet' }),
  'A custom image': node('sectionEmptyState', {
    text: 'No shops near you',
    styleOverrides: { imagePath: 'assets/empty_states/empty_state_connection.svg', packageName: 'trelliq_zuvo' },
  }),
};
