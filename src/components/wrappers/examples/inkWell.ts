import { type Examples, node, open, panel } from '../../../../sample-backend/nodes';

export const about = 'Anything that can be tapped, with a tint as long as it is pressed.';

export const examples: Examples = {
  'Shows the touch': node(
    'inkWell',
    {
      action: open('/cart'),
      child: panel('Market Chapinero', 'Open until 22:00'),
    },
    'store',
  ),
  'Without an action': node('inkWell', {
    child: panel('Market Usaquén', 'Opens at 8:00'),
  }),
};
