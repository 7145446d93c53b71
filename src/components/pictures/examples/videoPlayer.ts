/*
 * Supplies sample video players that share one film and cover. Most samples are nodes to place on
 * a page, but the last is a whole page document, because its close button acts on the page that
 * holds the player.
 */
import {
  column,
  type Examples,
  node,
  note,
  openPageAction,
  type PageDocument,
  verticalSpace,
} from '../../../../sample-backend/nodes';

export const about =
  'A video. A tap starts and pauses it. It pauses automatically when it is no longer visible, for example because another page opens.';

const video = '/api/pictures/orange_juice.webm';
const cover = '/api/pictures/orange_juice.webp';

/**
 * The close button closes the page that the film is on, so this sample needs a page of its own.
 */
const wholePage: PageDocument = {
  type: 'page',
  body: [
    column([
      node('videoPlayer', { video, cover, showCloseButton: true, showExpandButton: true }, 'film'),
      column([note('The cross closes the page.')], { padding: 'qx-space-4' }),
    ]),
  ],
};

/**
 * With "onTapExpand", the expand button runs that action; without it, the button shows the film on
 * the whole screen.
 */
export const examples: Examples = {
  'With a cover image': node('videoPlayer', { video, cover }, 'juice'),
  'Without a cover image': node('videoPlayer', { video }),
  'With a button for the full screen': node('videoPlayer', { video, cover, showExpandButton: true }),
  'With a button that opens a page': node('videoPlayer', {
    video,
    cover,
    showExpandButton: true,
    onTapExpand: openPageAction('/film?id=orange_juice'),
  }),
  'In a card': node('card', {
    styleOverrides: { padding: 0 },
    child: column([
      node('videoPlayer', { video, cover }),
      verticalSpace(8),
      note('Pressed this morning', { align: 'center' }),
      verticalSpace(8),
    ]),
  }),
  'With a button that closes the page': wholePage,
};
