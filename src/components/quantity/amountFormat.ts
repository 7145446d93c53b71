import { convertDigits, removeInitialZero, toLatinDigits } from '../fields/digits';
import type { TextFormat, TextWithCaret } from '../fields/formatWhileTyping';
import { maxTypedAmount, parseTypedAmount } from './amountLimits';

/** Formats a number field during typing. The text isn't changed when the shopper leaves the field. */
export const amountFormat: TextFormat = {
  whileTyping: correctAmountWhileTyping,
  afterTyping: (text) => text,
  allowsPaste: true,
};

/** Allows only whole numbers up to `maxTypedAmount`. An empty field becomes 0, and any other edit is undone. */
function correctAmountWhileTyping(now: TextWithCaret, before: TextWithCaret): TextWithCaret {
  // An empty field shows "0". If a shopper types "5" before this zero, the field contains "50", but the shopper means
  // 5.
  const typed = removeInitialZero(convertDigits(now, toLatinDigits), before);
  // If a shopper selects all digits and types "." or "-", the field contains only that character. Such a field counts
  // as empty.
  const isEmptyOrSign = /^[^\p{L}\p{N}]?$/u.test(typed.text);
  if (isEmptyOrSign) return { text: '0', caret: 1 };
  const number = parseTypedAmount(typed.text);
  const isAllowed = number !== undefined && number <= maxTypedAmount;
  return isAllowed ? removeSpacesAndLeadingZeros(typed) : before;
}

/** Turns a pasted " 007" into "7". The caret keeps its distance from the end of the text. */
function removeSpacesAndLeadingZeros({ text, caret }: TextWithCaret): TextWithCaret {
  const shortened = text.trim().replace(/^0+(?=\d)/, '');
  const charactersAfterCaret = text.length - caret;
  return { text: shortened, caret: Math.max(0, shortened.length - charactersAfterCaret) };
}
