/*
 * Demonstrates rows from a simple pair of texts to a product line, and then the values of each
 * alignment. An example is either one node or a list of nodes; the lists put several values of one
 * parameter below a single title.
 */
import {
  chip,
  type Examples,
  expanded,
  frame,
  node,
  note,
  row,
  smallPicture,
  text,
} from '../../../../sample-backend/nodes';

export const about = 'Shows its children next to each other.';

/**
 * In the product line, only the column is in `expanded`, so it takes the width that the picture
 * and the price leave. "center" and "end" put no space between children, so there the first chip
 * brings a margin of 8; "spaceEvenly" needs none. From right to left, "First" stands on the right,
 * so its margin moves to the left side.
 */
export const examples: Examples = {
  'Two texts with free space between them': node(
    'row',
    {
      mainAxisAlignment: 'spaceBetween',
      children: [
        text('Total', { fontWeight: 'qx-font-weight-semibold' }),
        text('$ 48.900', { fontWeight: 'qx-font-weight-semibold' }),
      ],
    },
    'total',
  ),
  'An image, a text that fills the free space, and a price': node(
    'row',
    {
      children: [
        smallPicture('cola'),
        expanded(
          node('column', {
            crossAxisAlignment: 'start',
            paddingLeft: 'qx-space-4',
            paddingRight: 'qx-space-2',
            children: [
              text('Cola, 2.5 litres', { fontWeight: 'qx-font-weight-semibold' }),
              note('Sold by Market Chapinero, delivered today between 16:00 and 18:00'),
            ],
          }),
        ),
        text('$ 7.200', { fontWeight: 'qx-font-weight-semibold' }),
      ],
    },
    'product',
  ),
  'Values of "mainAxisAlignment": center, end and spaceEvenly': [
    frame(row([chip('Cold', { margin: '0,0,8,0' }), chip('Sweet')], { mainAxisAlignment: 'center' })),
    frame(row([chip('Cold', { margin: '0,0,8,0' }), chip('Sweet')], { mainAxisAlignment: 'end' })),
    frame(row([chip('Cold'), chip('Sweet'), chip('Salty')], { mainAxisAlignment: 'spaceEvenly' })),
  ],
  'Values of "crossAxisAlignment": start, end, stretch and baseline': ['start', 'end', 'stretch', 'baseline'].map(
    (crossAxisAlignment) =>
      frame(
        row(
          [
            text('Today', { fontSize: 'qx-font-size-6' }),
            node('container', { padding: '8', color: 'qx-color-neutral-20', child: text('16:00'), margin: '8,0,0,0' }),
          ],
          { crossAxisAlignment },
        ),
      ),
  ),
  'From right to left': row([chip('First', { margin: '8,0,0,0' }), chip('Second')], { textDirection: 'rtl' }),
};
