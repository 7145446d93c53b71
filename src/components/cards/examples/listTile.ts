/*
 * Sample documents for the `listTile` component, with its description given as a node, as a string
 * or not at all.
 */
import { type Examples, node, note, openPageAction } from '../../../../sample-backend/nodes';

export const about = 'A card for lists: an image or an icon, with a title and a description beside it.';

/**
 * "Breakfast in bed" passes `text` as a node, which is drawn by `NodeView`; "A long title" passes
 * a string, which the tile wraps in its own `Text`. "Surprise me" has no `text`, so nothing
 * follows its title. In the older sample, `boxBackground` keeps its name and only the value
 * `gray_200` is converted, while `action` turns into `onPressed`.
 */
export const examples: Examples = {
  'An image, a title and a description': node(
    'listTile',
    {
      title: 'Breakfast in bed',
      path: '/api/pictures/bread.svg',
      boxBackground: 'qx-color-brand-accent-warm-background',
      onPressed: openPageAction('/category?id=fresh'),
      text: note('Bread, eggs and juice before nine'),
    },
    'breakfast',
  ),
  'A long title': node('listTile', {
    title: 'Everything for an evening with friends on the balcony',
    path: '/api/pictures/chips.svg',
    boxBackground: 'qx-color-brand-accent-cold-background',
    text: 'Snacks, ice and cold drinks',
  }),
  'With an icon, and with neither image nor icon': [
    node('listTile', {
      title: 'Favourites',
      icon: { iconName: 'heart' },
      onPressed: openPageAction('/favourites'),
      text: 'What you order often',
      boxBackground: 'qx-color-neutral-20',
    }),
    node('listTile', { title: 'Surprise me', boxBackground: 'qx-color-neutral-20' }),
  ],
  'Another font size': node('listTile', {
    title: 'Tonight only',
    path: '/api/pictures/beer.svg',
    boxBackground: 'qx-color-neutral-20',
    styleOverrides: { titleFontSize: 'qx-font-size-5', titleFontWeight: 'qx-font-weight-medium' },
  }),
  'An older document: "boxBackground" and "action"': node('listTile', {
    title: 'Fresh fruit',
    path: '/api/pictures/apple.svg',
    boxBackground: 'gray_200',
    action: openPageAction('/category?id=fresh'),
  }),
};
