import { type Examples, node } from '../../../../sample-backend/nodes';

/** In a frame that shows how much room it has. */
const animation = (parameters: object = {}, width = 160) =>
  node('container', {
    decoration: { color: 'qx-color-brand-primary-background', borderRadius: 12 },
    width,
    child: node('imageAnimation', { path: 'assets/splashscreen/Zuvo_logo.json', width, height: 160, ...parameters }),
  });

export const about = 'A Lottie animation.';

export const examples: Examples = {
  'Plays once': animation(),
  Repeats: animation({ repeat: true }),
  'Plays forwards and backwards': animation({ repeat: true, reverse: true }),
  'Fills its frame': animation({ height: 80, fit: 'fill', repeat: true }, 240),
};
