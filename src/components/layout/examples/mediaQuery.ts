/*
 * Repeats the same chip in three settings, so that only the limit differs: a `mediaQuery` without
 * a factor, one with 1.3, and no `mediaQuery`.
 */
import { chip, type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Limits how much its texts grow with the text size that the shopper has set on the phone.';

export const examples: Examples = {
  'The texts keep their size': node('mediaQuery', {
    child: chip('16:00 – 18:00'),
  }),
  'The texts grow up to 30%': node('mediaQuery', {
    maxTextScaleFactor: 1.3,
    child: chip('16:00 – 18:00'),
  }),
  'For comparison: a text without a limit': chip('16:00 – 18:00'),
};
