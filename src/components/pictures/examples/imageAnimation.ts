import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'An animation in a frame.';

export const examples: Examples = {
  Once: node('container', {
    decoration: { color: 'qx-color-brand-primary-background', borderRadius: 12 },
    width: 160,
    child: node('imageAnimation', { path: 'assets/splashscreen/Zuvo_logo.json', width: 160, height: 160 }),
  }),
  'Again and again': node('container', {
    decoration: { color: 'qx-color-brand-primary-background', borderRadius: 12 },
    width: 160,
    child: node('imageAnimation', {
      path: 'assets/splashscreen/Zuvo_logo.json',
      width: 160,
      height: 160,
      repeat: true,
    }),
  }),
  'There and back, again and again': node('container', {
    decoration: { color: 'qx-color-brand-primary-background', borderRadius: 12 },
    width: 160,
    child: node('imageAnimation', {
      path: 'assets/splashscreen/Zuvo_logo.json',
      width: 160,
      height: 160,
      repeat: true,
      reverse: true,
    }),
  }),
  'Filling its frame': node('container', {
    decoration: { color: 'qx-color-brand-primary-background', borderRadius: 12 },
    width: 240,
    child: node('imageAnimation', {
      path: 'assets/splashscreen/Zuvo_logo.json',
      width: 240,
      height: 80,
      fit: 'fill',
      repeat: true,
    }),
  }),
};
