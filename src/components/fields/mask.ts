import type { Formatter, TextWithCaret } from './formatWhileTyping';

interface MaskRule {
  /** For example "(##) ####-####". */
  readonly format: string;
  /**
   * A regular expression for each placeholder character of the format. `{"#": "[0-9]"}` means that "#" stands for a
   * digit.
   */
  readonly filter: Readonly<Record<string, string>>;
}

/**
 * Formats the text with the shortest mask that has enough room for it. Example: phone numbers have 8 or 9 digits, and
 * the position of the hyphen depends on the number of digits. So after each edit, the formatter removes the hyphen and
 * formats the digits again.
 */
export function createShortestFittingMaskFormatter(unsortedMasks: readonly Mask[]): Formatter {
  const masks = unsortedMasks.toSorted((one, other) => one.format.length - other.format.length);
  const longestMask = masks.at(-1) as Mask;
  return (now, previous) => {
    const previousMask = masks.find((mask) => mask.fitsStartOfFormat(previous.text));
    const edit = previousMask
      ? readEditOfMaskedText(previousMask, now, previous)
      : readUnformattedText(longestMask, now);
    const typedBeforeCaret = edit.keptBefore + shortenAddedText(edit, longestMask);
    const typedAfterCaret = edit.keptAfter;
    // The edit may have made the text too long for its previous mask, or short enough for a shorter mask.
    const typedLength = typedBeforeCaret.length + typedAfterCaret.length;
    const nextMask = masks.find(({ maxTypedLength }) => maxTypedLength >= typedLength) ?? longestMask;
    return nextMask.formatWithCaret(typedBeforeCaret, typedAfterCaret);
  };
}

/**
 * Cuts the text that an edit has added, so that the whole text fits into the mask. Example: the format "(##) #####-####"
 * has room for the 11 digits of a local number. From a pasted "+55 11 98765-4321", the 55 is dropped.
 */
function shortenAddedText({ keptBefore, added, keptAfter, beginsWithPlus }: MaskedEdit, mask: Mask): string {
  const room = Math.max(0, mask.maxTypedLength - keptBefore.length - keptAfter.length);
  if (added.length <= room) return added;
  // Autofill and pasted phone numbers often begin with characters that are already part of the format, such as the
  // country code.
  const withoutPrefix = added.startsWith(mask.fixedPrefix) ? added.slice(mask.fixedPrefix.length) : added;
  // If there are too many digits after a "+", the first ones are dropped, because they are the country code. Otherwise
  // the last ones are dropped.
  const excess = Math.max(0, withoutPrefix.length - room);
  return beginsWithPlus ? withoutPrefix.slice(excess) : withoutPrefix.slice(0, room);
}

/** An edit of a formatted text, without the fixed characters of the format. */
interface MaskedEdit {
  /** The characters before the added text. */
  readonly keptBefore: string;
  readonly added: string;
  /** The characters after the added text. */
  readonly keptAfter: string;
  /** Whether the added text began with "+", like a phone number with a country code. */
  readonly beginsWithPlus: boolean;
}

function readEditOfMaskedText(mask: Mask, now: TextWithCaret, before: TextWithCaret): MaskedEdit {
  const { from, to, added } = findTextChange(now, before);
  const edit = {
    keptBefore: mask.removeFixedCharacters(before.text, 0, from),
    added: mask.removeFixedAndDisallowedCharacters(added, from),
    keptAfter: mask.removeFixedCharacters(before.text, to),
    beginsWithPlus: initialPlusPattern.test(added),
  };
  const isDeletion = added === '' && to > from;
  const hasDeletedTypedCharacter = mask.removeFixedCharacters(before.text, from, to) !== '';
  if (!isDeletion || hasDeletedTypedCharacter) return edit;
  // The shopper has only deleted a fixed character, such as a hyphen. The mask adds it again, so the typed character
  // next to it is deleted instead.
  const isBackspace = now.caret < before.caret;
  return isBackspace
    ? { ...edit, keptBefore: edit.keptBefore.slice(0, -1) }
    : { ...edit, keptAfter: edit.keptAfter.slice(1) };
}

/**
 * Treats the whole text as newly typed. This is necessary if the previous text doesn't fit any mask: the edit can't be
 * found then by comparing the two texts.
 */
function readUnformattedText(mask: Mask, { text, caret }: TextWithCaret): MaskedEdit {
  const beforeCaret = text.slice(0, caret);
  return {
    keptBefore: '',
    added: mask.removeFixedAndDisallowedCharacters(beforeCaret, 0),
    keptAfter: mask.removeFixedAndDisallowedCharacters(text.slice(caret), caret),
    beginsWithPlus: initialPlusPattern.test(beforeCaret),
  };
}

const initialPlusPattern = /^\s*\+/;

