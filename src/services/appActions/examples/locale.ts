/*
 * Provides sample buttons that change the country, the language or both. A language is written
 * with its region, as in "es-CO". Only the button that changes both names no page to open on
 * success.
 */
import { type ActionExamples, actionButton } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:change_country': {
    'Changes the country to Colombia': actionButton('Colombia', 'action:change_country', {
      country: 'CO',
      openPageSuccess: '/home',
    }),
  },
  'action:change_language': {
    'Changes the language to Spanish': actionButton('Español', 'action:change_language', {
      language: 'es-CO',
      openPageSuccess: '/home',
    }),
  },
  'action:change_locale': {
    'Changes both, and signs the shopper out': actionButton('English, United States', 'action:change_locale', {
      country: 'US',
      language: 'en-US',
    }),
  },
};
