import type { Formatter, TextWithCaret } from './formatWhileTyping';

interface MaskRule {
  /** "(##) ####-####" */
  readonly format: string;
  /** What may stand in the place of a character of the format: `{"#": "[0-9]"}`. */
  readonly filter: Readonly<Record<string, string>>;
}

/** Writes what is typed into the shortest of the masks that has room for it. */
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
      // Only fixed characters were deleted, which come back: the shopper means the one beside them.
      if (now.caret < before.caret) ahead = ahead.slice(0, -1);
      else behind = behind.slice(1);
    }
    const room = Math.max(0, largest.maxTypedLength - ahead.length - behind.length);
    // Numbers that are filled in whole often begin with what the format already has, such as the country's code.
    if (added.length > room && added.startsWith(largest.fixedPrefix)) added = added.slice(largest.fixedPrefix.length);
    // With a country's code for which the format has no places, it is the front that is too much.
    if (/^\s*\+/.test(edit.added) && added.length > room) added = added.slice(-room);
    ahead += added.slice(0, room);
    const fitting = masks.find(({ maxTypedLength }) => maxTypedLength >= ahead.length + behind.length) ?? largest;
    return fitting.formatWithCaret(ahead, behind);
  };
}

/** What was put between two places of the text before. */
function findTextChange(now: TextWithCaret, before: TextWithCaret): { from: number; to: number; added: string } {
  const to = Math.max(0, before.text.length - (now.text.length - now.caret));
  let from = 0;
  while (from < Math.min(to, now.caret) && now.text[from] === before.text[from]) from++;
  return { from, to, added: now.text.slice(from, now.caret) };
}

export class Mask {
  readonly format: string;
  /** How many characters can be typed into it. */
  readonly maxTypedLength: number;
  /** The letters and digits that it begins with. */
  readonly fixedPrefix: string;
  private readonly filters: ReadonlyMap<string, RegExp>;

  constructor({ format, filter }: MaskRule) {
    this.format = format;
    this.filters = new Map(Object.entries(filter).map(([place, pattern]) => [place, new RegExp(pattern)]));
    this.maxTypedLength = [...format].filter((char) => this.filters.has(char)).length;
    this.fixedPrefix = this.fixedCharactersFrom(0).replace(/\W/g, '');
  }

  /** Whether the text is written as this mask writes. */
  isFormatted(text: string): boolean {
    return text.length <= this.format.length && [...text].every((char, index) => this.isAllowedAt(char, index));
  }

  /** What the shopper typed of a text that the mask has written. */
  removeFixedCharacters(text: string, from: number, to = text.length): string {
    return [...text.slice(from, to)].filter((_, index) => this.isPlaceholder(from + index)).join('');
  }

  /** What is to be written of a text that comes in at a position. Fixed characters are passed over where they belong. */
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

  /** The caret stands behind the last character of `beforeCaret`. */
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
