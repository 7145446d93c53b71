import type { TextWithCaret } from './formatWhileTyping';

/** Changes how the digits of a text are written. */
type DigitConversion = (text: string) => string;

/** Converts the digits of all scripts to "0" to "9". */
export const toLatinDigits: DigitConversion = (text) =>
  text.replace(foreignDigitPattern, (digit) => {
    const code = digit.codePointAt(0) ?? 0;
    // The ten digits of a script follow each other in Unicode. Mathematical digits are several such rows without a gap.
    let value = 0;
    while (digitPattern.test(String.fromCodePoint(code - value - 1))) value++;
    return String(value % 10);
  });

const digitPattern = /\p{Nd}/u;
const foreignDigitPattern = /[^\P{Nd}0-9]/gu;

export const keepDigits: DigitConversion = (text) => text;
/** Replaces the digits of other scripts by a character that no rule mentions. */
const replaceForeignDigits: DigitConversion = (text) => text.replace(foreignDigitPattern, '\ue000');

/**
 * Decides how a text is passed to a rule of a document, such as "[0-9]". Digits of other scripts are converted to "0"
 * to "9", unless the rule treats both alike or names digits of other scripts itself, such as "[٠-٩]". `applyRule`
 * returns the part of the converted text that the rule allows.
 */
export function chooseDigitConversion(text: string, applyRule: (convert: DigitConversion) => string): DigitConversion {
  if (toLatinDigits(text) === text) return keepDigits;
  const resultAsTyped = applyRule(keepDigits);
  const treatsDigitsAlike = toLatinDigits(resultAsTyped) === toLatinDigits(applyRule(toLatinDigits));
  if (treatsDigitsAlike) return keepDigits;
  const allowsForeignDigits = toLatinDigits(resultAsTyped) !== resultAsTyped;
  // If the rule allows any character, such as ".", it also allows the one that replaces the digits.
  const allowsReplacement = replaceForeignDigits(resultAsTyped) === applyRule(replaceForeignDigits);
  return allowsForeignDigits && !allowsReplacement ? keepDigits : toLatinDigits;
}

export function convertDigits({ text, caret }: TextWithCaret, convert: DigitConversion): TextWithCaret {
  return { text: convert(text), caret: convert(text.slice(0, caret)).length };
}

/** Reads a whole number. "12.00" is 12, but "1.5" and "2 boxes" are not whole numbers. */
export function parseWholeNumber(text: string): number | undefined {
  const [, digits] = /^\s*(\d+)(?:[.,٫]0{0,2})?\s*$/.exec(toLatinDigits(text)) ?? [];
  return digits === undefined ? undefined : Number(digits);
}

/** Removes the "0" that was in the field when the shopper types another digit before or after it. */
export function removeInitialZero({ text, caret }: TextWithCaret, before: TextWithCaret): TextWithCaret {
  if (before.text !== '0') return { text, caret };
  const isZeroAfterCaret = text.slice(caret) === '0';
  if (isZeroAfterCaret) return { text: text.slice(0, caret), caret };
  const beginsWithZero = /^0\d/.test(text);
  return beginsWithZero ? { text: text.slice(1), caret: Math.max(0, caret - 1) } : { text, caret };
}
