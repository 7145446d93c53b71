/*
 * Provides sample buttons for signing out, signing in and renewing the token. The last two both
 * name `/account` as the page to go on to, and signing in has another path for errors with the
 * country.
 */
import { type ActionExamples, actionButton } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:logout': { 'Signs the shopper out': actionButton('Sign out', 'action:logout') },
  'action:open_oauth_journey': {
    'Signs the shopper in, and opens the account': actionButton('Sign in', 'action:open_oauth_journey', {
      journey: 'sign_in_',
      redirectPath: '/account',
      countryErrorFallbackPath: '/languages',
      skeleton: 'spinner',
    }),
  },
  'action:refresh_token': {
    'Renews the token after a change of the account': actionButton(
      'I have confirmed my address',
      'action:refresh_token',
      {
        force: 'true',
        redirectPath: '/account',
      },
    ),
  },
};
