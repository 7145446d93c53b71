import { chip, type Examples, frame, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'Fills the free space in a row or column.';

export const examples: Examples = {
  'One and two shares of the free space': row([
    chip('Cold', { margin: '0,0,8,0' }),
    node('expanded', {
      child: chip('1', { margin: '0,0,8,0' }),
    }),
    node('expanded', {
      flex: 2,
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-30', borderRadius: 16 },
        child: text('2'),
      }),
    }),
  ]),
  'In a column': frame(
    node('column', {
      children: [
        text('Top'),
        node('expanded', { child: node('center', { child: text('All the room between') }) }),
        text('Bottom'),
      ],
    }),
    { height: 160 },
  ),
  'In a column on a page that scrolls there is no free space to fill': node('column', {
    children: [text('Before'), node('expanded', { child: text('As high as its text') }), text('After')],
  }),
};
