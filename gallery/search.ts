import { chapterNames, findChapter } from './chapters';

/** A place in a chapter where the wanted words stand. */
export interface Passage {
  readonly chapter: string;
  readonly address: string;
  /** What stands before the longest of the words, the word itself, and all that follows. */
  readonly text: readonly [before: string, word: string, after: string];
}

interface Line {
  readonly chapter: string;
  readonly id: string;
  readonly text: string;
}

/** Read when somebody first looks for something. */
let lines: readonly Line[] | undefined;

/** With one letter or two, which are nearly everywhere, it finds nothing. */
export function findPassages(searchText: string): readonly Passage[] {
  const words = searchText.trim().toLowerCase().split(/\s+/);
  const [first = '', ...others] = words.toSorted((one, other) => other.length - one.length);
  if (first.length < 3) return [];
  lines ??= chapterNames.flatMap(searchableLinesOf);
  return lines.flatMap(({ chapter, id, text }) => {
    const lower = text.toLowerCase();
    const start = lower.indexOf(first);
    if (start < 0 || !others.every((word) => lower.includes(word))) return [];
    const end = start + first.length;
    // Of what stands before it only the last words, so that it is seen.
    const before = text.slice(0, start).replace(/^.*\s(?=.{24})/s, '… ');
    return { chapter, address: `/gallery/${chapter}#${id}`, text: [before, text.slice(start, end), text.slice(end)] };
  });
}

/** The headings, paragraphs and rows of a chapter, and the captions of its examples. */
function searchableLinesOf(chapter: string): readonly Line[] {
  const { pieces = [], examples = {} } = findChapter(chapter) ?? {};
  const html = pieces.flatMap((piece) => ('html' in piece ? piece.html : [])).join('');
  const words = new DOMParser().parseFromString(html, 'text/html').querySelectorAll('[id]');
  return [
    ...[...words].map(({ id, textContent }) => ({ chapter, id, text: textContent })),
    ...Object.keys(examples).map((caption) => ({ chapter, id: encodeURIComponent(caption), text: caption })),
  ];
}
