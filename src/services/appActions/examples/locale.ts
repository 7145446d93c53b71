import { type ActionExamples, press } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:change_country': {
    'Prices as in Colombia': press('Colombia', 'action:change_country', { country: 'CO', openPageSuccess: '/home' }),
  },
  'action:change_language': {
    'Pages in Spanish': press('Español', 'action:change_language', { language: 'es-CO', openPageSuccess: '/home' }),
  },
  'action:change_locale': {
    'Both, and a new start': press('English, United States', 'action:change_locale', {
      country: 'US',
      language: 'en-US',
    }),
  },
};
