import { type Examples, heading, node, type PageDocument, text } from '../../../../sample-backend/nodes';

const list = node('sliverList', {
  children: Array.from({ length: 24 }, (_, index) => text(`Offer ${index + 1}`, { padding: 'qx-space-4' })),
});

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
  'A picture and a title behind a top bar. As the bar collapses the picture goes, and the title gets smaller.';

export const examples: Examples = {
  'The title gets smaller, and the picture stays behind': page({ background, title }),
  'The title in the middle; the picture stays where it is': page({
    background,
    title,
    centerTitle: true,
    collapseMode: 'none',
  }),
  'The picture goes with the page': page({ background, title, collapseMode: 'pin', expandedTitleScale: 1 }),
  'Pulled down, the picture grows and blurs': page(
    { background, title, stretchModes: ['zoomBackground', 'blurBackground', 'fadeTitle'] },
    { physics: 'bouncing' },
  ),
};
