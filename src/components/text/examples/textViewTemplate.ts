/*
 * Builds samples of `textViewTemplate` nodes whose texts have no placeholders and which set no
 * `provideValues`, so they need no product around them. Here `fontSize` is a plain number, not a
 * token.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about =
  'A text with placeholders for the values of a product or a list of products. For an example with values, see "productProvider".';

export const examples: Examples = {
  'Without values': [
    node('textViewTemplate', { text: 'Collect points with every order' }),
    node('textViewTemplate', { text: 'Double points today', bold: true, fontSize: 20, color: 'primary' }),
  ],
  'Properties of older documents': node('textViewTemplate', {
    text: "Last year's points",
    underline: true,
    lineThrough: true,
    italic: true,
    align: 'center',
  }),
};
