import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'Keeps the texts in it from growing with the letter size that the shopper has set on the phone.';

export const examples: Examples = {
  'Texts keep their size whatever the phone says': node('mediaQuery', {
    child: node('container', {
      padding: '12,6,12,6',
      decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
      child: text('16:00 – 18:00'),
    }),
  }),
  'Texts grow a little': node('mediaQuery', {
    maxTextScaleFactor: 1.3,
    child: node('container', {
      padding: '12,6,12,6',
      decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
      child: text('16:00 – 18:00'),
    }),
  }),
  'Texts grow as the shopper wants': node('container', {
    padding: '12,6,12,6',
    decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
    child: text('16:00 – 18:00'),
  }),
};
