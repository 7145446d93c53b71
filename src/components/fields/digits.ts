import type { TextWithCaret } from './formatWhileTyping';

/** Changes how the digits of a text are written. */
type DigitConversion = (text: string) => string;

/** Converts the digits of all scripts to Latin digits: "٣" to "3". */
export const toLatinDigits: DigitConversion = (text) =>
  text.replace(foreignDigitPattern, (digit) => {
    const code = digit.codePointAt(0) ?? 0;
    // In Unicode, the digits 0 to 9 of a script follow one another, so the number of digits directly before this one is
    // its value. The mathematical digits are several rows of 0 to 9 without a gap, hence the `% 10`.
    let value = 0;
    while (digitPattern.test(String.fromCodePoint(code - value - 1))) value++;
    return String(value % 10);
  });

const digitPattern = /\p{Nd}/u;
const foreignDigitPattern = /[^\P{Nd}0-9]/gu;

export const keepDigits: DigitConversion = (text) => text;
/** Replaces non-Latin digits, such as "٣", with a private-use character that no rule mentions. */
const replaceForeignDigits: DigitConversion = (text) => text.replace(foreignDigitPattern, '\ue000');

/**
 * Chooses whether the digits of a text are converted to Latin digits before a rule of a document is applied to the
 * text. Rules can't be asked which digits they allow, so they are tried out: `applyRule` converts the text with the
 * given function, and returns the part that the rule allows. Examples for the text "٣", which means 3:
 * - "[0-9]" only allows Latin digits, so the text is converted.
 * - "\p{Nd}" allows the digits of all scripts, and "[٠-٩]" only Arabic ones, so the text stays as it is.
 * - A rule that removes "[0-9]" would keep "٣". The text is converted, so that the digit is removed.
 */
export function chooseDigitConversion(text: string, applyRule: (convert: DigitConversion) => string): DigitConversion {
  if (toLatinDigits(text) === text) return keepDigits;
  const allowedAsTyped = applyRule(keepDigits);
  const allowedAsLatin = applyRule(toLatinDigits);
  // The rule treats "٣" and "3" alike, so the digits stay as typed. For example, "\p{Nd}" allows both.
  if (toLatinDigits(allowedAsTyped) === toLatinDigits(allowedAsLatin)) return keepDigits;
  // If the rule allows "3" but not "٣", the digits are converted. For example, "[0-9]" only allows Latin digits.
  const allowsForeignDigits = toLatinDigits(allowedAsTyped) !== allowedAsTyped;
  if (!allowsForeignDigits) return toLatinDigits;
  // The rule allows "٣" but not "3". Either it only allows Arabic digits, or it forbids "[0-9]" and allows all other
  // characters. To find out which, "٣" is replaced with a character that isn't a digit: only a rule of the second kind
  // allows this character.
  const allowsAnyCharacter = applyRule(replaceForeignDigits) === replaceForeignDigits(allowedAsTyped);
  return allowsAnyCharacter ? toLatinDigits : keepDigits;
}

export function convertDigits({ text, caret }: TextWithCaret, convert: DigitConversion): TextWithCaret {
  return { text: convert(text), caret: convert(text.slice(0, caret)).length };
}

/** Reads a whole number. "12.00" is 12, but "1.5" and "2 boxes" are not whole numbers. */
export function parseWholeNumber(text: string): number | undefined {
  const [, digits] = /^\s*(\d+)(?:[.,٫]0{0,2})?\s*$/.exec(toLatinDigits(text)) ?? [];
  return digits === undefined ? undefined : Number(digits);
}

/** If the field contained only "0", removes this "0" when the shopper types another digit before or after it. */
export function removeInitialZero({ text, caret }: TextWithCaret, before: TextWithCaret): TextWithCaret {
  if (before.text !== '0') return { text, caret };
  const isZeroAfterCaret = text.slice(caret) === '0';
  if (isZeroAfterCaret) return { text: text.slice(0, caret), caret };
  const beginsWithZero = /^0\d/.test(text);
  return beginsWithZero ? { text: text.slice(1), caret: Math.max(0, caret - 1) } : { text, caret };
}
