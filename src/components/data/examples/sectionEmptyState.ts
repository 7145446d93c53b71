import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Says that a part of a page has nothing to show.';

export const examples: Examples = {
  'A picture and a text': node('sectionEmptyState', { text: 'You have no favourites yet' }),
  'A picture of its own': node('sectionEmptyState', {
    text: 'No shops near you',
    styleOverrides: { imagePath: 'assets/empty_states/empty_state_connection.svg', packageName: 'trelliq_zuvo' },
  }),
};
