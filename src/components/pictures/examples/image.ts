import { type Examples, node, row } from '../../../../sample-backend/nodes';

/** A picture within the document itself. */
const inline =
  'base64;iVBORw0KGgoAAAANSUhEUgAAAAwAAAAIAgMAAACwivZiAAAACVBMVEWP0U//87BMmiqdzEV1AAAAHElEQVR42mNYtWoVAwiuENFiWBEKxUA2WHTVKgCt+Aq/alKv5AAAAABJRU5ErkJggg==';

const beside = (parameters: object) =>
  node('padding', { paddingLeft: 'qx-space-4', child: node('image', { ...parameters }) });

export const about =
  'A picture in a frame that has its size from the start, so that nothing moves when the picture comes.';

export const examples: Examples = {
  'A product in a fixed size': row([
    node('image', { path: '/api/pictures/milk.svg', width: 96, height: 96, semanticLabel: 'Fresh milk, 1 l' }),
    beside({ path: '/api/pictures/bread.svg', width: 96, height: 96 }),
    beside({ path: '/api/pictures/apple.svg', width: 64, height: 64 }),
  ]),
  'A banner, 16:9, filling its frame': node('image', {
    path: '/api/pictures/banner_cold_drinks.svg',
    aspectRatio: 'rectangle2',
    fill: 'fill',
    semanticLabel: 'Cold drinks in 30 minutes',
  }),
  'A ratio of its own, 3:1': node('image', {
    path: '/api/pictures/banner_delivery.svg',
    customAspectRatioValue: '3:1',
    fill: 'fill',
  }),
  'Square, whole picture': node('sizedBox', {
    width: 160,
    height: 160,
    child: node('image', { path: '/api/pictures/bananas.svg', aspectRatio: 'square' }),
  }),
  'Fills: fit, fill, stretch, tile': row([
    node('image', { path: '/api/pictures/banner_snacks.svg', fill: 'fit', width: 72, height: 72 }),
    beside({ path: '/api/pictures/banner_snacks.svg', fill: 'fill', width: 72, height: 72 }),
    beside({ path: inline, fill: 'stretch', width: 72, height: 72 }),
    beside({ path: inline, fill: 'tile', width: 72, height: 72 }),
  ]),
  'Fills: fitHeight, fitWidth, scaleDown': row([
    node('image', { path: '/api/pictures/banner_snacks.svg', fill: 'fitHeight', width: 72, height: 72 }),
    beside({ path: '/api/pictures/banner_snacks.svg', fill: 'fitWidth', width: 72, height: 72 }),
    beside({ path: '/api/pictures/banner_snacks.svg', fill: 'scaleDown', width: 72, height: 72 }),
  ]),
  'Bundled, and within the text itself': row([
    node('image', {
      path: 'assets/empty_states/empty_state_connection.svg',
      package: 'trelliq_zuvo',
      width: 96,
      height: 96,
    }),
    beside({ path: inline, width: 96, height: 96 }),
  ]),
  'An animation': node('container', {
    decoration: { color: 'qx-color-brand-primary-background', borderRadius: 12 },
    width: 160,
    child: node('image', {
      path: 'assets/splashscreen/Zuvo_logo.json',
      animation: {
        type: 'imageAnimation',
        path: 'assets/splashscreen/Zuvo_logo.json',
        repeat: true,
        width: 160,
        height: 160,
      },
    }),
  }),
  "A picture that can't be loaded": node('image', { path: '/api/pictures/sold_out.svg', width: 96, height: 96 }),
  'Older form: "fit" in place of "fill"': node('imageView', {
    path: '/api/pictures/banner_groceries.svg',
    fit: 'cover',
    height: 120,
  }),
};
