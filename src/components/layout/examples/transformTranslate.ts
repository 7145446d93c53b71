/*
 * Puts a moved box between two chips: it shifts 16 pixels right and 12 down, while "Three" stays
 * where it would be without the offset.
 */
import { chip, type Examples, node, row, text } from '../../../../sample-backend/nodes';

export const about = "Moves its child. The nodes around it don't move.";

export const examples: Examples = {
  'To the right and down': row([
    chip('One', { margin: '0,0,8,0' }),
    node('transformTranslate', {
      offset: { dx: 16, dy: 12 },
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-30', borderRadius: 16 },
        child: text('Two'),
      }),
    }),
    chip('Three'),
  ]),
};
