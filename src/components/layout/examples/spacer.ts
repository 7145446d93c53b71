import { type Examples, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'Free room between the children of a row or column.';

export const examples: Examples = {
  'Pushes apart': row([text('Delivery'), node('spacer'), text('Free')]),
  'One part before, two parts after': row([
    node('spacer'),
    node('container', {
      padding: '12,6,12,6',
      decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
      child: text('Here'),
    }),
    node('spacer', { flex: 2 }),
  ]),
};
