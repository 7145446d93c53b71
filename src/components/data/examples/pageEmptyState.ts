import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Says that a whole page has nothing to show, and what can be done about it.';

export const examples: Examples = {
  'Picture, header, text and one button': node(
    'pageEmptyState',
    {
      headerText: 'No orders yet',
      text: 'What you order will show up here, with its way to you.',
      primaryButtonText: 'Start shopping',
      primaryButtonOnPressed: { url: '/home' },
    },
    'orders',
  ),
  'Two buttons and a picture of its own': node(
    'pageEmptyState',
    {
      headerText: 'No internet connection',
      text: 'Please check your data connection and try again.',
      primaryButtonText: 'Try again',
      primaryButtonOnPressed: { url: 'action:reload_page' },
      secondaryButtonText: 'Back',
      secondaryButtonOnPressed: { url: 'action:close_page' },
      styleOverrides: { imagePath: 'assets/empty_states/empty_state_connection.svg', packageName: 'trelliq_zuvo' },
    },
    'offline',
  ),
};
