import { convertDigits, removeInitialZero, toLatinDigits } from '../fields/digits';
import type { TextFormat } from '../fields/formatWhileTyping';
import { maxTypedAmount, parseTypedAmount } from './amountLimits';

/**
 * Formats a number field during typing. It only accepts whole numbers up to the largest one, and an empty field becomes
 * 0.
 */
export const amountFormat: TextFormat = {
  whileTyping(input, previousInput) {
    const now = convertDigits(input, toLatinDigits);
    // A text of one sign remains if a shopper selects the whole number and types a point or a minus. It counts as
    // empty.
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
