import { chip, type Examples, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'Free room between the children of a row or column.';

export const examples: Examples = {
  'Pushes apart': row([text('Delivery'), node('spacer'), text('Free')]),
  'One part before, two parts after': row([node('spacer'), chip('Here'), node('spacer', { flex: 2 })]),
};
