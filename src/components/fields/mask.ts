import type { Formatter, TextWithCaret } from './formatWhileTyping';

interface MaskRule {
  /** For example "(##) ####-####". */
  readonly format: string;
  /**
   * The characters that are allowed in place of a character of the format, as a regular expression: `{"#": "[0-9]"}`.
   */
  readonly filter: Readonly<Record<string, string>>;
}

/** Formats the text with the shortest of several masks that has enough room. */
export function createShortestFittingMaskFormatter(unsortedMasks: readonly Mask[]): Formatter {
  const masks = unsortedMasks.toSorted((one, other) => one.format.length - other.format.length);
  const largest = masks.at(-1) as Mask;
  return (now, before) => {
    const old = masks.find((mask) => mask.isFormatted(before.text));
    const edit = old ? findTextChange(now, before) : { from: 0, to: 0, added: now.text.slice(0, now.caret) };
    const mask = old ?? largest;
    let behind = old
      ? mask.removeFixedCharacters(before.text, edit.to)
      : mask.keepAllowedCharacters(now.text.slice(now.caret), now.caret);
    let ahead = old ? mask.removeFixedCharacters(before.text, 0, edit.from) : '';
    let added = mask.keepAllowedCharacters(edit.added, edit.from);
    const isDeletion = old && edit.added === '' && edit.to > edit.from;
    if (isDeletion && mask.removeFixedCharacters(before.text, edit.from, edit.to) === '') {
      // The shopper has only deleted a fixed character, such as a hyphen, which comes back. So the typed character next
      // to it is deleted.
      if (now.caret < before.caret) ahead = ahead.slice(0, -1);
      else behind = behind.slice(1);
    }
    const room = Math.max(0, largest.maxTypedLength - ahead.length - behind.length);
    // Autofill and pasted phone numbers often begin with characters that are already part of the format, such as the
    // country code.
    if (added.length > room && added.startsWith(largest.fixedPrefix)) added = added.slice(largest.fixedPrefix.length);
    // If the format has no room for a country code, the first digits are dropped instead of the last.
    if (/^\s*\+/.test(edit.added) && added.length > room) added = added.slice(-room);
    ahead += added.slice(0, room);
    const fitting = masks.find(({ maxTypedLength }) => maxTypedLength >= ahead.length + behind.length) ?? largest;
    return fitting.formatWithCaret(ahead, behind);
  };
}

/** Returns which part of the old text was replaced, and the text that replaced it. */
function findTextChange(now: TextWithCaret, before: TextWithCaret): { from: number; to: number; added: string } {
  const to = Math.max(0, before.text.length - (now.text.length - now.caret));
  let from = 0;
  while (from < Math.min(to, now.caret) && now.text[from] === before.text[from]) from++;
  return { from, to, added: now.text.slice(from, now.caret) };
}

export class Mask {
  readonly format: string;
  /** How many characters the shopper can type. */
  readonly maxTypedLength: number;
  /** The fixed letters and digits at the beginning of the format, such as a country code. */
  readonly fixedPrefix: string;
  private readonly filters: ReadonlyMap<string, RegExp>;

  constructor({ format, filter }: MaskRule) {
    this.format = format;
    this.filters = new Map(Object.entries(filter).map(([place, pattern]) => [place, new RegExp(pattern)]));
    this.maxTypedLength = [...format].filter((char) => this.filters.has(char)).length;
    this.fixedPrefix = this.fixedCharactersFrom(0).replace(/\W/g, '');
  }

  /** Whether the text has the format of this mask. It can be incomplete. */
  isFormatted(text: string): boolean {
    return text.length <= this.format.length && [...text].every((char, index) => this.isAllowedAt(char, index));
  }

  /** Returns only the characters that the shopper has typed, from a part of a formatted text. */
  removeFixedCharacters(text: string, from: number, to = text.length): string {
    return [...text.slice(from, to)].filter((_, index) => this.isPlaceholder(from + index)).join('');
  }

  /**
   * Returns the characters of an added text that the mask allows from this position on. Fixed characters of the format
   * are skipped if they are in the right place.
   */
  keepAllowedCharacters(text: string, position: number): string {
    let typed = '';
    let at = position;
    for (let index = 0; index < text.length; ) {
      const fixed = this.fixedCharactersFrom(at);
      at += fixed.length;
      if (fixed && text.startsWith(fixed, index)) {
        index += fixed.length;
        continue;
      }
      const char = text.charAt(index++);
      const isPast = at >= this.format.length;
      if (isPast ? this.isAllowedAnywhere(char) : this.isAllowedAt(char, at)) {
        typed += char;
        at++;
      }
    }
    return typed;
  }

  /** Returns the formatted text, with the caret after the last character of `beforeCaret`. */
  formatWithCaret(beforeCaret: string, afterCaret: string): TextWithCaret {
    const typed = beforeCaret + afterCaret;
    let text = '';
    let next = 0;
    let caret = 0;
    for (const [index, char] of [...this.format].entries()) {
      if (!this.isPlaceholder(index)) {
        text += char;
        continue;
      }
      while (next < typed.length && !this.isAllowedAt(typed.charAt(next), index)) next++;
      if (next >= typed.length) {
        const isOpen = index > 0 && !this.isPlaceholder(index - 1) && /\W$/.test(text);
        text = isOpen ? text.slice(0, -1) : text;
        break;
      }
      text += typed.charAt(next++);
      if (next <= beforeCaret.length) caret = text.length;
    }
    if (next === 0 || typed === '') return { text: '', caret: 0 };
    return { text, caret: afterCaret ? caret : text.length };
  }

  private isPlaceholder(index: number): boolean {
    return this.filters.has(this.format.charAt(index));
  }

  private isAllowedAt(char: string, index: number): boolean {
    const place = this.format.charAt(index);
    return this.filters.get(place)?.test(char) ?? place === char;
  }

  private isAllowedAnywhere(char: string): boolean {
    return [...this.filters.values()].some((filter) => filter.test(char));
  }

  private fixedCharactersFrom(position: number): string {
    let end = position;
    while (end < this.format.length && !this.isPlaceholder(end)) end++;
    return this.format.slice(position, end);
  }
}
