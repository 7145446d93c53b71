import { chip, type Examples, node, row, text } from '../../../../sample-backend/nodes';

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
      child: chip('Tight', { margin: '0,0,8,0' }),
    }),
    chip('Beside it'),
  ]),
};
