import { chip, type Examples, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'Takes part of the free space in a row or column, but can be smaller than its share.';

export const examples: Examples = {
  'As wide as its text': row([
    node('flexible', { child: text('Oat milk', { fontWeight: 'qx-font-weight-semibold' }) }),
    node('icon', { iconName: 'chevron_right' }),
  ]),
  'A long text that wraps to leave space for the icon': row([
    node('flexible', {
      child: text('Oat milk without sugar, in a carton that can be closed again', {
        fontWeight: 'qx-font-weight-semibold',
      }),
    }),
    node('icon', { iconName: 'chevron_right' }),
  ]),
  'With "tight" it fills its share': row([
    node('flexible', {
      fit: 'tight',
      child: chip('Tight', { margin: '0,0,8,0' }),
    }),
    chip('Beside it'),
  ]),
};
