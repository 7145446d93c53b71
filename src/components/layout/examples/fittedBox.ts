import { type Examples, node, row, text } from '../../../../sample-backend/nodes';

const fitting = (fit: string) =>
  node('sizedBox', {
    height: 64,
    child: node('container', {
      color: 'qx-color-neutral-20',
      child: node('fittedBox', { fit, clipBehavior: 'hardEdge', child: text('Fresh bread') }),
    }),
  });

export const about = 'Scales its child until it fits.';

export const examples: Examples = {
  'A long price is made smaller': row([
    node('sizedBox', {
      width: 96,
      height: 32,
      child: node('fittedBox', { fit: 'scaleDown', child: text('$ 1.248.900', { fontSize: 'qx-font-size-8' }) }),
    }),
  ]),
  'A short price keeps its size': row([
    node('sizedBox', {
      width: 96,
      height: 32,
      child: node('fittedBox', { fit: 'scaleDown', child: text('$ 900', { fontSize: 'qx-font-size-3' }) }),
    }),
  ]),
  'As large as the width allows': node('fittedBox', { child: text('Sale', { fontWeight: 'qx-font-weight-semibold' }) }),
  fill: fitting('fill'),
  contain: fitting('contain'),
  cover: fitting('cover'),
  fitHeight: fitting('fitHeight'),
  none: fitting('none'),
  'At the right edge': node('sizedBox', {
    height: 48,
    child: node('fittedBox', { alignment: 'centerRight', child: text('Fresh bread') }),
  }),
};
