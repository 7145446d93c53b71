import { column, type Examples, node, note, text } from '../../../../sample-backend/nodes';

const page = (...lines: readonly string[]) =>
  column(
    lines.map((line) => text(line)),
    { padding: 'qx-space-4' },
  );

const contents = [
  page('Cola', 'Orange soda', 'Sparkling water'),
  page('Chips'),
  column([note('Nothing fresh today')], { padding: 'qx-space-4' }),
];

export const about =
  'Titles in a row, and below them a page for each. A tap on a title or a swipe leads to another page; the tabs are as high as the page that shows.';

export const examples: Examples = {
  'The titles share the row': node('tabs', {
    titles: ['Drinks', 'Snacks', 'Fresh'],
    contents,
    semanticLabel: 'Products',
  }),
  'The titles scroll': node('tabs', {
    titles: ['Drinks', 'Snacks', 'Fresh from the market', 'Household', 'Pets'],
    horizontalScroll: 'on',
    spacer: 'small',
    contents,
  }),
  'A colour of its own': node('tabs', {
    titles: ['Today', 'Tomorrow'],
    contents: [page('Until 22:00'), page('From 8:00')],
    styleOverrides: { indicatorColor: 'qx-color-brand-primary-basis' },
  }),
  'All the height of a page': {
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
