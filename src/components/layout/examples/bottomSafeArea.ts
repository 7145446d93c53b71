import { type Examples, node, openPageAction, text } from '../../../../sample-backend/nodes';

export const about = "A bar at the bottom of a page. It leaves space for the phone's own controls.";

export const examples: Examples = {
  'Default colours': node(
    'bottomSafeArea',
    {
      child: node('padding', {
        padding: 'qx-space-4',
        child: node('button', { text: 'Pay $ 48.900', onTap: openPageAction('/cart') }),
      }),
    },
    'pay',
  ),
  'Custom colours': node('bottomSafeArea', {
    styleOverrides: { safeAreaColor: 'qx-color-neutral-30', containerColor: 'qx-color-neutral-20' },
    child: node('padding', { padding: 'qx-space-4', child: text('3 products') }),
  }),
};
