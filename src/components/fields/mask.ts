import type { Formatter, TextWithCaret } from './formatWhileTyping';

interface MaskRule {
  /** For example "(##) ####-####". */
  readonly format: string;
  /**
   * The placeholder characters of the format, each with a regular expression for the characters that can be typed in
   * its place: `{"#": "[0-9]"}`.
   */
  readonly filter: Readonly<Record<string, string>>;
}

/** Formats the text with the shortest of several masks that has enough room. */
export function createShortestFittingMaskFormatter(unsortedMasks: readonly Mask[]): Formatter {
  const masks = unsortedMasks.toSorted((one, other) => one.format.length - other.format.length);
  const largest = masks.at(-1) as Mask;
  return (now, before) => {
    const oldMask = masks.find((mask) => mask.fitsStartOfFormat(before.text));
    const edit = oldMask ? readEditOfMaskedText(oldMask, now, before) : readUnformattedText(largest, now);
    const { ahead, behind } = edit;
    const room = Math.max(0, largest.maxTypedLength - ahead.length - behind.length);
    const beforeCaret = ahead + shortenAddedText(edit, room, largest.fixedPrefix);
    const typedLength = beforeCaret.length + behind.length;
    const shortestMask = masks.find(({ maxTypedLength }) => maxTypedLength >= typedLength) ?? largest;
    return shortestMask.formatWithCaret(beforeCaret, behind);
  };
}

/** Shortens the text that an edit has added to the characters for which the format has room. */
function shortenAddedText({ added, hasCountryCode }: MaskedEdit, room: number, fixedPrefix: string): string {
  if (added.length <= room) return added;
  // Autofill and pasted phone numbers often begin with characters that are already part of the format, such as the
  // country code.
  const withoutPrefix = added.startsWith(fixedPrefix) ? added.slice(fixedPrefix.length) : added;
  // If the format has no room for a country code, the first digits are dropped instead of the last.
  const excess = Math.max(0, withoutPrefix.length - room);
  return hasCountryCode ? withoutPrefix.slice(excess) : withoutPrefix.slice(0, room);
}

/** An edit of a formatted text, without the fixed characters of the format. */
interface MaskedEdit {
  /** The characters before the added text. */
  readonly ahead: string;
  readonly added: string;
  /** The characters after the added text. */
  readonly behind: string;
  /** Whether the added text is a phone number that begins with "+". */
  readonly hasCountryCode: boolean;
}

function readEditOfMaskedText(mask: Mask, now: TextWithCaret, before: TextWithCaret): MaskedEdit {
  const { from, to, added } = findTextChange(now, before);
  const edit = {
    ahead: mask.removeFixedCharacters(before.text, 0, from),
    added: mask.removeFixedAndDisallowedCharacters(added, from),
    behind: mask.removeFixedCharacters(before.text, to),
    hasCountryCode: countryCodePattern.test(added),
  };
  const isDeletion = added === '' && to > from;
  const hasDeletedTypedCharacter = mask.removeFixedCharacters(before.text, from, to) !== '';
  if (!isDeletion || hasDeletedTypedCharacter) return edit;
  // The shopper has only deleted a fixed character, such as a hyphen, which comes back. So the typed character next to
  // it is deleted.
  const isBackspace = now.caret < before.caret;
  return isBackspace ? { ...edit, ahead: edit.ahead.slice(0, -1) } : { ...edit, behind: edit.behind.slice(1) };
}

/**
 * Treats the whole text as newly typed. This is necessary if the previous text doesn't fit any mask, because the two
 * texts can't be compared then.
 */
function readUnformattedText(mask: Mask, { text, caret }: TextWithCaret): MaskedEdit {
  const beforeCaret = text.slice(0, caret);
  return {
    ahead: '',
    added: mask.removeFixedAndDisallowedCharacters(beforeCaret, 0),
    behind: mask.removeFixedAndDisallowedCharacters(text.slice(caret), caret),
    hasCountryCode: countryCodePattern.test(beforeCaret),
  };
}

const countryCodePattern = /^\s*\+/;

/** Returns which part of the old text was replaced, and the text that replaced it. */
function findTextChange(now: TextWithCaret, before: TextWithCaret): { from: number; to: number; added: string } {
  const to = Math.max(0, before.text.length - (now.text.length - now.caret));
  let from = 0;
  while (from < Math.min(to, now.caret) && now.text[from] === before.text[from]) from++;
  return { from, to, added: now.text.slice(from, now.caret) };
}

export class Mask {
  readonly format: string;
  /** The positions in the format at which the shopper's characters stand. */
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

  /** Returns only the characters that the shopper has typed, from a part of a formatted text. */
  removeFixedCharacters(text: string, from: number, to = text.length): string {
    return [...text.slice(from, to)].filter((_, index) => this.isPlaceholder(from + index)).join('');
  }

  /**
   * Returns the characters of an added text that the mask allows from `formatPosition` on. Fixed characters of the
   * format, such as a hyphen, are left out if they were typed in the right place.
   */
  removeFixedAndDisallowedCharacters(text: string, formatPosition: number): string {
    let allowed = '';
    let textIndex = 0;
    let formatIndex = formatPosition;
    while (textIndex < text.length) {
      const fixed = this.fixedCharactersFrom(formatIndex);
      formatIndex += fixed.length;
      if (fixed !== '' && text.startsWith(fixed, textIndex)) {
        textIndex += fixed.length;
        continue;
      }
      const char = text.charAt(textIndex);
      textIndex++;
      const isBeyondFormat = formatIndex >= this.format.length;
      if (isBeyondFormat ? this.isAllowedAnywhere(char) : this.isAllowedAt(char, formatIndex)) {
        allowed += char;
        formatIndex++;
      }
    }
    return allowed;
  }

  /** Returns the formatted text, with the caret after the last character of `beforeCaret`. */
  formatWithCaret(beforeCaret: string, afterCaret: string): TextWithCaret {
    const typed = beforeCaret + afterCaret;
    if (typed === '') return { text: '', caret: 0 };
    const placed = this.findPlacesOfTypedCharacters(typed);
    const nextPlaceholder = this.placeholders[placed.length];
    const characters = [...this.format].slice(0, nextPlaceholder);
    for (const { place, char } of placed) characters[place] = char;
    // A space or hyphen at the end is only shown when the next character is typed.
    if (nextPlaceholder !== undefined && this.isSeparator(nextPlaceholder - 1)) characters.pop();
    const lastBeforeCaret = placed.findLast(({ typedIndex }) => typedIndex < beforeCaret.length);
    const caretInside = lastBeforeCaret ? lastBeforeCaret.place + 1 : 0;
    return { text: characters.join(''), caret: afterCaret ? caretInside : characters.length };
  }

  /**
   * Puts each typed character at the next placeholder of the format. Characters that aren't allowed there are skipped.
   */
  private findPlacesOfTypedCharacters(typed: string) {
    const placed: { readonly place: number; readonly char: string; readonly typedIndex: number }[] = [];
    for (const [typedIndex, char] of [...typed].entries()) {
      const place = this.placeholders[placed.length];
      if (place !== undefined && this.isAllowedAt(char, place)) placed.push({ place, char, typedIndex });
    }
    return placed;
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

  private isAllowedAnywhere(char: string): boolean {
    return [...this.filters.values()].some((filter) => filter.test(char));
  }

  private fixedCharactersFrom(position: number): string {
    let end = position;
    while (end < this.format.length && !this.isPlaceholder(end)) end++;
    return this.format.slice(position, end);
  }
}
