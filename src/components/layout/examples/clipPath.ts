import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'Cuts its child into a shape with a curved lower edge.';

export const examples: Examples = {
  'A curved edge': node('clipPath', {
    child: node('container', {
      height: 140,
      color: 'qx-color-brand-primary-basis',
      alignment: 'center',
      child: text('Welcome back, Ana', { color: 'qx-color-neutral-0', fontSize: 'qx-font-size-6' }),
      padding: '16',
    }),
  }),
};
