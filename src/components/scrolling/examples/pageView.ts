/*
 * Builds sample documents for "pageView" from three shared introduction pages. The examples vary
 * the height, the direction and the snapping, while the pages stay the same.
 */
import { column, type Examples, heading, node, text, verticalSpace } from '../../../../sample-backend/nodes';

export const about = 'Pages that shoppers change with a swipe, such as an introduction.';

/**
 * Stacks a picture, a heading and a text, all centred. The picture needs a "center" node around
 * it, while the texts take `align`.
 */
const page = (picture: string, title: string, words: string) =>
  column(
    [
      node('center', { child: node('image', { path: `/api/pictures/${picture}.svg`, width: 96, height: 96 }) }),
      verticalSpace(16),
      heading(title, { align: 'center' }),
      verticalSpace(8),
      text(words, { align: 'center' }),
    ],
    { padding: 'qx-space-4' },
  );

const pages = [
  page('beer', 'Choose', 'Everything from the shops around you, in one place.'),
  page('sparkling_water', 'Order', 'Pay by card or at the door. You can change your order until it is packed.'),
  page('cola', 'Enjoy', 'With you in 25 minutes.'),
];

/**
 * The first example has no box around it, and the texts differ in length, so its height can change
 * from page to page. The vertical one gets its height from a "sizedBox".
 */
export const examples: Examples = {
  'As high as the current page': node('pageView', { indicator: true, children: pages }, 'welcome'),
  'With a given height': node('sizedBox', {
    height: 280,
    child: node('pageView', { indicator: true, children: pages }, 'high'),
  }),
  Vertical: node('sizedBox', {
    height: 240,
    child: node('pageView', { scrollDirection: 'vertical', children: pages }, 'vertical'),
  }),
  'In the opposite direction, without snapping': node(
    'pageView',
    { reverse: true, pageSnapping: false, children: pages },
    'reverse',
  ),
};
