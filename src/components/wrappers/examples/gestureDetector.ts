import { type Examples, expanded, node, open, panel, row } from '../../../../sample-backend/nodes';

export const about = 'Anything that can be tapped.';

export const examples: Examples = {
  'A card that can be tapped, with a button of its own': node(
    'gestureDetector',
    {
      action: open('/cart'),
      child: row([
        expanded(panel('Market Chapinero', 'Open until 22:00')),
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
    child: panel('Market Usaquén', 'Opens at 8:00'),
  }),
};
