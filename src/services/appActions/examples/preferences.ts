/*
 * Provides sample buttons that store settings of the shopper or change values on the page.
 * Examples that store a setting come with a second button, whose request names the same setting
 * after `user:`, as `tax` and `user:tax` do. The two keys must stay equal for the pair to belong
 * together.
 */
import { type ActionExamples, actionButton, node } from '../../../../sample-backend/nodes';

const name = node('inputText', { label: 'Your name', formId: 'name', paddingBottom: 'qx-space-2' });

/**
 * The rows get the ids `row-first` and `row-second`. Both begin with `row-`, so one prefix covers
 * the two texts, whose `state` changes to "Open".
 */
export const examples: ActionExamples = {
  'action:save_user_preference': {
    'Stores a setting, and sends it with a request': [
      actionButton('Always show prices with tax', 'action:save_user_preference', { key: 'tax', value: 'with' }),
      actionButton('Show the prices', '/api/example', { 'user:tax': '' }),
    ],
  },
  'action:save_user_preferences_map': {
    'Stores a text that was typed, and another setting': [
      name,
      actionButton('Keep it', 'action:save_user_preferences_map', { greeting: 'short' }),
      actionButton('Greet me', '/api/example', { 'user:greeting': '' }),
    ],
  },
  'action:save_selected_poc': {
    'Selects a store': actionButton('Harbour Street', 'action:save_selected_poc', {
      pocId: '12',
      openPageSuccess: '/home',
    }),
  },
  'action:event_change_reaction_values': {
    'Changes two texts at once': [
      ...['first', 'second'].map((row) =>
        node('text', {
          text: { value: '', reactivePath: 'state' },
          context: { id: `row-${row}`, contextData: [{ path: 'state', value: `The ${row} row is closed` }] },
        }),
      ),
      actionButton('Open all', 'action:event_change_reaction_values', {
        contextIdPrefix: 'row-',
        path: 'state',
        value: 'Open',
        type: 'text',
      }),
    ],
  },
};
