/*
 * Shows lines of chips with different alignments and directions, and finally columns.
 */
import { chip, type Examples, node } from '../../../../sample-backend/nodes';

export const about = "Shows its children next to each other, and begins a new line when one doesn't fit.";

const sections = ['Bakery', 'Fruit and vegetables', 'Cold drinks', 'Sweets', 'Household', 'Pets', 'Pharmacy'];
/**
 * The examples with section names share this one array, so a change to it affects them all.
 */
const children = sections.map((name) => chip(name));

/**
 * In the vertical example the roles turn: `spacing` separates chips within a column, and
 * `runSpacing` separates the columns. The fixed height of 120 makes the chips break into columns.
 */
export const examples: Examples = {
  'Several lines': node('wrap', { spacing: 8, runSpacing: 8, children }),
  Centred: node('wrap', { spacing: 8, runSpacing: 8, alignment: 'center', children }),
  'Distributed over the whole width, from bottom to top': node('wrap', {
    runSpacing: 8,
    alignment: 'spaceBetween',
    verticalDirection: 'up',
    children,
  }),
  'From right to left': node('wrap', { spacing: 8, runSpacing: 8, textDirection: 'rtl', children }),
  'Columns in a box with a fixed height': node('sizedBox', {
    height: 120,
    child: node('wrap', {
      direction: 'vertical',
      spacing: 8,
      runSpacing: 16,
      children: ['1', '2', '3', '4', '5'].map((number) => chip(number)),
    }),
  }),
};
