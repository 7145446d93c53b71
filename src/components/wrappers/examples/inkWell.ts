import { type Examples, node, note, open, text } from '../../../../sample-backend/nodes';

export const about = 'Anything that can be tapped, with a tint as long as it is pressed.';

export const examples: Examples = {
  'Shows the touch': node(
    'inkWell',
    {
      action: open('/cart'),
      child: node('container', {
        padding: '16',
        decoration: { color: 'qx-custom-component-surface', border: 'qx-color-neutral-30', borderRadius: 8 },
        child: node('column', {
          crossAxisAlignment: 'start',
          children: [text('Market Chapinero', { fontWeight: 'qx-font-weight-semibold' }), note('Open until 22:00')],
        }),
      }),
    },
    'store',
  ),
  'Without an action': node('inkWell', {
    child: node('container', {
      padding: '16',
      decoration: { color: 'qx-custom-component-surface', border: 'qx-color-neutral-30', borderRadius: 8 },
      child: node('column', {
        crossAxisAlignment: 'start',
        children: [text('Market Usaquén', { fontWeight: 'qx-font-weight-semibold' }), note('Opens at 8:00')],
      }),
    }),
  }),
};
