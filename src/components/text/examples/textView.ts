/*
 * Builds samples of `textView` nodes, mostly with the properties of older documents, such as
 * `size`, `bold` and `underline`. The list of sizes is mapped to one node each, so another size
 * needs only another entry.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'The text of older documents. Use "text" in new ones.';

/**
 * The last group mixes both forms on purpose: `decorations` asks for an underline while the older
 * `lineThrough` asks for a crossed-out text.
 */
export const examples: Examples = {
  Default: node('textView', {
    text: 'Organic fair-trade bananas from the sunny side of the island, ripe, sweet and delivered to your door this evening',
  }),
  'Sizes in older documents': ['small', 'medium', 'large', 'h4'].map((size) =>
    node('textView', { text: 'Delivered within the hour', size }),
  ),
  'Properties of older documents': [
    node('textView', { text: 'Free delivery', bold: true, color: 'primary' }),
    node('textView', { text: 'Was € 4.99', lineThrough: true }),
    node('textView', { text: 'Terms of delivery', underline: true, italic: true }),
    node('textView', {
      text: 'Organic fair-trade bananas from the sunny side of the island, ripe, sweet and delivered to your door this evening',
      maxLines: 1,
    }),
  ],
  'If old and new properties are given, the new ones are used': node('textView', {
    text: 'Free delivery',
    color: 'qx-color-semantic-success-text',
    decorations: ['underline'],
    lineThrough: true,
  }),
};
