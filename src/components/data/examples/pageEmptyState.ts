/*
 * Sample empty states for a whole page, with one button or with two.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Explains why a whole page is empty, and offers what to do next.';

/**
 * The buttons show two kinds of `url`: "/home" is a path, while "action:reload_page" and
 * "action:close_page" name an action. The second example also replaces the image, which takes a
 * path together with a package name.
 */
export const examples: Examples = {
  'An image, a title, a text and one button': node(
    'pageEmptyState',
    {
      headerText: 'No orders yet',
      text: 'What you order will show up here, with its way to you.',
      primaryButtonText: 'Start shopping',
      primaryButtonOnPressed: { url: '/home' },
    },
    'orders',
  ),
  'Two buttons and a custom image': node(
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
