import type { Formatter, TextWithCaret } from './formatWhileTyping';

interface MaskRule {
  /** The format of the text, such as "(##) ####-####". */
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
    // One of the masks was used to format the previous text. That mask tells which characters the shopper typed.
    const previousMask = masks.find((mask) => mask.fitsFormatSoFar(previous.text));
    const edit = previousMask ? readEdit(previousMask, now, previous) : readUnformattedText(longestMask, now);
    const typedBeforeCaret = edit.keptBefore + fitAddedText(edit, longestMask);
    const typedLength = typedBeforeCaret.length + edit.keptAfter.length;
    const shortestFittingMask = masks.find(({ maxTypedLength }) => maxTypedLength >= typedLength) ?? longestMask;
    return shortestFittingMask.formatWithCaret(typedBeforeCaret, edit.keptAfter);
  };
}

/**
 * An edit of a text field with a format. `keptBefore` and `keptAfter` only contain characters that the shopper has
 * typed, not the fixed characters of the format.
 */
interface MaskedEdit {
  /** The text that the shopper had already typed to the left of the added text. */
  readonly keptBefore: string;
  /** The text that was typed or pasted. It can contain fixed characters, and characters that the mask doesn't allow. */
  readonly added: string;
  /** The position of the added text in the field. */
  readonly position: number;
  /** The text that the shopper had already typed to the right of the added text. */
  readonly keptAfter: string;
}

/** Returns the characters that an edit adds, cut so that the whole text fits into the mask. */
function fitAddedText({ keptBefore, added, position, keptAfter }: MaskedEdit, mask: Mask): string {
  const room = Math.max(0, mask.maxTypedLength - keptBefore.length - keptAfter.length);
  const allowed = mask.removePastedFormatOrForbiddenCharacters(added, position);
  if (allowed.length <= room) return allowed;
  // The mask "+55 (##) #####-####" already contains the country code 55, so it is removed from a pasted
  // "5511987654321".
  const withoutPrefix = allowed.startsWith(mask.fixedPrefix) ? allowed.slice(mask.fixedPrefix.length) : allowed;
  // The mask "(##) #####-####" has no country code. From a pasted "+55 11 98765-4321", it keeps the last 11 digits.
  const beginsWithCountryCode = /^\s*\+/.test(added);
  if (beginsWithCountryCode) return withoutPrefix.slice(Math.max(0, withoutPrefix.length - room));
  return withoutPrefix.slice(0, room);
}

/**
 * Finds out what the shopper has changed, by comparing the text before and after the edit. `mask` is the mask that
 * formatted the previous text.
 */
function readEdit(mask: Mask, now: TextWithCaret, before: TextWithCaret): MaskedEdit {
  const { from, to, added } = findTextChange(now, before);
  const keptBefore = mask.removeFixedCharacters(before.text.slice(0, from), 0);
  const replaced = mask.removeFixedCharacters(before.text.slice(from, to), from);
  const keptAfter = mask.removeFixedCharacters(before.text.slice(to), to);
  const edit = { keptBefore, added, position: from, keptAfter };
  const hasDeletedOnlyFixedCharacters = added === '' && to > from && replaced === '';
  if (!hasDeletedOnlyFixedCharacters) return edit;
  // The deleted character is a fixed part of the mask, such as a hyphen, so the mask would add it again. Delete the
  // typed character next to it instead.
  const isBackspace = now.caret < before.caret;
  return isBackspace ? { ...edit, keptBefore: keptBefore.slice(0, -1) } : { ...edit, keptAfter: keptAfter.slice(1) };
}

/**
 * Treats everything before the caret as newly typed. Used if the previous text doesn't fit any mask, because comparing
 * the old and the new text then doesn't show what was edited.
 */
function readUnformattedText(mask: Mask, { text, caret }: TextWithCaret): MaskedEdit {
  const keptAfter = mask.removePastedFormatOrForbiddenCharacters(text.slice(caret), caret);
  return { keptBefore: '', added: text.slice(0, caret), position: 0, keptAfter };
}

/** Returns which part of the old text was replaced, and the text that replaced it. */
function findTextChange(now: TextWithCaret, before: TextWithCaret): { from: number; to: number; added: string } {
  const lengthAfterCaret = now.text.length - now.caret;
  const to = Math.max(0, before.text.length - lengthAfterCaret);
  const from = commonPrefixLength(now.text.slice(0, now.caret), before.text.slice(0, to));
  return { from, to, added: now.text.slice(from, now.caret) };
}

function commonPrefixLength(one: string, other: string): number {
  const firstDifference = one.split('').findIndex((char, index) => char !== other[index]);
  return firstDifference < 0 ? one.length : firstDifference;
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
    this.fixedPrefix = format.slice(0, this.placeholders[0]).replace(/\W/g, '');
  }

  /** How many characters the shopper can type. */
  get maxTypedLength(): number {
    return this.placeholders.length;
  }

  /**
   * Whether `text` fits into the mask when its first character is placed at `position`. The text may be shorter than
   * the rest of the mask.
   */
  fitsFormatSoFar(text: string, position = 0): boolean {
    const fitsIntoFormat = position + text.length <= this.format.length;
    return fitsIntoFormat && [...text].every((char, index) => this.isAllowedAt(char, position + index));
  }

  /**
   * Removes the separators and other characters that the format has inserted into `text`. `text` is the part of the
   * formatted text that begins at the index `position`.
   */
  removeFixedCharacters(text: string, position: number): string {
    return [...text].filter((_, index) => this.isPlaceholder(position + index)).join('');
  }

  /**
   * Removes the characters of a typed or pasted text that can't fill a placeholder of the format. `position` is the
   * index at which the text was inserted.
   */
  removePastedFormatOrForbiddenCharacters(text: string, position: number): string {
    // Pasted text may already be formatted: the "55" of "+55 (11) 98765-4321" is the country code from the format, and
    // is removed. A single typed character is always kept: a 5 typed after "+55 (" is the start of the area code.
    if (text.length > 1 && this.fitsFormatSoFar(text, position)) return this.removeFixedCharacters(text, position);
    return [...text].filter((char) => this.fitsAnyPlaceholder(char)).join('');
  }

  /** Returns the formatted text, with the caret after the last character of `beforeCaret`. */
  formatWithCaret(beforeCaret: string, afterCaret: string): TextWithCaret {
    if (beforeCaret + afterCaret === '') return { text: '', caret: 0 };
    const text = this.formatWithoutTrailingSeparator(this.findFittingCharacters(beforeCaret + afterCaret));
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
  private formatWithoutTrailingSeparator(characters: readonly string[]): string {
    const nextPlaceholder = this.placeholders[characters.length];
    const filled = [...this.format].slice(0, nextPlaceholder);
    for (const [index, char] of characters.entries()) filled[this.placeholders[index] as number] = char;
    // A space or hyphen at the end is only shown when the next character is typed.
    if (nextPlaceholder !== undefined && this.isFixedSpaceOrPunctuation(nextPlaceholder - 1)) filled.pop();
    return filled.join('');
  }

  private isFixedSpaceOrPunctuation(index: number): boolean {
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
}
