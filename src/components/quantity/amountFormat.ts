import { convertDigits, removeInitialZero, toLatinDigits } from '../fields/digits';
import type { TextFormat } from '../fields/formatWhileTyping';
import { maxTypedAmount, parseTypedAmount } from './amountLimits';

/**
 * Formats a number field during typing. Only whole numbers up to `maxTypedAmount` are accepted, and an empty field
 * becomes 0.
 */
export const amountFormat: TextFormat = {
  whileTyping(input, previousInput) {
    const current = convertDigits(input, toLatinDigits);
    // If a shopper selects the whole number and types a point or a minus, only this sign is left. It counts as an empty
    // field.
    if (/^[^\p{L}\p{N}]?$/u.test(current.text)) return { text: '0', caret: 1 };
    const number = parseTypedAmount(current.text);
    if (number === undefined || number > maxTypedAmount) return previousInput;
    const { text, caret } = removeInitialZero(current, previousInput);
    const withoutZeros = text.trim().replace(/^0+(?=\d)/, '');
    const charactersAfterCaret = text.length - caret;
    return { text: withoutZeros, caret: Math.max(0, withoutZeros.length - charactersAfterCaret) };
  },
  afterTyping: (text) => text,
  allowsPaste: true,
};
