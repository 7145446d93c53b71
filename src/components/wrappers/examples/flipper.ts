/*
 * Sample cards that differ in how they turn back to the front.
 */
import { type Examples, node, panel, text } from '../../../../sample-backend/nodes';

export const about = 'A card with a front and a back. A "flipperAction" on it turns the card.';

/**
 * The first card keeps the default of `flipOnTouchBack`, so a tap anywhere on its back turns it.
 * The second switches that off and therefore needs a `flipperAction` on the back too. Its 600
 * milliseconds are twice the default.
 */
export const examples: Examples = {
  'Turns with every tap': node(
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
  'Turns back only with a button': node('flipper', {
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
