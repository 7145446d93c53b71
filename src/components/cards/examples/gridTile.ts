/*
 * Sample documents for the `gridTile` component, as plain node data that nothing here renders.
 * Most samples put two tiles side by side through `tiles`, so that differing content can be
 * compared in one row.
 */
import { type Examples, expanded, horizontalSpace, node, openPageAction, row } from '../../../../sample-backend/nodes';

/**
 * Stretching across the row gives both tiles the height of the taller one, which matters when only
 * one caption wraps. The parameters are typed as `object`, so the compiler doesn't check property
 * names here: a misspelt one goes unnoticed.
 */
const tiles = (first: object, second: object) =>
  row([expanded(node('gridTile', { ...first })), horizontalSpace(12), expanded(node('gridTile', { ...second }))], {
    crossAxisAlignment: 'stretch',
  });

export const about = 'An image or an icon above a caption. Use it for grids, such as the categories of a shop.';

/**
 * The samples cover the branches of the tile's view. "Snacks" sets `background: false`, so its
 * caption gets no colour, while `backgroundColor` still fills the area of the picture. "Fresh"
 * sets `iconColor`, which takes precedence over the colour that `visibleIconColor` would choose.
 * The older sample must keep its old names: `action` becomes `onPressed`, and `gray_200` is
 * converted into `styleOverrides.backgroundColor`.
 */
export const examples: Examples = {
  'An image above a caption': tiles(
    { text: 'Drinks', path: '/api/pictures/cola.svg', onPressed: openPageAction('/category?id=drinks') },
    { text: 'Beer & wine', path: '/api/pictures/red_wine.svg', onPressed: openPageAction('/category?id=beer-wine') },
  ),
  'With an icon, and with neither image nor icon': tiles(
    {
      text: 'Offers',
      icon: { iconName: 'tag' },
      onPressed: openPageAction('/offers'),
      styleOverrides: { padding: 'qx-space-8' },
    },
    { text: 'Soon' },
  ),
  'A long caption': tiles(
    { text: 'Everything for the barbecue in the park', path: '/api/pictures/beer_can.svg' },
    { text: 'Ice', path: '/api/pictures/ice.svg' },
  ),
  'Custom colours and corners': tiles(
    {
      text: 'Snacks',
      path: '/api/pictures/chips.svg',
      onPressed: openPageAction('/category?id=snacks'),
      styleOverrides: {
        round: 24,
        stack: false,
        background: false,
        backgroundColor: 'qx-color-brand-accent-warm-background',
      },
    },
    {
      text: 'Fresh',
      icon: { iconName: 'heart' },
      onPressed: openPageAction('/category?id=fresh'),
      styleOverrides: {
        padding: 'qx-space-10',
        backgroundColor: 'qx-color-semantic-success-background',
        iconColor: 'qx-color-semantic-success-text',
        textAreaColor: 'qx-color-semantic-success-background',
      },
    },
  ),
  'With a given height': node('sizedBox', {
    height: 140,
    child: node('gridTile', { text: 'Breakfast', path: '/api/pictures/bread.svg' }),
  }),
  'An older document: "boxBackground" and "action"': row(
    [
      expanded(
        node('gridTile', {
          text: 'Coffee',
          path: '/api/pictures/coffee.svg',
          boxBackground: 'gray_200',
          action: openPageAction('/product?id=coffee'),
        }),
      ),
      horizontalSpace(12),
      node('spacer'),
    ],
    { crossAxisAlignment: 'stretch' },
  ),
};
