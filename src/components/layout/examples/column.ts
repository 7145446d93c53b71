import { type Examples, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'Children one below the other.';

export const examples: Examples = {
  'In the middle': node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    child: node('column', {
      children: [
        node('sizedBox', { width: 64, height: 64, child: node('image', { path: '/api/pictures/apple.svg' }) }),
        text('Your cart is empty', { fontWeight: 'qx-font-weight-semibold' }),
        text('Add something you like and come back.'),
      ],
    }),
  }),
  'Start, end, full width': [
    node('container', {
      padding: '8',
      decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
      child: node('column', {
        crossAxisAlignment: 'start',
        children: [
          text('Market Chapinero', { fontWeight: 'qx-font-weight-semibold' }),
          text('Open until 22:00'),
          node('container', {
            padding: '12,6,12,6',
            decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
            child: text('Free delivery'),
            margin: '0,4,0,0',
          }),
        ],
      }),
    }),
    node('container', {
      padding: '8',
      decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
      child: node('column', {
        crossAxisAlignment: 'end',
        children: [
          text('Market Chapinero', { fontWeight: 'qx-font-weight-semibold' }),
          text('Open until 22:00'),
          node('container', {
            padding: '12,6,12,6',
            decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
            child: text('Free delivery'),
            margin: '0,4,0,0',
          }),
        ],
      }),
    }),
    node('container', {
      padding: '8',
      decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
      child: node('column', {
        crossAxisAlignment: 'stretch',
        children: [
          text('Market Chapinero', { fontWeight: 'qx-font-weight-semibold' }),
          text('Open until 22:00'),
          node('container', {
            padding: '12,6,12,6',
            decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
            child: text('Free delivery'),
            margin: '0,4,0,0',
          }),
        ],
      }),
    }),
  ],
  'A narrow column in the middle of a wide one': node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    child: node('column', {
      children: [
        node('column', { crossAxisAlignment: 'start', children: [text('Calle 72 # 10-34'), text('Apartment 502')] }),
      ],
    }),
  }),
  'In a box of a fixed height: top, middle, bottom, spread': row(
    [
      node('container', {
        padding: '8',
        decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
        width: 80,
        height: 120,
        child: node('column', { mainAxisAlignment: 'start', children: [text('A'), text('B')] }),
      }),
      node('container', {
        padding: '8',
        decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
        width: 80,
        height: 120,
        child: node('column', { mainAxisAlignment: 'center', children: [text('A'), text('B')] }),
      }),
      node('container', {
        padding: '8',
        decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
        width: 80,
        height: 120,
        child: node('column', { mainAxisAlignment: 'end', children: [text('A'), text('B')] }),
      }),
      node('container', {
        padding: '8',
        decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
        width: 80,
        height: 120,
        child: node('column', { mainAxisAlignment: 'spaceBetween', children: [text('A'), text('B')] }),
      }),
    ],
    { mainAxisAlignment: 'spaceBetween' },
  ),
  Upwards: node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    child: node('column', {
      verticalDirection: 'up',
      crossAxisAlignment: 'start',
      children: [text('First'), text('Second')],
    }),
  }),
};
