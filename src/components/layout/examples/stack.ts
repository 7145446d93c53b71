/*
 * Shows what stacks are used for, and then the parameters that change them. The order of
 * `children` matters in each example: the background comes first, and what lies on top of it comes
 * later.
 */
import { type Examples, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'Shows its children on top of each other.';

/**
 * With `fit` set to "expand", the container needs no size of its own: it fills the box of 96
 * pixels. For `clipBehavior`, a circle of 32 pixels sits at -12 from the top and right edges, so
 * 20 pixels of its width and height lie inside the stack. "hardEdge" cuts off the rest, "none"
 * shows it.
 */
export const examples: Examples = {
  'A badge on an image': row([
    node('stack', {
      children: [
        node('sizedBox', { width: 120, height: 120, child: node('image', { path: '/api/pictures/cookies.svg' }) }),
        node('positioned', {
          top: 8,
          right: 8,
          child: node('container', {
            padding: '12,6,12,6',
            decoration: { color: 'qx-color-semantic-warning-basis', borderRadius: 16 },
            child: text('−20%', { fontSize: 'qx-font-size-2', color: 'qx-custom-label-oncolor-primary' }),
          }),
        }),
      ],
    }),
  ]),
  'A text in the middle': node('stack', {
    alignment: 'center',
    children: [
      node('container', {
        height: 120,
        screenWidthSize: true,
        decoration: { color: 'qx-color-neutral-20', borderRadius: 12 },
      }),
      text('Cold drinks', { fontWeight: 'qx-font-weight-semibold' }),
    ],
  }),
  'All children fill the stack': node('sizedBox', {
    height: 96,
    child: node('stack', {
      fit: 'expand',
      children: [node('container', { color: 'qx-color-neutral-20' }), node('center', { child: text('Both fill it') })],
    }),
  }),
  'Values of "clipBehavior": hardEdge and none': row(
    ['hardEdge', 'none'].map((clipBehavior) =>
      node('stack', {
        clipBehavior,
        children: [
          node('container', { width: 96, height: 64, color: 'qx-color-neutral-20' }),
          node('positioned', {
            top: -12,
            right: -12,
            width: 32,
            height: 32,
            child: node('container', { decoration: { color: 'qx-color-brand-primary-basis', shape: 'circle' } }),
          }),
        ],
      }),
    ),
    { mainAxisAlignment: 'spaceEvenly' },
  ),
};
