/*
 * Builds sample documents for "sliverList", both inside a "customScrollView" and alone. The same
 * three texts are used throughout.
 */
import { type Examples, node, note, text } from '../../../../sample-backend/nodes';

const children = ['Cola', 'Coffee', 'Cookies'].map((name) => text(name));

export const about = 'A list inside a "customScrollView".';

/**
 * The first two lists turn `extendList` off, and the last leaves it at its default, true, to show
 * the free space.
 */
export const examples: Examples = {
  'A list between two texts': node('customScrollView', {
    children: [note('Drinks'), node('sliverList', { extendList: false, children }), note('Snacks')],
  }),
  'Custom padding': node('sliverList', {
    topPadding: 0,
    horizontalPadding: 32,
    extendList: false,
    children,
  }),
  'With free space below the last item': node('sliverList', { children }),
};
