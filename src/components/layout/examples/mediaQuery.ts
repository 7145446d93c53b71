import { chip, type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Keeps the texts in it from growing with the letter size that the shopper has set on the phone.';

export const examples: Examples = {
  'Texts keep their size whatever the phone says': node('mediaQuery', {
    child: chip('16:00 – 18:00'),
  }),
  'Texts grow a little': node('mediaQuery', {
    maxTextScaleFactor: 1.3,
    child: chip('16:00 – 18:00'),
  }),
  'Texts grow as the shopper wants': chip('16:00 – 18:00'),
};
