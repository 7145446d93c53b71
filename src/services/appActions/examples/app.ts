import { type ActionExamples, press } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:clear_cache': {
    'After a change of the shop': press('Forget old pages', 'action:clear_cache', { openPageSuccess: '/home' }),
  },
  'action:close_app': {
    'Only in the installed app': press('Close the app', 'action:close_app', { openPageFail: '/home' }),
  },
  'action:dismiss_update': {
    'An update that can wait': press('Later', 'action:dismiss_update', { openPageSuccess: '/home' }),
  },
};
