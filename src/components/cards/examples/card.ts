/*
 * Describes the card for a gallery of examples: `about` is the introduction, and `examples` maps a
 * caption to one node or to several. The nodes are plain data built with the helpers of the sample
 * backend, so nothing is drawn here. Rows of values are produced by mapping over the names that a
 * property accepts, and these lists have to be kept in step with the card's definition by hand.
 */
import {
  between,
  type Examples,
  expanded,
  horizontalSpace,
  node,
  note,
  openPageAction,
  row,
  text,
  verticalSpace,
} from '../../../../sample-backend/nodes';

/**
 * Makes one row of equally spaced cards, one for each corner name, with the number as its text.
 * "radius4" gives "4". "none" is replaced by "0" first, as its last letter would otherwise be
 * shown. Only the last character is kept, so a name with two digits would lose the first.
 */
const corners = (...names: readonly string[]) =>
  row(
    between(
      horizontalSpace(12),
      names.map((cornerRadius) =>
        expanded(
          node('card', { cornerRadius, bottomPadding: 12, child: text(cornerRadius.replace('none', '0').slice(-1)) }),
        ),
      ),
    ),
  );

export const about =
  'A box with a shadow or a border. The whole card can react to a tap, and buttons inside it run only their own action.';

/**
 * The banner has no visible text: its empty space of 110 gives the card a height, and
 * `semanticLabel` gives it a name. The border examples use "elevation025" to keep the shadow
 * small, while the same value without a border, under "elevation", shows no shadow at all. The
 * custom shadow replaces the one of the elevation and becomes "0px 4px 12px 0px" plus its colour.
 * In the older form, `action` is read as `onPressed`, and "gray_200" is converted to a current
 * colour.
 */
export const examples: Examples = {
  'A card with content': node(
    'card',
    {
      child: row([
        node('image', { path: '/api/pictures/sparkling_water.svg', width: 56, height: 56 }),
        horizontalSpace(12),
        expanded(
          node('column', {
            crossAxisAlignment: 'start',
            children: [text('Sparkling water', { fontWeight: 'qx-font-weight-semibold' }), note('Bottle · 1 l')],
          }),
        ),
        horizontalSpace(12),
        node('button', { text: 'Add', size: 'small', onTap: { type: 'post', url: '/api/cart/add' } }),
      ]),
    },
    'plain',
  ),
  'A tap on the card opens the product, a tap on the button only adds it': node(
    'card',
    {
      onPressed: openPageAction('/product?id=beer'),
      child: row([
        node('image', { path: '/api/pictures/beer.svg', width: 56, height: 56 }),
        horizontalSpace(12),
        expanded(
          node('column', {
            crossAxisAlignment: 'start',
            children: [
              text('Lager from the harbour brewery, brewed slowly and kept cold', {
                fontWeight: 'qx-font-weight-semibold',
              }),
              note('6 cans · 330 ml each'),
            ],
          }),
        ),
        horizontalSpace(12),
        node('button', { text: 'Add', size: 'small', onTap: { type: 'post', url: '/api/cart/add' } }),
      ]),
    },
    'product',
  ),
  'With a header': node(
    'card',
    {
      header: node('header', {
        title: text('Order 4711', { fontWeight: 'qx-font-weight-semibold' }),
        info: text('On its way', { fontSize: 'qx-font-size-2', color: 'qx-color-semantic-success-text' }),
        background: 'qx-custom-surface-secondary',
        contentPadding: 16,
      }),
      child: text('Arrives between 18:40 and 18:55 at 12 Harbour Street.'),
    },
    'order',
  ),
  'With a background image': node(
    'card',
    {
      backgroundImage: '/api/pictures/banner_snacks.svg',
      onPressed: openPageAction('/category?id=snacks'),
      semanticLabel: 'Snacks for tonight',
      child: verticalSpace(110),
    },
    'banner',
  ),
  'Values of "border"': ['hairline', 'thin', 'thick', 'heavy'].map((border) =>
    node('card', {
      border,
      elevation: 'elevation025',
      bottomPadding: 12,
      styleOverrides: { borderColor: 'qx-color-brand-primary-basis' },
      child: text(`A ${border} border`),
    }),
  ),
  'Values of "cornerRadius"': [corners('none', 'radius1', 'radius2'), corners('radius4', 'radius6', 'radius8')],
  'Values of "elevation"': ['elevation025', 'elevation1', 'elevation2', 'elevation4', 'elevation6', 'elevation8'].map(
    (elevation) => node('card', { elevation, bottomPadding: 24, child: text(elevation) }),
  ),
  'A custom shadow and colours': node('card', {
    styleOverrides: {
      backgroundColor: 'qx-color-brand-accent-neutral-background',
      padding: 24,
      cornerRadius: 12,
      boxShadow: { color: 'qx-color-brand-primary-basis', blurRadius: 12, spreadRadius: 0, offset: { dx: 0, dy: 4 } },
    },
    child: text('Free delivery until Sunday'),
  }),
  'An older document: "backgroundColor" and "action"': node('card', {
    backgroundColor: 'gray_200',
    action: openPageAction('/cart'),
    child: text('Two products are waiting in your cart.'),
  }),
};
