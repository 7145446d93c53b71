import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

/** The doc comments on a record definition and its fields, as shown in the manual. */
export interface TableComments {
  readonly about: string | undefined;
  readonly fields: Readonly<Record<string, string>>;
  /** The names of other tables whose fields this table includes. */
  readonly includedTables: readonly string[];
}

/**
 * A Vite plugin: `import comments from './card.tsx?comments'` returns the doc comments on all record definitions in
 * that file, by the name of the record.
 */
export function importRecordDocCommentsPlugin(): Plugin {
  return {
    name: 'table-comments',
    enforce: 'pre',
    load(id) {
      const [file = '', query] = id.split('?');
      if (query !== 'comments') return undefined;
      return `export default ${JSON.stringify(Object.fromEntries(parseTables(readFileSync(file, 'utf8'))))}`;
    },
  };
}

const comment = String.raw`\/\*\*(?<about>(?:(?!\*\/)[^])*)\*\/\s*`;
/** Matches the start of a record table: `const card = record('CardDefinition', {`. */
const recordPattern = `^(?:${comment})?(?:export )?const (?<variable>\\w+) = (?:\\w+\\(\\s*)*(?:'(?<name>\\w+)'|['{])`;
/** Matches the key with which the definition of an action starts, such as `'action:share_text':`. */
const actionPattern = `(?:${comment})?'(?<name>\\w+:\\w+)':`;
const fieldPattern = `${comment}(?:(?<name>\\w+)|'(?<quotedName>[^']+)'):`;

function parseTables(source: string): readonly (readonly [name: string, table: TableComments])[] {
  const records = [...source.matchAll(new RegExp(recordPattern, 'gm'))];
  const actions = [...source.matchAll(new RegExp(actionPattern, 'g'))];
  return [
    // The line after a record isn't indented, and the line after an action is indented by two spaces at most.
    ...records.map((start) => parseTable(source, start, /\n(?=\S)/)),
    ...actions.map((start) => parseTable(source, start, /\n(?= {0,2}\S)/)),
  ];
}

/** Parses the table that begins after the match `start`. `end` matches the line break after the last line of the table. */
function parseTable(
  source: string,
  start: RegExpExecArray,
  end: RegExp,
): readonly [name: string, table: TableComments] {
  const { about, name, variable = '' } = start.groups ?? {};
  const [text = ''] = source.slice(start.index + start[0].length).split(end, 1);
  const fields = [...text.matchAll(new RegExp(fieldPattern, 'g'))].map(({ groups = {} }) => [
    groups.name ?? groups.quotedName,
    cleanComment(groups.about ?? ''),
  ]);
  // Matches "...header" and "appAction(pictureFields", for example.
  const includedTables = [...text.matchAll(/(?:\.\.\.|ction\(\s*)(\w+)/g)].map(([, table = '']) => table);
  return [
    name ?? variable,
    { about: about && cleanComment(about), fields: Object.fromEntries(fields), includedTables },
  ];
}

/** Joins the lines of a comment, and replaces backticks by quotation marks. */
function cleanComment(words: string): string {
  return words
    .replace(/\s*\n\s*\*\s?/g, ' ')
    .replaceAll('`', '"')
    .trim();
}
