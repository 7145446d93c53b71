/*
 * Supplies sample images that cover sizes, ratios, fill modes, sources, animations, a failed load
 * and an older document. Pictures come from paths on the host, from assets of the app, and from a
 * small inline picture that needs no request. Rows start with a plain image node and continue with
 * a helper that adds the gap.
 */
import { type Examples, node, row } from '../../../../sample-backend/nodes';

/** A picture whose data is part of the document. */
const inline =
  'base64;iVBORw0KGgoAAAANSUhEUgAAAAwAAAAIAgMAAACwivZiAAAACVBMVEWP0U//87BMmiqdzEV1AAAAHElEQVR42mNYtWoVAwiuENFiWBEKxUA2WHTVKgCt+Aq/alKv5AAAAABJRU5ErkJggg==';

/**
 * Wraps an image in left padding for use as the second or a later item of a row. The parameters go
 * to the image, not to the padding.
 */
const beside = (parameters: object) =>
  node('padding', { paddingLeft: 'qx-space-4', child: node('image', { ...parameters }) });

export const about =
  "An image. Its frame has the final size before the image has loaded, so that the page doesn't jump.";

/**
 * For the custom ratio, "3:1" is split into 3 and 1, which gives a width of 3 times the height.
 * The animation is recognised by the ending ".json" of the outer "path"; the "path" inside
 * "animation" is ignored, but "repeat", "width" and "height" there take effect. In the last
 * sample, "cover" is converted to the fill value "fill", and "imageView" is registered as the same
 * component as "image".
 */
export const examples: Examples = {
  'With a given size': row([
    node('image', { path: '/api/pictures/milk.svg', width: 96, height: 96, semanticLabel: 'Fresh milk, 1 l' }),
    beside({ path: '/api/pictures/bread.svg', width: 96, height: 96 }),
    beside({ path: '/api/pictures/apple.svg', width: 64, height: 64 }),
  ]),
  'A banner in 16:9 that fills its frame': node('image', {
    path: '/api/pictures/banner_cold_drinks.svg',
    aspectRatio: 'rectangle2',
    fill: 'fill',
    semanticLabel: 'Cold drinks in 30 minutes',
  }),
  'A custom ratio': node('image', {
    path: '/api/pictures/banner_delivery.svg',
    customAspectRatioValue: '3:1',
    fill: 'fill',
  }),
  'A square frame that shows the whole image': node('sizedBox', {
    width: 160,
    height: 160,
    child: node('image', { path: '/api/pictures/bananas.svg', aspectRatio: 'square' }),
  }),
  'Values of "fill": fit, fill, stretch and tile': row([
    node('image', { path: '/api/pictures/banner_snacks.svg', fill: 'fit', width: 72, height: 72 }),
    beside({ path: '/api/pictures/banner_snacks.svg', fill: 'fill', width: 72, height: 72 }),
    beside({ path: inline, fill: 'stretch', width: 72, height: 72 }),
    beside({ path: inline, fill: 'tile', width: 72, height: 72 }),
  ]),
  'Values of "fill": fitHeight, fitWidth and scaleDown': row([
    node('image', { path: '/api/pictures/banner_snacks.svg', fill: 'fitHeight', width: 72, height: 72 }),
    beside({ path: '/api/pictures/banner_snacks.svg', fill: 'fitWidth', width: 72, height: 72 }),
    beside({ path: '/api/pictures/banner_snacks.svg', fill: 'scaleDown', width: 72, height: 72 }),
  ]),
  'An image of the app, and one inside the document': row([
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
  "An image that can't be loaded": node('image', { path: '/api/pictures/sold_out.svg', width: 96, height: 96 }),
  'An older document: "fit" instead of "fill"': node('imageView', {
    path: '/api/pictures/banner_groceries.svg',
    fit: 'cover',
    height: 120,
  }),
};
