import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'What scrolls in it doesn’t glow at its ends.';

export const examples: Examples = {
  'A list that doesn’t glow at its ends': node('sizedBox', {
    height: 120,
    child: node('scrollConfiguration', {
      child: node('listView', {
        children: ['Cola', 'Coffee', 'Cookies', 'Cheese', 'Chips'].map((name) => text(name, { padding: 'qx-space-2' })),
      }),
    }),
  }),
};