/** Returns which part of the old text was replaced, and the text that replaced it. */
function findTextChange(now: TextWithCaret, before: TextWithCaret): { from: number; to: number; added: string } {
  const to = Math.max(0, before.text.length - (now.text.length - now.caret));
  let from = 0;
  while (from < Math.min(to, now.caret) && now.text[from] === before.text[from]) from++;
  return { from, to, added: now.text.slice(from, now.caret) };
}

export class Mask {
  readonly format: string;
  /** The positions in `format` where typed characters go. */
  private readonly placeholders: readonly number[];
  /** The fixed letters and digits at the beginning of the format, such as a country code. */
  readonly fixedPrefix: string;
  private readonly filters: ReadonlyMap<string, RegExp>;

  constructor({ format, filter }: MaskRule) {
    this.format = format;
    this.filters = new Map(Object.entries(filter).map(([place, pattern]) => [place, new RegExp(pattern)]));
    this.placeholders = Array.from(format, (_, index) => index).filter((index) => this.isPlaceholder(index));
    this.fixedPrefix = this.fixedCharactersFrom(0).replace(/\W/g, '');
  }

  /** How many characters the shopper can type. */
  get maxTypedLength(): number {
    return this.placeholders.length;
  }

  /** Whether the text has the format of this mask, or is the beginning of such a text. */
  fitsStartOfFormat(text: string): boolean {
    return text.length <= this.format.length && [...text].every((char, index) => this.isAllowedAt(char, index));
  }

  /**
   * Returns the characters between `from` and `to` that the shopper has typed, without the fixed characters of the
   * format.
   */
  removeFixedCharacters(text: string, from: number, to = text.length): string {
    return [...text.slice(from, to)].filter((_, index) => this.isPlaceholder(from + index)).join('');
  }

  /**
   * Filters a typed or pasted text that begins at `formatPosition`: returns the characters that fit the placeholders
   * from there on. Fixed characters of the format, such as a hyphen, are removed, because the format adds them itself.
   */
  removeFixedAndDisallowedCharacters(text: string, formatPosition: number): string {
    let allowed = '';
    let position = formatPosition;
    let rest = text;
    while (rest !== '') {
      const fixed = this.fixedCharactersFrom(position);
      position += fixed.length;
      if (rest.startsWith(fixed)) rest = rest.slice(fixed.length);
      const char = rest.charAt(0);
      rest = rest.slice(1);
      // The text may be longer than the format: it is shortened later.
      const isPastEnd = position >= this.format.length;
      if (isPastEnd ? this.fitsAnyPlaceholder(char) : this.isAllowedAt(char, position)) {
        allowed += char;
        position++;
      }
    }
    return allowed;
  }

  /** Returns the formatted text, with the caret after the last character of `beforeCaret`. */
  formatWithCaret(beforeCaret: string, afterCaret: string): TextWithCaret {
    if (beforeCaret + afterCaret === '') return { text: '', caret: 0 };
    const text = this.formatUpToNextPlaceholder(this.findFittingCharacters(beforeCaret + afterCaret));
    if (afterCaret === '') return { text, caret: text.length };
    const countBeforeCaret = this.findFittingCharacters(beforeCaret).length;
    const lastPlaceholderBeforeCaret = this.placeholders[countBeforeCaret - 1] ?? -1;
    return { text, caret: lastPlaceholderBeforeCaret + 1 };
  }

  /** Returns the characters that can fill the placeholders in turn. Other characters are skipped. */
  private findFittingCharacters(typed: string): readonly string[] {
    const fitting: string[] = [];
    for (const char of typed) {
      const placeholder = this.placeholders[fitting.length];
      if (placeholder !== undefined && this.isAllowedAt(char, placeholder)) fitting.push(char);
    }
    return fitting;
  }

  /** Fills the placeholders with characters. The text ends before the first placeholder that stays empty. */
  private formatUpToNextPlaceholder(characters: readonly string[]): string {
    const nextPlaceholder = this.placeholders[characters.length];
    const filled = [...this.format].slice(0, nextPlaceholder);
    for (const [index, char] of characters.entries()) filled[this.placeholders[index] as number] = char;
    // A space or hyphen at the end is only shown when the next character is typed.
    if (nextPlaceholder !== undefined && this.isSeparator(nextPlaceholder - 1)) filled.pop();
    return filled.join('');
  }

  private isSeparator(index: number): boolean {
    return !this.isPlaceholder(index) && /\W/.test(this.format.charAt(index));
  }

  private isPlaceholder(index: number): boolean {
    return this.filters.has(this.format.charAt(index));
  }

  private isAllowedAt(char: string, index: number): boolean {
    const place = this.format.charAt(index);
    return this.filters.get(place)?.test(char) ?? place === char;
  }

  private fitsAnyPlaceholder(char: string): boolean {
    return [...this.filters.values()].some((filter) => filter.test(char));
  }

  private fixedCharactersFrom(position: number): string {
    let end = position;
    while (end < this.format.length && !this.isPlaceholder(end)) end++;
    return this.format.slice(position, end);
  }
}
