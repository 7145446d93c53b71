import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'The text of older documents. New ones use "text".';

export const examples: Examples = {
  'As it comes': node('textView', {
    text: 'Organic fair-trade bananas from the sunny side of the island, ripe, sweet and delivered to your door this evening',
  }),
  'Sizes of older pages': ['small', 'medium', 'large', 'h4'].map((size) =>
    node('textView', { text: 'Delivered within the hour', size }),
  ),
  'Older properties': [
    node('textView', { text: 'Free delivery', bold: true, color: 'primary' }),
    node('textView', { text: 'Was € 4.99', lineThrough: true }),
    node('textView', { text: 'Terms of delivery', underline: true, italic: true }),
    node('textView', {
      text: 'Organic fair-trade bananas from the sunny side of the island, ripe, sweet and delivered to your door this evening',
      maxLines: 1,
    }),
  ],
  "Today's properties win": node('textView', {
    text: 'Free delivery',
    color: 'qx-color-semantic-success-text',
    decorations: ['underline'],
    lineThrough: true,
  }),
};
