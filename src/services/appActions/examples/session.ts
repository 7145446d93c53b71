import { type ActionExamples, press } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:logout': { 'The end of a visit': press('Sign out', 'action:logout') },
  'action:open_oauth_journey': {
    'To see one’s orders': press('Sign in', 'action:open_oauth_journey', {
      journey: 'sign_in_',
      redirectPath: '/account',
      countryErrorFallbackPath: '/languages',
      skeleton: 'spinner',
    }),
  },
  'action:refresh_token': {
    'When an account has changed': press('I have confirmed my address', 'action:refresh_token', {
      force: 'true',
      redirectPath: '/account',
    }),
  },
};
