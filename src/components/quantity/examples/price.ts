/*
 * Supplies sample `price` nodes, from a single price to prices that depend on an amount. Two small
 * helpers build the nested price and range nodes, so that the examples differ just in the fields
 * they show.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'The price of a product. Inside a "productProvider" it can depend on the selected amount.';

/**
 * `more` is spread after `price`, so it can add fields such as `originalPrice` and would win over
 * `price` if it had that key.
 */
const value = (price: string, more: object = {}) => node('priceValue', { price, ...more });
const tier = (start: number, end: number, price: string) => node('priceRange', { start, end, price: value(price) });

/**
 * The ranges in the last example join without a gap or an overlap: 5 is in the first, 6 in the
 * second, 12 in the third.
 */
export const examples: Examples = {
  'One price': node('price', { defaultPrice: value('$4.49') }),
  'With a label': node('price', { label: 'From tomorrow', defaultPrice: value('$4.49') }),
  'With a discount': node('price', { defaultPrice: value('$4.49', { originalPrice: '$5.49' }) }),
  'A custom colour': node('price', { defaultPrice: value('$4.49', { priceColor: 'primary' }) }),
  'Lower prices for higher amounts': node('productProvider', {
    child: node('column', {
      crossAxisAlignment: 'stretch',
      children: [
        node('price', {
          defaultPrice: value('$4.49'),
          bestPrice: value('from $3.49'),
          priceRange: [tier(1, 5, '$4.49 each'), tier(6, 11, '$3.99 each'), tier(12, 99, '$3.49 each')],
        }),
        node('quantity', { identifier: 'tiers', semanticLabel: 'Cola', paddingTop: 'qx-space-2' }),
      ],
    }),
  }),
};
