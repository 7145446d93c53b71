/*
 * Sample document for the animated page, built with the node helpers of the sample backend. The
 * three fields show the drawing order: the picture lies at the back, the text above it, and the
 * positioned note on top.
 */
import { column, type Examples, heading, node, note } from '../../../../sample-backend/nodes';

export const about = 'A page with nodes behind and in front of its content.';

export const examples: Examples = {
  'An image behind the content and a note in front of it': node('animatedPage', {
    backgroundLayer: [
      node('image', { path: '/api/pictures/banner_delivery.svg', aspectRatio: 'rectangle1', fill: 'fill' }),
    ],
    root: column([heading('Thank you'), note('Your order is on its way')], { padding: 'qx-space-4' }),
    foregroundLayer: [node('positioned', { bottom: 16, right: 16, child: note('Until 8 pm') })],
  }),
};
