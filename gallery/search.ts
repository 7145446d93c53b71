import { chapterNames, findChapter } from './chapters';

/** A passage in a chapter that contains the search words. */
export interface Passage {
  readonly chapter: string;
  readonly address: string;
  /** The passage in three parts, so that the longest search word can be highlighted. */
  readonly text: readonly [before: string, word: string, after: string];
}

interface Line {
  readonly chapter: string;
  readonly id: string;
  readonly text: string;
}

/** The text of all chapters. It is collected at the first search. */
let lines: readonly Line[] | undefined;

/**
 * Returns the passages that contain all search words. Searches with fewer than three letters find nothing, because they
 * would match almost everywhere.
 */
export function findPassagesInChapters(searchText: string): readonly Passage[] {
  const words = searchText.trim().toLowerCase().split(/\s+/);
  // The longest word is the most specific one, so the result shows the text around it.
  const [longestWord = '', ...otherWords] = words.toSorted((one, other) => other.length - one.length);
  if (longestWord.length < 3) return [];
  lines ??= chapterNames.flatMap(searchableLinesOf);
  return lines.flatMap(({ chapter, id, text }) => {
    const lowerCaseText = text.toLowerCase();
    const start = lowerCaseText.indexOf(longestWord);
    if (start < 0 || !otherWords.every((word) => lowerCaseText.includes(word))) return [];
    const end = start + longestWord.length;
    // Shortens the text before the match, so that the match is visible in the result.
    const before = text.slice(0, start).replace(/^.*\s(?=.{24})/s, '… ');
    return { chapter, address: `/gallery/${chapter}#${id}`, text: [before, text.slice(start, end), text.slice(end)] };
  });
}

/** Returns the headings, paragraphs and table rows of a chapter, and the captions of its examples. */
function searchableLinesOf(chapter: string): readonly Line[] {
  const { pieces = [], examples = {} } = findChapter(chapter) ?? {};
  const html = pieces.flatMap((piece) => ('html' in piece ? piece.html : [])).join('');
  const words = new DOMParser().parseFromString(html, 'text/html').querySelectorAll('[id]');
  return [
    ...[...words].map(({ id, textContent }) => ({ chapter, id, text: textContent })),
    ...Object.keys(examples).map((caption) => ({ chapter, id: encodeURIComponent(caption), text: caption })),
  ];
}
