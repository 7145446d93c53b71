import { type ActionExamples, press } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:clear_cache': {
    'Loads all pages anew from the backend': press('Forget old pages', 'action:clear_cache', {
      openPageSuccess: '/home',
    }),
  },
  'action:close_app': {
    'Closes the installed app': press('Close the app', 'action:close_app', { openPageFail: '/home' }),
  },
  'action:dismiss_update': {
    'Declines an update': press('Later', 'action:dismiss_update', { openPageSuccess: '/home' }),
  },
};
