/*
 * The same button wrapped twice. The first sample relies on `ignoring` being true by default, the
 * second sets it to false.
 */
import { type Examples, node, openPageAction } from '../../../../sample-backend/nodes';

export const about = 'Makes its child ignore taps.';

export const examples: Examples = {
  'Ignores taps': node('ignorePointer', { child: node('button', { text: 'Pay', onTap: openPageAction('/cart') }) }),
  'Reacts to taps': node('ignorePointer', {
    ignoring: false,
    child: node('button', { text: 'Pay', onTap: openPageAction('/cart') }),
  }),
};
