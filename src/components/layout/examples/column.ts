import { chip, type Examples, frame, node, row, smallPicture, text } from '../../../../sample-backend/nodes';

export const about = 'Children one below the other.';

export const examples: Examples = {
  'In the middle': frame(
    node('column', {
      children: [
        smallPicture('apple'),
        text('Your cart is empty', { fontWeight: 'qx-font-weight-semibold' }),
        text('Add something you like and come back.'),
      ],
    }),
  ),
  'Start, end, full width': ['start', 'end', 'stretch'].map((crossAxisAlignment) =>
    frame(
      node('column', {
        crossAxisAlignment,
        children: [
          text('Market Chapinero', { fontWeight: 'qx-font-weight-semibold' }),
          text('Open until 22:00'),
          chip('Free delivery', { margin: '0,4,0,0' }),
        ],
      }),
    ),
  ),
  'A narrow column in the middle of a wide one': frame(
    node('column', {
      children: [
        node('column', { crossAxisAlignment: 'start', children: [text('Calle 72 # 10-34'), text('Apartment 502')] }),
      ],
    }),
  ),
  'In a box of a fixed height: top, middle, bottom, spread': row(
    ['start', 'center', 'end', 'spaceBetween'].map((mainAxisAlignment) =>
      frame(node('column', { mainAxisAlignment, children: [text('A'), text('B')] }), { width: 80, height: 120 }),
    ),
    { mainAxisAlignment: 'spaceBetween' },
  ),
  Upwards: frame(
    node('column', {
      verticalDirection: 'up',
      crossAxisAlignment: 'start',
      children: [text('First'), text('Second')],
    }),
  ),
};
