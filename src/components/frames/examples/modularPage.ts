/*
 * Sample document for the modular page, whose single root is a column with a heading and a note.
 */
import { column, type Examples, heading, node, note } from '../../../../sample-backend/nodes';

export const about = 'A page that consists of a single component.';

export const examples: Examples = {
  'A page with one component': node('modularPage', {
    root: column([heading('Thank you'), note('Your order is on its way')]),
  }),
};
