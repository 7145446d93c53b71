/*
 * Samples that draw nearly the same box with and without changed tokens, so that the difference
 * can be seen side by side.
 */
import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'Changes tokens and styles for one part of a page.';

/**
 * Token names are in camel case under `tokens` but hyphenated where nodes use them: `qxSpace4`
 * sets `qx-space-4`. Spacing applies to both modes, colours are given for each mode, and the label
 * colour changes only in the dark one.
 */
export const examples: Examples = {
  'Custom tokens': node(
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
  'For comparison: the theme of the app': node('container', {
    color: 'qx-color-neutral-20',
    child: node('padding', { padding: 'qx-space-4', child: text('And here it is as everywhere.') }),
  }),
};
