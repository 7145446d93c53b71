/*
 * Supplies sample pages with a "flexibleSpaceBar" inside a "sliverTopNavigation", followed by a
 * list of 24 offers that gives the page something to scroll. The examples share one image and one
 * title and vary how these react to scrolling.
 */
import { type Examples, heading, node, type PageDocument, text } from '../../../../sample-backend/nodes';

const list = node('sliverList', {
  children: Array.from({ length: 24 }, (_, index) => text(`Offer ${index + 1}`, { padding: 'qx-space-4' })),
});

/**
 * `space` goes to the "flexibleSpaceBar" and `scrolling` to the surrounding "customScrollView".
 * The last example needs both: `stretchModes` belongs to the bar, but `physics` to the scroll
 * view.
 */
const page = (space: Readonly<Record<string, unknown>>, scrolling = {}): PageDocument => ({
  type: 'page',
  body: [
    node('customScrollView', {
      ...scrolling,
      children: [
        node('sliverTopNavigation', {
          title: '',
          expandedHeight: 220,
          stretch: true,
          flexibleSpace: node('flexibleSpaceBar', space),
        }),
        list,
      ],
    }),
  ],
});

const background = node('image', { path: '/api/pictures/banner_cold_drinks.svg', fill: 'fill' });
const title = heading('Cold drinks', { maxLines: 1 });

export const about =
  'An image and a large title behind a "sliverTopNavigation". While the page scrolls, the image disappears and the title shrinks.';

export const examples: Examples = {
  'The image moves more slowly than the page': page({ background, title }),
  "A centred title and an image that doesn't move": page({
    background,
    title,
    centerTitle: true,
    collapseMode: 'none',
  }),
  'The image moves with the page': page({ background, title, collapseMode: 'pin', expandedTitleScale: 1 }),
  'When the page is pulled down, the image grows and blurs': page(
    { background, title, stretchModes: ['zoomBackground', 'blurBackground', 'fadeTitle'] },
    { physics: 'bouncing' },
  ),
};
