/*
 * Provides sample buttons for actions on the whole app, by action and then by description. Closing
 * fails in a browser tab, so that button also names a page for failure.
 */
import { type ActionExamples, actionButton } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:clear_cache': {
    'Loads all pages anew from the backend': actionButton('Forget old pages', 'action:clear_cache', {
      openPageSuccess: '/home',
    }),
  },
  'action:close_app': {
    'Closes the installed app': actionButton('Close the app', 'action:close_app', { openPageFail: '/home' }),
  },
  'action:dismiss_update': {
    'Declines an update': actionButton('Later', 'action:dismiss_update', { openPageSuccess: '/home' }),
  },
};
