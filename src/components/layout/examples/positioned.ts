/*
 * Builds two stacks in which a coloured container comes first and the positioned labels follow, so
 * that the labels lie on top of it. The first stack places labels by their distances from the
 * edges, the second also gives the label a size.
 */
import { type Examples, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'Places its child at a given distance from the edges of the "stack" around it.';

/**
 * The third label has both `left` and `right` but no width, so its width follows from the stack:
 * 360 pixels would leave 360 - 24 - 24 = 312.
 */
export const examples: Examples = {
  'With distances from the edges': node('stack', {
    children: [
      node('container', { height: 200, screenWidthSize: true, color: 'qx-color-neutral-30' }),
      node('positioned', {
        left: 8,
        top: 8,
        child: node('container', {
          padding: '12,6,12,6',
          decoration: { color: 'qx-custom-component-surface', borderRadius: 16 },
          child: text('Left, top'),
        }),
      }),
      node('positioned', {
        right: 8,
        bottom: 8,
        child: node('container', {
          padding: '12,6,12,6',
          decoration: { color: 'qx-custom-component-surface', borderRadius: 16 },
          child: text('Right, below'),
        }),
      }),
      node('positioned', {
        left: 24,
        right: 24,
        top: 76,
        child: node('container', {
          color: 'qx-custom-component-surface',
          padding: '8',
          child: row([text('From edge'), text('to edge')], { mainAxisAlignment: 'spaceBetween' }),
        }),
      }),
    ],
  }),
  'With a fixed size': node('stack', {
    children: [
      node('container', { height: 96, screenWidthSize: true, color: 'qx-color-neutral-30' }),
      node('positioned', {
        left: 16,
        top: 16,
        width: 120,
        height: 48,
        child: node('container', { color: 'qx-custom-component-surface', alignment: 'center', child: text('Fixed') }),
      }),
    ],
  }),
};
