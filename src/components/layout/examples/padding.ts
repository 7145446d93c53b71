import { type Examples, frame, node, text } from '../../../../sample-backend/nodes';

export const about = 'Free space around its child.';

export const examples: Examples = {
  'All sides': frame(node('padding', { padding: 'qx-space-6', child: text('Leave the bag at the door') })),
  'Each side by itself': frame(
    node('padding', {
      paddingLeft: 'qx-space-12',
      paddingTop: 'qx-space-2',
      child: text('Leave the bag at the door'),
    }),
  ),
  'As older documents write it': frame(node('padding', { padding: 16, child: text('Leave the bag at the door') })),
  'Among the parameters of any component': frame(text('Leave the bag at the door', { padding: 'qx-space-4' })),
};
