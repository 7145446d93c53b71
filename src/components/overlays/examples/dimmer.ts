/*
 * Supplies sample nodes that lay a dimmer over a picture, once for each intensity in both the dark
 * and the light colour.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

/** Returns a picture with a dimmer in front of it. */
const veil = (parameters: Readonly<Record<string, unknown>>) =>
  node('sizedBox', {
    width: 160,
    height: 90,
    child: node('stack', {
      fit: 'expand',
      children: [
        node('image', { path: '/api/pictures/banner_cold_drinks.svg', fill: 'fill', aspectRatio: 'rectangle1' }),
        node('column', { children: [node('dimmer', parameters)] }),
      ],
    }),
  });

const intensities = ['light', 'medium', 'intense', 'semi'];

export const about = 'A half-transparent layer that darkens or lightens what is behind it.';

/**
 * The dark row passes no colour and relies on the default, "dark". Four intensities in two colours
 * give eight pictures.
 */
export const examples: Examples = {
  Dark: node('wrap', { spacing: 8, runSpacing: 8, children: intensities.map((intensity) => veil({ intensity })) }),
  Light: node('wrap', {
    spacing: 8,
    runSpacing: 8,
    children: intensities.map((intensity) => veil({ color: 'light', intensity })),
  }),
};
