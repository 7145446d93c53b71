import { type Examples, expanded, node, note, open, row, text } from '../../../../sample-backend/nodes';

export const about = 'Anything that can be tapped.';

export const examples: Examples = {
  'A card that can be tapped, with a button of its own': node(
    'gestureDetector',
    {
      action: open('/cart'),
      child: row([
        expanded(
          node('container', {
            padding: '16',
            decoration: { color: 'qx-custom-component-surface', border: 'qx-color-neutral-30', borderRadius: 8 },
            child: node('column', {
              crossAxisAlignment: 'start',
              children: [text('Market Chapinero', { fontWeight: 'qx-font-weight-semibold' }), note('Open until 22:00')],
            }),
          }),
        ),
        node(
          'iconButton',
          {
            icon: { iconName: 'heart', semanticLabel: 'Add to favourites' },
            variant: 'tertiary',
            onTap: open('/cart'),
            paddingLeft: 'qx-space-2',
          },
          'favourite',
        ),
      ]),
    },
    'store',
  ),
  'Without an action it is just its child': node('gestureDetector', {
    action: null,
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
