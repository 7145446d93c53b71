import { chapterNames, findAndParseChapter } from './chapters';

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
 * Returns the passages that contain all search words, in any order. If all words are shorter than three letters, nothing
 * is found, because such words are almost everywhere.
 */
export function findChapterPassagesWithAllWords(searchText: string): readonly Passage[] {
  const words = searchText.trim().toLowerCase().split(/\s+/);
  const [longestWord = ''] = words.toSorted((one, other) => other.length - one.length);
  if (longestWord.length < 3) return [];
  lines ??= chapterNames.flatMap(searchableLinesOf);
  return lines
    .filter(({ text }) => words.every((word) => text.toLowerCase().includes(word)))
    .map((line) => createPassage(line, longestWord));
}

function createPassage({ chapter, id, text }: Line, word: string): Passage {
  const start = text.toLowerCase().indexOf(word);
  const end = start + word.length;
  const before = shortenStart(text.slice(0, start));
  return { chapter, address: `/gallery/${chapter}#${id}`, text: [before, text.slice(start, end), text.slice(end)] };
}

/**
 * Shortens the text before a search word to about its last 24 characters. Otherwise, a long text would push the search
 * word out of the visible lines.
 */
function shortenStart(text: string): string {
  return text.replace(/^.*\s(?=.{24})/s, '… ');
}

/** Returns the headings, paragraphs and table rows of a chapter, and the captions of its examples. */
function searchableLinesOf(chapter: string): readonly Line[] {
  const { pieces = [], examples = {} } = findAndParseChapter(chapter) ?? {};
  const html = pieces.flatMap((piece) => ('html' in piece ? piece.html : [])).join('');
  const words = new DOMParser().parseFromString(html, 'text/html').querySelectorAll('[id]');
  return [
    ...[...words].map(({ id, textContent }) => ({ chapter, id, text: textContent })),
    ...Object.keys(examples).map((caption) => ({ chapter, id: encodeURIComponent(caption), text: caption })),
  ];
}
