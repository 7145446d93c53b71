import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'What a product costs. In a "productProvider" it is the price for as many as the shopper wants.';

const value = (price: string, more: object = {}) => node('priceValue', { price, ...more });
const tier = (start: number, end: number, price: string) => node('priceRange', { start, end, price: value(price) });

export const examples: Examples = {
  'One price': node('price', { defaultPrice: value('$4.49') }),
  'With a label': node('price', { label: 'From tomorrow', defaultPrice: value('$4.49') }),
  Reduced: node('price', { defaultPrice: value('$4.49', { originalPrice: '$5.49' }) }),
  'In colours of its own': node('price', { defaultPrice: value('$4.49', { priceColor: 'primary' }) }),
  'Less for more': node('productProvider', {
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
