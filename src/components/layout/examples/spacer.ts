/*
 * Distributes free space with spacers: around the chip, 300 free pixels become 100 before it and
 * 200 after it.
 */
import { chip, type Examples, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'Fills free space between the children of a row or column.';

export const examples: Examples = {
  'Moves two texts to the edges': row([text('Delivery'), node('spacer'), text('Free')]),
  'One share before the text, two after it': row([node('spacer'), chip('Here'), node('spacer', { flex: 2 })]),
};
