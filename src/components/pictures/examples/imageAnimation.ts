/*
 * Supplies sample animations that all play the same asset and differ in repetition, direction and
 * frame.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

/** An animation in a coloured box, which shows the size of its frame. */
const animation = (parameters: object = {}, width = 160) =>
  node('container', {
    decoration: { color: 'qx-color-brand-primary-background', borderRadius: 12 },
    width,
    child: node('imageAnimation', { path: 'assets/splashscreen/Zuvo_logo.json', width, height: 160, ...parameters }),
  });

export const about = 'A Lottie animation.';

/**
 * In the last sample, 240 sets the width of both box and animation, and the height of 80 replaces
 * the helper's 160 because the parameters are spread last.
 */
export const examples: Examples = {
  'Plays once': animation(),
  Repeats: animation({ repeat: true }),
  'Plays forwards and backwards': animation({ repeat: true, reverse: true }),
  'Fills its frame': animation({ height: 80, fit: 'fill', repeat: true }, 240),
};
