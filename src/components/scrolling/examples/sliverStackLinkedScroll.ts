/*
 * Builds sample documents for "sliverStackLinkedScroll", each with two layers made by `layer` and
 * the same eight cards.
 */
import { type Examples, node, note, text } from '../../../../sample-backend/nodes';

/**
 * The numbers count down from "Order 4711" to "Order 4704".
 */
const cards = Array.from({ length: 8 }, (_, index) =>
  node('card', { child: text(`Order ${4711 - index}`) }, `order ${index}`),
);

/**
 * `children` comes after the spread, so `parameters` can't replace it. Without parameters, a layer
 * has no padding and scrolls.
 */
const layer = (children: readonly unknown[], parameters: Readonly<Record<string, unknown>> = {}) =>
  node('section', { ...parameters, children });

export const about = 'Layers on top of each other that scroll together.';

/**
 * `paddingTop: 120` moves the cards down, so that the top of the image stays visible. In the
 * second example, `shrinkWrap` marks the layer that stays, and "bottomStart" puts it at the
 * bottom.
 */
export const examples: Examples = {
  'Cards in front of an image': {
    type: 'page',
    body: [
      node('sliverStackLinkedScroll', {
        children: [
          layer([
            node('image', { path: '/api/pictures/banner_delivery.svg', aspectRatio: 'rectangle1', fill: 'fill' }),
          ]),
          layer(cards, { paddingTop: 120, paddingLeft: 16, paddingRight: 16 }),
        ],
      }),
    ],
  },
  'A layer that stays at the bottom': {
    type: 'page',
    physics: 'never',
    body: [
      node('sliverStackLinkedScroll', {
        alignment: 'bottomStart',
        children: [
          layer(cards, { paddingLeft: 16, paddingRight: 16, paddingTop: 16 }),
          layer([note('8 orders', { align: 'center', padding: 'qx-space-2' })], { shrinkWrap: true }),
        ],
      }),
    ],
  },
};
