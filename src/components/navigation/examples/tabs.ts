/*
 * Supplies sample "tabs" nodes, three of them on their own and one as the content of a page.
 * Titles and contents are separate lists that belong together by position, so "Snacks" goes with
 * the page that lists chips.
 */
import { column, type Examples, node, note, text } from '../../../../sample-backend/nodes';

const page = (...lines: readonly string[]) =>
  column(
    lines.map((line) => text(line)),
    { padding: 'qx-space-4' },
  );

/**
 * The last entry doesn't use `page`, because that helper turns its lines into plain texts and this
 * one is a note. It repeats the padding to line up with the others.
 */
const contents = [
  page('Cola', 'Orange soda', 'Sparkling water'),
  page('Chips'),
  column([note('Nothing fresh today')], { padding: 'qx-space-4' }),
];

export const about =
  'Tabs with one page each. Shoppers change pages with a tap on a title or with a swipe. The component is as high as the current page.';

/**
 * The last example creates the lines "Order 1" to "Order 40" for its first tab and a single line
 * for the second, which makes the heights of the two pages very different.
 */
export const examples: Examples = {
  'Titles with equal widths': node('tabs', {
    titles: ['Drinks', 'Snacks', 'Fresh'],
    contents,
    semanticLabel: 'Products',
  }),
  'A row of titles that scrolls': node('tabs', {
    titles: ['Drinks', 'Snacks', 'Fresh from the market', 'Household', 'Pets'],
    horizontalScroll: 'on',
    spacer: 'small',
    contents,
  }),
  'A custom colour': node('tabs', {
    titles: ['Today', 'Tomorrow'],
    contents: [page('Until 22:00'), page('From 8:00')],
    styleOverrides: { indicatorColor: 'qx-color-brand-primary-basis' },
  }),
  'Tabs that fill the page': {
    type: 'page',
    physics: 'never',
    body: [
      node('tabs', {
        titles: ['Orders', 'Invoices'],
        contents: [page(...Array.from({ length: 40 }, (_, index) => `Order ${index + 1}`)), page('None yet')],
      }),
    ],
  },
};
