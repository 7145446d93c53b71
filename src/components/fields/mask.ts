import type { Formatter, Typed } from './typing';

interface MaskRule {
  /** "(##) ####-####" */
  readonly format: string;
  /** What may stand in the place of a character of the format: `{"#": "[0-9]"}`. */
  readonly filter: Readonly<Record<string, string>>;
}

/** Writes what is typed into the shortest of the masks that has room for it. */
export function maskFormatter(unsorted: readonly Mask[]): Formatter {
  const masks = unsorted.toSorted((one, other) => one.format.length - other.format.length);
  const largest = masks.at(-1) as Mask;
  return (now, before) => {
    const old = masks.find((mask) => mask.holds(before.text));
    const edit = old ? editOf(now, before) : { from: 0, to: 0, added: now.text.slice(0, now.caret) };
    const mask = old ?? largest;
    let behind = old ? mask.typedIn(before.text, edit.to) : mask.read(now.text.slice(now.caret), now.caret);
    let ahead = old ? mask.typedIn(before.text, 0, edit.from) : '';
    let added = mask.read(edit.added, edit.from);
    const isDeletion = old && edit.added === '' && edit.to > edit.from;
    if (isDeletion && mask.typedIn(before.text, edit.from, edit.to) === '') {
      // Only fixed characters were deleted, which come back: the shopper means the one beside them.
      if (now.caret < before.caret) ahead = ahead.slice(0, -1);
      else behind = behind.slice(1);
    }
    const room = Math.max(0, largest.places - ahead.length - behind.length);
    // Numbers that are filled in whole often begin with what the format already has, such as the country's code.
    if (added.length > room && added.startsWith(largest.opening)) added = added.slice(largest.opening.length);
    // With a country's code for which the format has no places, it is the front that is too much.
    if (/^\s*\+/.test(edit.added) && added.length > room) added = added.slice(-room);
    ahead += added.slice(0, room);
    const fitting = masks.find(({ places }) => places >= ahead.length + behind.length) ?? largest;
    return fitting.write(ahead, behind);
  };
}

/** What was put between two places of the text before. */
function editOf(now: Typed, before: Typed): { from: number; to: number; added: string } {
  const to = Math.max(0, before.text.length - (now.text.length - now.caret));
  let from = 0;
  while (from < Math.min(to, now.caret) && now.text[from] === before.text[from]) from++;
  return { from, to, added: now.text.slice(from, now.caret) };
}

export class Mask {
  readonly format: string;
  /** How many characters can be typed into it. */
  readonly places: number;
  /** The letters and digits that it begins with. */
  readonly opening: string;
  private readonly filters: ReadonlyMap<string, RegExp>;

  constructor({ format, filter }: MaskRule) {
    this.format = format;
    this.filters = new Map(Object.entries(filter).map(([place, pattern]) => [place, new RegExp(pattern)]));
    this.places = [...format].filter((char) => this.filters.has(char)).length;
    this.opening = this.fixedFrom(0).replace(/\W/g, '');
  }

  /** Whether the text is written as this mask writes. */
  holds(text: string): boolean {
    return text.length <= this.format.length && [...text].every((char, index) => this.fits(char, index));
  }

  /** What the shopper typed of a text that the mask has written. */
  typedIn(text: string, from: number, to = text.length): string {
    return [...text.slice(from, to)].filter((_, index) => this.isPlace(from + index)).join('');
  }

  /** What is to be written of a text that comes in at a position. Fixed characters are passed over where they belong. */
  read(text: string, position: number): string {
    let typed = '';
    let at = position;
    for (let index = 0; index < text.length; ) {
      const fixed = this.fixedFrom(at);
      at += fixed.length;
      if (fixed && text.startsWith(fixed, index)) {
        index += fixed.length;
        continue;
      }
      const char = text.charAt(index++);
      const isPast = at >= this.format.length;
      if (isPast ? this.takes(char) : this.fits(char, at)) {
        typed += char;
        at++;
      }
    }
    return typed;
  }

  /** The caret stands behind the last character of `ahead`. */
  write(ahead: string, behind: string): Typed {
    const typed = ahead + behind;
    let text = '';
    let next = 0;
    let caret = 0;
    for (const [index, char] of [...this.format].entries()) {
      if (!this.isPlace(index)) {
        text += char;
        continue;
      }
      while (next < typed.length && !this.fits(typed.charAt(next), index)) next++;
      if (next >= typed.length) {
        const isOpen = index > 0 && !this.isPlace(index - 1) && /\W$/.test(text);
        text = isOpen ? text.slice(0, -1) : text;
        break;
      }
      text += typed.charAt(next++);
      if (next <= ahead.length) caret = text.length;
    }
    if (next === 0 || typed === '') return { text: '', caret: 0 };
    return { text, caret: behind ? caret : text.length };
  }

  private isPlace(index: number): boolean {
    return this.filters.has(this.format.charAt(index));
  }

  private fits(char: string, index: number): boolean {
    const place = this.format.charAt(index);
    return this.filters.get(place)?.test(char) ?? place === char;
  }

  private takes(char: string): boolean {
    return [...this.filters.values()].some((filter) => filter.test(char));
  }

  private fixedFrom(position: number): string {
    let end = position;
    while (end < this.format.length && !this.isPlace(end)) end++;
    return this.format.slice(position, end);
  }
}
