import { type Examples, node, row, text } from '../../../../sample-backend/nodes';

const gradient = (way: object = {}) =>
  node('container', {
    height: 56,
    decoration: {
      borderRadius: 8,
      gradient: { colors: ['qx-color-brand-primary-basis', 'qx-color-neutral-20'], ...way },
    },
  });

export const about = 'A box with a size, a background, a border and spaces. It has one child.';

export const examples: Examples = {
  'Colour and padding': node('container', {
    color: 'qx-color-neutral-20',
    padding: '16',
    child: text('Your order is on its way'),
  }),
  'Different spaces on each side': node('container', {
    color: 'qx-color-neutral-20',
    padding: '32,8,0,16',
    margin: '16,0,16,0',
    child: text('Your order is on its way'),
  }),
  'Border and rounded corners': node('container', {
    padding: '16',
    decoration: { color: 'qx-color-neutral-10', border: 'qx-color-brand-primary-basis', borderRadius: 12 },
    child: text('Coupon: 10 % off everything cold'),
  }),
  Circle: row([
    node('container', {
      width: 56,
      height: 56,
      alignment: 'center',
      decoration: { color: 'qx-color-brand-primary-basis', shape: 'circle' },
      child: text('AB', { color: 'qx-color-neutral-0' }),
    }),
  ]),
  Gradients: [
    gradient(),
    gradient({ begin: 'topCenter', end: 'bottomCenter' }),
    gradient({ begin: 'topLeft', end: 'bottomRight' }),
    gradient({ begin: 'center', end: 'centerRight' }),
  ],
  'Values of "alignment"': row(
    ['topLeft', 'center', 'bottomRight'].map((alignment) =>
      node('container', {
        width: 108,
        height: 72,
        alignment,
        color: 'qx-color-neutral-20',
        child: text('Here'),
        padding: '8',
      }),
    ),
    { mainAxisAlignment: 'spaceBetween' },
  ),
  'With a maximum width and a minimum height': row([
    node('container', {
      color: 'qx-color-neutral-20',
      constraints: { maxWidth: 160, minHeight: 72 },
      child: text('At most 160 pixels wide, at least 72 high'),
      padding: '8',
    }),
  ]),
  'Full width': node('container', {
    screenWidthSize: true,
    width: 20,
    color: 'qx-color-neutral-20',
    child: text('Full width'),
    padding: '8',
  }),
};
