import { column, type Examples, heading, node, note } from '../../../../sample-backend/nodes';

export const about = 'A page that is one component and nothing else.';

export const examples: Examples = {
  'A page that is one component': node('modularPage', {
    root: column([heading('Thank you'), note('Your order is on its way')]),
  }),
};
