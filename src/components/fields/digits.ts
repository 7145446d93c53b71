import type { TextWithCaret } from './formatWhileTyping';

/** How the digits of a text are written. */
type DigitConversion = (text: string) => string;

/** Digits of every script as "0" to "9". */
export const toLatinDigits: DigitConversion = (text) =>
  text.replace(foreignDigitPattern, (digit) => {
    const code = digit.codePointAt(0) ?? 0;
    // Each script has its ten in a row, and the signs for formulas several such rows.
    let value = 0;
    while (digitPattern.test(String.fromCodePoint(code - value - 1))) value++;
    return String(value % 10);
  });

const digitPattern = /\p{Nd}/u;
const foreignDigitPattern = /[^\P{Nd}0-9]/gu;

export const keepDigits: DigitConversion = (text) => text;
/** As signs that no rule knows. */
const replaceForeignDigits: DigitConversion = (text) => text.replace(foreignDigitPattern, '\ue000');

/**
 * How a rule wants the digits of a text. Those of every script are "0" to "9" to it, unless it makes no difference between
 * them or names others itself. `applyRule` gives what the rule leaves of the text.
 */
export function chooseDigitConversion(text: string, applyRule: (convert: DigitConversion) => string): DigitConversion {
  if (toLatinDigits(text) === text) return keepDigits;
  const typed = applyRule(keepDigits);
  if (toLatinDigits(typed) === toLatinDigits(applyRule(toLatinDigits))) return keepDigits;
  const namesThem = toLatinDigits(typed) !== typed && replaceForeignDigits(typed) !== applyRule(replaceForeignDigits);
  return namesThem ? keepDigits : toLatinDigits;
}

export function convertDigits({ text, caret }: TextWithCaret, convert: DigitConversion): TextWithCaret {
  return { text: convert(text), caret: convert(text.slice(0, caret)).length };
}

/** "12.00" is 12. "1.5" and "2 boxes" are none. */
export function parseWholeNumber(text: string): number | undefined {
  const [, digits] = /^\s*(\d+)(?:[.,٫]0{0,2})?\s*$/.exec(toLatinDigits(text)) ?? [];
  return digits === undefined ? undefined : Number(digits);
}

/** A 0 that was there gives way to what is typed beside it. */
export function removeInitialZero({ text, caret }: TextWithCaret, before: TextWithCaret): TextWithCaret {
  if (before.text !== '0') return { text, caret };
  if (text.slice(caret) === '0') return { text: text.slice(0, caret), caret };
  return /^0\d/.test(text) ? { text: text.slice(1), caret: Math.max(0, caret - 1) } : { text, caret };
}
