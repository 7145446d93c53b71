import { type ActionExamples, node, press } from '../../../../sample-backend/nodes';

const name = node('inputText', { label: 'Your name', formId: 'name', paddingBottom: 'qx-space-2' });

export const examples: ActionExamples = {
  'action:save_user_preference': {
    'Stores a setting, and sends it with a request': [
      press('Always show prices with tax', 'action:save_user_preference', { key: 'tax', value: 'with' }),
      press('Show the prices', '/api/example', { 'user:tax': '' }),
    ],
  },
  'action:save_user_preferences_map': {
    'Stores a text that was typed, and another setting': [
      name,
      press('Keep it', 'action:save_user_preferences_map', { greeting: 'short' }),
      press('Greet me', '/api/example', { 'user:greeting': '' }),
    ],
  },
  'action:save_selected_poc': {
    'Selects a store': press('Harbour Street', 'action:save_selected_poc', {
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
      press('Open all', 'action:event_change_reaction_values', {
        contextIdPrefix: 'row-',
        path: 'state',
        value: 'Open',
        type: 'text',
      }),
    ],
  },
};
