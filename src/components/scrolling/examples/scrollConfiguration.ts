/*
 * Builds one sample list inside a "scrollConfiguration". It names no `behavior` and so shows the
 * default, "noGlow".
 */
import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'Removes the glow or bounce at the end of everything that scrolls inside it.';

export const examples: Examples = {
  'A list without a glow at its ends': node('sizedBox', {
    height: 120,
    child: node('scrollConfiguration', {
      child: node('listView', {
        children: ['Cola', 'Coffee', 'Cookies', 'Cheese', 'Chips'].map((name) => text(name, { padding: 'qx-space-2' })),
      }),
    }),
  }),
};
