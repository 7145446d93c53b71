import type { Typed } from './typing';

/** How the digits of a text are written. */
type Writing = (text: string) => string;

/** Digits of every script as "0" to "9". */
export const plainDigits: Writing = (text) =>
  text.replace(foreignDigits, (digit) => {
    const code = digit.codePointAt(0) ?? 0;
    // Each script has its ten in a row, and the signs for formulas several such rows.
    let value = 0;
    while (isDigit.test(String.fromCodePoint(code - value - 1))) value++;
    return String(value % 10);
  });

const isDigit = /\p{Nd}/u;
const foreignDigits = /[^\P{Nd}0-9]/gu;

export const asTyped: Writing = (text) => text;
/** As signs that no rule knows. */
const asSigns: Writing = (text) => text.replace(foreignDigits, '\ue000');

/**
 * How a rule wants the digits of a text. Those of every script are "0" to "9" to it, unless it makes no difference between
 * them or names others itself. `pass` gives what the rule leaves of the text.
 */
export function digitsFor(text: string, pass: (write: Writing) => string): Writing {
  if (plainDigits(text) === text) return asTyped;
  const typed = pass(asTyped);
  if (plainDigits(typed) === plainDigits(pass(plainDigits))) return asTyped;
  const namesThem = plainDigits(typed) !== typed && asSigns(typed) !== pass(asSigns);
  return namesThem ? asTyped : plainDigits;
}

export function withDigits({ text, caret }: Typed, write: Writing): Typed {
  return { text: write(text), caret: write(text.slice(0, caret)).length };
}

/** "12.00" is 12. "1.5" and "2 boxes" are none. */
export function wholeNumber(text: string): number | undefined {
  const [, digits] = /^\s*(\d+)(?:[.,٫]0{0,2})?\s*$/.exec(plainDigits(text)) ?? [];
  return digits === undefined ? undefined : Number(digits);
}

/** A 0 that was there gives way to what is typed beside it. */
export function besideZero({ text, caret }: Typed, before: Typed): Typed {
  if (before.text !== '0') return { text, caret };
  if (text.slice(caret) === '0') return { text: text.slice(0, caret), caret };
  return /^0\d/.test(text) ? { text: text.slice(1), caret: Math.max(0, caret - 1) } : { text, caret };
}
