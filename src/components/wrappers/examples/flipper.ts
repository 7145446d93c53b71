import { type Examples, node, panel, text } from '../../../../sample-backend/nodes';

export const about = 'A card with two faces.';

export const examples: Examples = {
  'A tap turns it, a second one turns it back': node(
    'flipper',
    {
      front: node('flipperAction', {
        child: panel('Coupon', 'Tap to see the code'),
      }),
      back: node('container', {
        alignment: 'center',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 8 },
        child: text('COLD-10', { fontWeight: 'qx-font-weight-semibold' }),
      }),
    },
    'coupon',
  ),
  'Only its own button turns it back': node('flipper', {
    durationMs: 600,
    flipOnTouchBack: false,
    front: node('flipperAction', {
      child: panel('Coupon', 'Tap to see the code'),
    }),
    back: node('container', {
      alignment: 'center',
      decoration: { color: 'qx-color-neutral-20', borderRadius: 8 },
      child: node('flipperAction', { child: text('Back') }),
    }),
  }),
};
