import { chip, type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Children side by side, in as many lines as they need.';

const sections = ['Bakery', 'Fruit and vegetables', 'Cold drinks', 'Sweets', 'Household', 'Pets', 'Pharmacy'];
const children = sections.map((name) => chip(name));

export const examples: Examples = {
  'As many runs as it takes': node('wrap', { spacing: 8, runSpacing: 8, children }),
  'In the middle': node('wrap', { spacing: 8, runSpacing: 8, alignment: 'center', children }),
  'Spread, runs from the bottom': node('wrap', {
    runSpacing: 8,
    alignment: 'spaceBetween',
    verticalDirection: 'up',
    children,
  }),
  'From right to left': node('wrap', { spacing: 8, runSpacing: 8, textDirection: 'rtl', children }),
  'Downwards in a box of a fixed height': node('sizedBox', {
    height: 120,
    child: node('wrap', {
      direction: 'vertical',
      spacing: 8,
      runSpacing: 16,
      children: ['1', '2', '3', '4', '5'].map((number) => chip(number)),
    }),
  }),
};
