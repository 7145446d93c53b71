import type { TextWithCaret } from './formatWhileTyping';

/** Converts the digits of a text, for example from "٣" to "3". */
type DigitConversion = (text: string) => string;

/** Converts the digits of all scripts to Latin digits: "٣" to "3". */
export const toLatinDigits: DigitConversion = (text) =>
  text.replace(foreignDigitPattern, (digit) => String(findValueOfDigit(digit)));

/**
 * Returns the value of a digit of any script. In Unicode, the digits 0 to 9 of a script follow one another, so the
 * value of a digit is the number of digits directly before it.
 */
function findValueOfDigit(digit: string): number {
  const code = digit.codePointAt(0) ?? 0;
  let digitsBefore = 0;
  while (digitPattern.test(String.fromCodePoint(code - digitsBefore - 1))) digitsBefore++;
  // Unicode has several sets of mathematical digits (bold, sans-serif, …) directly after one another, each from 0 to 9.
  // So `digitsBefore` counts from the start of the first set, and the value of the digit is the remainder.
  return digitsBefore % 10;
}

const digitPattern = /\p{Nd}/u;
const foreignDigitPattern = /[^\P{Nd}0-9]/gu;

const keepDigits: DigitConversion = (text) => text;

/**
 * Replaces each non-Latin digit, such as "٣", with a character that no rule mentions. The result of a rule then tells
 * how the rule treats unknown characters.
 */
const replaceForeignDigits: DigitConversion = (text) => text.replace(foreignDigitPattern, '\ue000');

/**
 * Whether digits such as "٣" must be converted to Latin digits before a rule of a document is applied to the text. The
 * digits that a rule allows can't be read from its regular expression. So the rule is tried out with three versions of
 * the text: as typed, with Latin digits, and with an unknown character in place of each digit. `convertAndApplyRules`
 * converts the text with the given function, and returns the part that the rule allows.
 *
 * | The rule allows        | "٣" | "3" | unknown | Result for "٣"                 |
 * | ---------------------- | --- | --- | ------- | ------------------------------ |
 * | only "[0-9]"           | no  | yes | no      | true                           |
 * | only "\p{Nd}"          | yes | yes | no      | false                          |
 * | only "[٠-٩]"           | yes | no  | no      | false                          |
 * | everything but "[0-9]" | yes | no  | yes     | true, so that the rule applies |
 */
export function rulesNeedLatinDigits(
  text: string,
  convertAndApplyRules: (convert: DigitConversion) => string,
): boolean {
  if (toLatinDigits(text) === text) return false;
  const allowedAsTyped = convertAndApplyRules(keepDigits);
  const treatsDigitsAlike = toLatinDigits(allowedAsTyped) === toLatinDigits(convertAndApplyRules(toLatinDigits));
  const allowsTypedDigits = toLatinDigits(allowedAsTyped) !== allowedAsTyped;
  const allowsUnknownCharacter = convertAndApplyRules(replaceForeignDigits) === replaceForeignDigits(allowedAsTyped);
  const isMadeForTypedDigits = allowsTypedDigits && !allowsUnknownCharacter;
  return !treatsDigitsAlike && !isMadeForTypedDigits;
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
