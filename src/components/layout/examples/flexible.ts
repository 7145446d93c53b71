import { type Examples, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'Takes at most its share of the room in a row or column.';

export const examples: Examples = {
  'Takes what it needs': row([
    node('flexible', { child: text('Oat milk', { fontWeight: 'qx-font-weight-semibold' }) }),
    node('icon', { iconName: 'chevron_right' }),
  ]),
  'Gives way when there is too little room': row([
    node('flexible', {
      child: text('Oat milk without sugar, in a carton that can be closed again', {
        fontWeight: 'qx-font-weight-semibold',
      }),
    }),
    node('icon', { iconName: 'chevron_right' }),
  ]),
  'Fills its share': row([
    node('flexible', {
      fit: 'tight',
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Tight'),
        margin: '0,0,8,0',
      }),
    }),
    node('container', {
      padding: '12,6,12,6',
      decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
      child: text('Beside it'),
    }),
  ]),
};
