/*
 * Supplies sample pages that consist of a single "topNavigationBackgroundSliver". Title and
 * children have defaults in `page`, and each example replaces or adds parameters of that node.
 */
import { type Examples, heading, node, note, type PageDocument, text } from '../../../../sample-backend/nodes';

/**
 * The numbers count down, from "Order 4711" at index 0 to "Order 4696" at index 15.
 */
const orders = Array.from({ length: 16 }, (_, index) =>
  node('card', { bottomPadding: 8, child: text(`Order ${4711 - index}`) }, `order ${index}`),
);

const page = (parameters: Readonly<Record<string, unknown>>): PageDocument => ({
  type: 'page',
  safeTop: false,
  body: [node('topNavigationBackgroundSliver', { title: 'Your orders', children: orders, ...parameters })],
});

/**
 * Keeps the text, the header and the entries of the list together, so that one argument adds all
 * three to the defaults.
 */
const choice = {
  selectorText: 'Last 30 days',
  selectorHeader: heading('Orders from', { padding: 'qx-space-4' }),
  selectorItems: ['Last 30 days', 'This year'].map((name) => text(name, { padding: 'qx-space-4' })),
};

export const about = 'A whole page with a top bar, whose content scrolls over a coloured area or an image.';

/**
 * An example that passes `children` replaces the default list of orders. The one with an image
 * therefore includes `orders` again, inside a "sliverList" that adds space above them.
 * `expandedHeight` belongs in `styleOverrides` here, while the examples of "sliverTopNavigation"
 * set it on the node itself.
 */
export const examples: Examples = {
  'Over a coloured area': page({}),
  'With a text that opens a list': page(choice),
  'Over an image': page({
    topNavigationType: 'image',
    image: '/api/pictures/banner_delivery.svg',
    children: [node('sliverList', { topPadding: 40, children: orders })],
  }),
  'Custom colours, with the content further down': page({
    overlapOffset: 24,
    children: [note('Nothing here yet')],
    styleOverrides: {
      topNavigationBackgroundColor: 'qx-color-neutral-20',
      titleColor: 'qx-color-interface-label-primary',
      backButtonIconColor: 'qx-color-interface-label-primary',
      expandedHeight: 72,
      hasElevation: true,
    },
  }),
};
