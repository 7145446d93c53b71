import { largest } from './limits';

export interface Typed {
  readonly text: string;
  /** Where the next digit goes. */
  readonly caret: number;
}

/**
 * What a number field holds after an edit: whole numbers up to the largest one, and never nothing at all. An edit that
 * leads to more changes nothing. A 0 that was there gives way to what is typed beside it.
 */
export function edited(before: string, { text, caret }: Typed): Typed {
  const old = before === '0' && text.slice(caret) === '0' ? 1 : 0;
  const kept = text.slice(0, text.length - old);
  const ahead = digitsOf(kept.slice(0, caret));
  const all = ahead + digitsOf(kept.slice(caret));
  const number = String(Number(all));
  if (Number(all) > largest) return { text: before, caret: before.length };
  return { text: number, caret: Math.max(0, ahead.length + number.length - all.length) };
}

function digitsOf(text: string): string {
  return text.replace(/\D/g, '');
}
