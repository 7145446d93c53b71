import { chip, type Examples, frame, node, row, smallPicture, text } from '../../../../sample-backend/nodes';

export const about = 'Shows its children below each other.';

export const examples: Examples = {
  Default: frame(
    node('column', {
      children: [
        smallPicture('apple'),
        text('Your cart is empty', { fontWeight: 'qx-font-weight-semibold' }),
        text('Add something you like and come back.'),
      ],
    }),
  ),
  'Values of "crossAxisAlignment": start, end and stretch': ['start', 'end', 'stretch'].map((crossAxisAlignment) =>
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
  'A column inside another one': frame(
    node('column', {
      children: [
        node('column', { crossAxisAlignment: 'start', children: [text('Calle 72 # 10-34'), text('Apartment 502')] }),
      ],
    }),
  ),
  'Values of "mainAxisAlignment": start, center, end and spaceBetween': row(
    ['start', 'center', 'end', 'spaceBetween'].map((mainAxisAlignment) =>
      frame(node('column', { mainAxisAlignment, children: [text('A'), text('B')] }), { width: 80, height: 120 }),
    ),
    { mainAxisAlignment: 'spaceBetween' },
  ),
  'From bottom to top': frame(
    node('column', {
      verticalDirection: 'up',
      crossAxisAlignment: 'start',
      children: [text('First'), text('Second')],
    }),
  ),
};
