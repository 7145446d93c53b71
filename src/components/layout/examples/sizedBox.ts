/*
 * Shows a box with both dimensions around an image, an empty box whose height of 24 separates two
 * texts, and a box with only a height around centred text.
 */
import { type Examples, frame, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'A box with a fixed size. Without a child it is free space.';

export const examples: Examples = {
  'Fixed size': row([
    node('sizedBox', { width: 120, height: 80, child: node('image', { path: '/api/pictures/bread.svg' }) }),
  ]),
  'Space between two texts': [text('Above'), node('sizedBox', { height: 24 }), text('Below')],
  'As wide as the page': frame(
    node('sizedBox', { height: 48, child: node('center', { child: text('48 pixels high') }) }),
  ),
};
