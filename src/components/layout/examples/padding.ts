/*
 * Shows one text with padding given in different ways: a token for all sides, separate tokens for
 * left and top, a plain number, and a parameter of the text itself, without a `padding` node.
 */
import { type Examples, frame, node, text } from '../../../../sample-backend/nodes';

export const about = 'Adds free space around its child.';

export const examples: Examples = {
  'All sides': frame(node('padding', { padding: 'qx-space-6', child: text('Leave the bag at the door') })),
  'A different space on each side': frame(
    node('padding', {
      paddingLeft: 'qx-space-12',
      paddingTop: 'qx-space-2',
      child: text('Leave the bag at the door'),
    }),
  ),
  'In older documents: pixels': frame(node('padding', { padding: 16, child: text('Leave the bag at the door') })),
  'As a parameter of another component': frame(text('Leave the bag at the door', { padding: 'qx-space-4' })),
};
