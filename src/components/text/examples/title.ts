/*
 * Builds samples of `title` nodes, one for each older size from "h1" to "h6", and others with
 * older colours, lines and alignment.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'The heading of older documents. Use "text" in new ones.';

/**
 * `fontSize` appears in both forms: the number 18 is the older one, in pixels, and the token in
 * the last group is the newer one, given there together with an older `size`.
 */
export const examples: Examples = {
  Default: node('title', { text: 'Summer deals' }),
  'Sizes in older documents': ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'].map((size) =>
    node('title', { text: 'Fresh every morning', size }),
  ),
  'Properties of older documents': [
    node('title', { text: 'Sold out', color: 'danger', size: 'h3', underline: true }),
    node('title', { text: "Last year's price", color: 'gray_500', size: 'h4', lineThrough: true }),
    node('title', { text: 'In the middle', size: 'h4', align: 'center' }),
    node('title', { text: '18 pixels', fontSize: 18 }),
  ],
  'If old and new properties are given, the new ones are used': node('title', {
    text: 'Your basket',
    size: 'h1',
    fontSize: 'qx-font-size-6',
    fontFamily: 'qx-font-family-heading',
    fontWeight: 'qx-font-weight-medium',
  }),
};
