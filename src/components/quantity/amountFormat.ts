import { convertDigits, removeInitialZero, toLatinDigits } from '../fields/digits';
import type { TextFormat } from '../fields/formatWhileTyping';
import { maxTypedAmount, parseTypedAmount } from './amountLimits';

/** How a number field writes what is typed: whole numbers up to the largest one, and never nothing at all. */
export const amountFormat: TextFormat = {
  whileTyping(input, previousInput) {
    const now = convertDigits(input, toLatinDigits);
    // A point or a minus over the whole number has taken it away, too.
    if (/^[^\p{L}\p{N}]?$/u.test(now.text)) return { text: '0', caret: 1 };
    const number = parseTypedAmount(now.text);
    if (number === undefined || number > maxTypedAmount) return previousInput;
    const { text, caret } = removeInitialZero(now, previousInput);
    const written = text.trim().replace(/^0+(?=\d)/, '');
    return { text: written, caret: Math.max(0, written.length - (text.length - caret)) };
  },
  afterTyping: (text) => text,
  allowsPaste: true,
};
