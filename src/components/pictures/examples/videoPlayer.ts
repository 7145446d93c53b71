import { column, type Examples, node, note, open, type PageDocument, space } from '../../../../sample-backend/nodes';

export const about =
  'A film in the page. A tap starts it, stops it and lets it go on. It stops by itself when another page covers it, when it is out of sight, and when the app lies in the background.';

const video = '/api/pictures/orange_juice.webm';
const cover = '/api/pictures/orange_juice.webp';

const wholePage: PageDocument = {
  type: 'page',
  body: [
    column([
      node('videoPlayer', { video, cover, showCloseButton: true, showExpandButton: true }, 'film'),
      column([note('The cross closes the page.')], { padding: 'qx-space-4' }),
    ]),
  ],
};

export const examples: Examples = {
  'With a picture until it is played, and when it is over': node('videoPlayer', { video, cover }, 'juice'),
  'Without one it shows how it begins': node('videoPlayer', { video }),
  'A button for the whole screen': node('videoPlayer', { video, cover, showExpandButton: true }),
  'A button that opens a page': node('videoPlayer', {
    video,
    cover,
    showExpandButton: true,
    onTapExpand: open('/film?id=orange_juice'),
  }),
  'In a card, as wide as its place': node('card', {
    styleOverrides: { padding: 0 },
    child: column([
      node('videoPlayer', { video, cover }),
      space(8),
      note('Pressed this morning', { align: 'center' }),
      space(8),
    ]),
  }),
  'With a button that closes its page': wholePage,
};
