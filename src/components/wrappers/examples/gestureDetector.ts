/*
 * Sample boxes with and without an action for taps.
 */
import { type Examples, expanded, node, openPageAction, panel, row } from '../../../../sample-backend/nodes';

export const about = 'Runs an action when its child is tapped.';

/**
 * The first box holds a button with an `onTap` of its own, to try out taps on a button within a
 * larger area that reacts too. The second passes null explicitly instead of leaving `action` out.
 */
export const examples: Examples = {
  'A box that reacts to taps, with a button inside': node(
    'gestureDetector',
    {
      action: openPageAction('/cart'),
      child: row([
        expanded(panel('Market Chapinero', 'Open until 22:00')),
        node(
          'iconButton',
          {
            icon: { iconName: 'heart', semanticLabel: 'Add to favourites' },
            variant: 'tertiary',
            onTap: openPageAction('/cart'),
            paddingLeft: 'qx-space-2',
          },
          'favourite',
        ),
      ]),
    },
    'store',
  ),
  'Without an action': node('gestureDetector', {
    action: null,
    child: panel('Market Usaquén', 'Opens at 8:00'),
  }),
};
