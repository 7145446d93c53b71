/*
 * Builds a list of rewards that are paid with points, and shows it once in a `productsProvider`
 * node and once with the same data on a page. The entries of `rewards` feed both the rows and the
 * group in `data`, so the identifiers of the controls and of the group stay equal.
 */
import { column, type Examples, expanded, node, row, text, verticalSpace } from '../../../../sample-backend/nodes';

export const about = 'Connects several products, which can share a budget of points and limits for their amounts.';

const rewards = [
  { id: 'cap', name: 'Cap', points: 300 },
  { id: 'mug', name: 'Mug', points: 500 },
  { id: 'towel', name: 'Beach towel', points: 900 },
];

const total = (field: string) => ({
  field,
  replace: field,
  provider: 'productsProvider',
  widgetAttribute: 'text',
  fieldType: 'int',
});

const list = column([
  node('textViewTemplate', {
    text: '{{points}} of {{maxPoints}} points',
    hasThousandSeparator: true,
    bold: true,
    provideValues: ['points', 'maxPoints'].map(total),
  }),
  ...rewards.map(({ id, name, points }) =>
    node('productProvider', {
      initialValues: { points, groupIndex: 0 },
      child: row(
        [
          expanded(text(`${name} · ${points}`)),
          node('container', { width: 132, child: node('quantity', { identifier: id, semanticLabel: name }) }),
        ],
        { paddingTop: 'qx-space-2' },
      ),
    }),
  ),
]);

/**
 * Either limit can be reached first. Four caps cost 1200 points and use up the quantity, while two
 * towels cost 1800 and leave 200, too few for even a cap at 300.
 */
const data = {
  enablePoints: true,
  maxPoints: 2000,
  combinations: [{ maxQuantity: 4, products: rewards.map(({ id }) => ({ id })) }],
};

export const examples: Examples = {
  'A budget of points, and 4 products at most': node('productsProvider', { data, child: list }),
  'Around a whole page': { type: 'page', productsProviderData: data, body: [verticalSpace(16), list] },
};
