import { column, type Examples, heading, node, space, text } from '../../../../sample-backend/nodes';

export const about = 'Pages of which one shows. A swipe brings the next one.';

const page = (picture: string, title: string, words: string) =>
  column(
    [
      node('center', { child: node('image', { path: `/api/pictures/${picture}.svg`, width: 96, height: 96 }) }),
      space(16),
      heading(title, { align: 'center' }),
      space(8),
      text(words, { align: 'center' }),
    ],
    { padding: 'qx-space-4' },
  );

const pages = [
  page('beer', 'Choose', 'Everything from the shops around you, in one place.'),
  page('sparkling_water', 'Order', 'Pay by card or at the door. You can change your order until it is packed.'),
  page('cola', 'Enjoy', 'With you in 25 minutes.'),
];

export const examples: Examples = {
  'As high as the page that shows': node('pageView', { indicator: true, children: pages }, 'welcome'),
  'In a place with a height': node('sizedBox', {
    height: 280,
    child: node('pageView', { indicator: true, children: pages }, 'high'),
  }),
  'One below the other': node('sizedBox', {
    height: 240,
    child: node('pageView', { scrollDirection: 'vertical', children: pages }, 'vertical'),
  }),
  'From the other side, and it stops anywhere': node(
    'pageView',
    { reverse: true, pageSnapping: false, children: pages },
    'reverse',
  ),
};
