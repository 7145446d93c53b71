/*
 * Supplies sample pages with a "bottomBarFlex" and an empty body. They all show the same `order`
 * row, so they differ only in the parameters given to `page`.
 */
import {
  type Examples,
  expanded,
  heading,
  horizontalSpace,
  node,
  openPageAction,
  type PageDocument,
  row,
} from '../../../../sample-backend/nodes';

const order = row([
  expanded(heading('$4.49')),
  horizontalSpace(12),
  node('button', { text: 'Add to cart', onTap: openPageAction('/cart') }),
]);

function page(parameters: Readonly<Record<string, unknown>>): PageDocument {
  return { type: 'page', body: [], bottomBar: node('bottomBarFlex', { child: order, ...parameters }) };
}

export const about = 'A bar at the bottom of a page, for content such as a price and a button.';

/**
 * The first two examples put `horizontalPadding` inside `styleOverrides`, while the older form
 * puts it directly on the node.
 */
export const examples: Examples = {
  'A price and a button': page({ styleOverrides: { horizontalPadding: 16 } }),
  'Custom colours': page({
    styleOverrides: {
      horizontalPadding: 24,
      verticalPadding: 16,
      backgroundColor: 'qx-color-brand-accent-neutral-background',
      borderTopColor: 'qx-color-brand-primary-basis',
    },
  }),
  'An older document': page({ backgroudColor: 'gray_200', topBorder: false, horizontalPadding: 16 }),
};
