import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'Free space around its child.';

export const examples: Examples = {
  'All sides': node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    child: node('padding', { padding: 'qx-space-6', child: text('Leave the bag at the door') }),
  }),
  'Each side by itself': node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    child: node('padding', {
      paddingLeft: 'qx-space-12',
      paddingTop: 'qx-space-2',
      child: text('Leave the bag at the door'),
    }),
  }),
  'As older documents write it': node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    child: node('padding', { padding: 16, child: text('Leave the bag at the door') }),
  }),
  'Among the parameters of any component': node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    child: text('Leave the bag at the door', { padding: 'qx-space-4' }),
  }),
};
