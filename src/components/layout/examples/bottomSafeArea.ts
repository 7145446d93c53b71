import { type Examples, node, open, text } from '../../../../sample-backend/nodes';

export const about = 'A bar at the bottom of a page that stays clear of the phone’s own bar.';

export const examples: Examples = {
  'Colours of the theme': node(
    'bottomSafeArea',
    {
      child: node('padding', {
        padding: 'qx-space-4',
        child: node('button', { text: 'Pay $ 48.900', onTap: open('/cart') }),
      }),
    },
    'pay',
  ),
  'Colours of its own': node('bottomSafeArea', {
    styleOverrides: { safeAreaColor: 'qx-color-neutral-30', containerColor: 'qx-color-neutral-20' },
    child: node('padding', { padding: 'qx-space-4', child: text('3 products') }),
  }),
};
