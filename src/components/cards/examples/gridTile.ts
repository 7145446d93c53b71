import { type Examples, expanded, gap, node, open, row } from '../../../../sample-backend/nodes';

export const about = 'A picture or an icon over its caption, for grids of categories and the like.';

export const examples: Examples = {
  'A picture over its caption': row(
    [
      expanded(
        node('gridTile', { text: 'Drinks', path: '/api/pictures/cola.svg', onPressed: open('/category?id=drinks') }),
      ),
      gap(12),
      expanded(
        node('gridTile', {
          text: 'Beer & wine',
          path: '/api/pictures/red_wine.svg',
          onPressed: open('/category?id=beer-wine'),
        }),
      ),
    ],
    { crossAxisAlignment: 'stretch' },
  ),
  'An icon, and nothing at all': row(
    [
      expanded(
        node('gridTile', {
          text: 'Offers',
          icon: { iconName: 'tag' },
          onPressed: open('/offers'),
          styleOverrides: { padding: 'qx-space-8' },
        }),
      ),
      gap(12),
      expanded(node('gridTile', { text: 'Soon' })),
    ],
    { crossAxisAlignment: 'stretch' },
  ),
  'A long caption': row(
    [
      expanded(
        node('gridTile', { text: 'Everything for the barbecue in the park', path: '/api/pictures/beer_can.svg' }),
      ),
      gap(12),
      expanded(node('gridTile', { text: 'Ice', path: '/api/pictures/ice.svg' })),
    ],
    { crossAxisAlignment: 'stretch' },
  ),
  'Colours and corners of its own; rounded below the picture too': row(
    [
      expanded(
        node('gridTile', {
          text: 'Snacks',
          path: '/api/pictures/chips.svg',
          onPressed: open('/category?id=snacks'),
          styleOverrides: {
            round: 24,
            stack: false,
            background: false,
            backgroundColor: 'qx-color-brand-accent-warm-background',
          },
        }),
      ),
      gap(12),
      expanded(
        node('gridTile', {
          text: 'Fresh',
          icon: { iconName: 'heart' },
          onPressed: open('/category?id=fresh'),
          styleOverrides: {
            padding: 'qx-space-10',
            backgroundColor: 'qx-color-semantic-success-background',
            iconColor: 'qx-color-semantic-success-text',
            textAreaColor: 'qx-color-semantic-success-background',
          },
        }),
      ),
    ],
    { crossAxisAlignment: 'stretch' },
  ),
  'In a place of its own height': node('sizedBox', {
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
          action: open('/product?id=coffee'),
        }),
      ),
      gap(12),
      node('spacer'),
    ],
    { crossAxisAlignment: 'stretch' },
  ),
};
