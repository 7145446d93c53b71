import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'A text with places for what a product provider around it holds.';

export const examples: Examples = {
  'Without values': [
    node('textViewTemplate', { text: 'Collect points with every order' }),
    node('textViewTemplate', { text: 'Double points today', bold: true, fontSize: 20, color: 'primary' }),
  ],
  'Older properties': node('textViewTemplate', {
    text: "Last year's points",
    underline: true,
    lineThrough: true,
    italic: true,
    align: 'center',
  }),
};
