import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'A part of a page under tokens and styles of its own.';

export const examples: Examples = {
  'Tokens of its own': node(
    'theme',
    {
      data: {
        tokens: {
          spacing: { qxSpace4: 32 },
          modes: {
            light: { qxColorNeutral20: '#ffeee4ff' },
            dark: { qxColorNeutral20: '#ff38314d', qxColorInterfaceLabelPrimary: '#e5ffffff' },
          },
        },
      },
      child: node('container', {
        color: 'qx-color-neutral-20',
        child: node('padding', {
          padding: 'qx-space-4',
          child: text('Here the space around a text is twice as large.'),
        }),
      }),
    },
    'night',
  ),
  "The app's theme": node('container', {
    color: 'qx-color-neutral-20',
    child: node('padding', { padding: 'qx-space-4', child: text('And here it is as everywhere.') }),
  }),
};
