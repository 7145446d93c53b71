import { besideZero, plainDigits, withDigits } from '../fields/digits';
import type { Format } from '../fields/typing';
import { largest, typedAmount } from './limits';

/** How a number field writes what is typed: whole numbers up to the largest one, and never nothing at all. */
export const amountFormat: Format = {
  whileTyping(typed, before) {
    const now = withDigits(typed, plainDigits);
    // A point or a minus over the whole number has taken it away, too.
    if (/^[^\p{L}\p{N}]?$/u.test(now.text)) return { text: '0', caret: 1 };
    const number = typedAmount(now.text);
    if (number === undefined || number > largest) return before;
    const { text, caret } = besideZero(now, before);
    const written = text.trim().replace(/^0+(?=\d)/, '');
    return { text: written, caret: Math.max(0, written.length - (text.length - caret)) };
  },
  atTheEnd: (text) => text,
  takesPaste: true,
};
