import type { Typed } from './typing';

/** Digits of every script as "0" to "9". The text keeps its length, and so a caret its place. */
export function plainDigits(text: string): string {
  return text.replace(foreignDigits, (digit) => {
    const code = digit.charCodeAt(0);
    // Each script has its ten in a row.
    let value = 0;
    while (isDigit.test(String.fromCharCode(code - value - 1))) value++;
    return String(value);
  });
}

const isDigit = /\p{Nd}/u;
const foreignDigits = /[^\P{Nd}0-9\u{10000}-\u{10ffff}]/gu;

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
