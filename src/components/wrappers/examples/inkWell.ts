/*
 * Sample areas with and without an action. Unlike the samples of `gestureDetector`, the second
 * leaves `action` out instead of passing null.
 */
import { type Examples, node, openPageAction, panel } from '../../../../sample-backend/nodes';

export const about = "Runs an action when its child is tapped, and changes the child's colour during the tap.";

export const examples: Examples = {
  'With an action': node(
    'inkWell',
    {
      action: openPageAction('/cart'),
      child: panel('Market Chapinero', 'Open until 22:00'),
    },
    'store',
  ),
  'Without an action': node('inkWell', {
    child: panel('Market Usaquén', 'Opens at 8:00'),
  }),
};
