import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

/** The comments on a record table and its fields. The manual shows them. */
export interface TableComments {
  readonly about: string | undefined;
  readonly fields: Readonly<Record<string, string>>;
  /** The names of other tables whose fields this table includes. */
  readonly includedTables: readonly string[];
}

/**
 * A Vite plugin: `import comments from './card.tsx?comments'` returns the comments of all record tables in that file,
 * by the table's name.
 */
export function tableCommentsPlugin(): Plugin {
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

const comment = String.raw`\/\*\*((?:(?!\*\/)[^])*)\*\/\s*`;

function parseTables(source: string): readonly (readonly [name: string, table: TableComments])[] {
  const starts = [
    ...source.matchAll(
      new RegExp(`^(?:${comment})?(?:export )?const (\\w+) = (?:\\w+\\(\\s*)*(?:'(\\w+)'|['{])`, 'gm'),
    ),
    // The tables of actions are entries of an object, such as `'action:share_text': …`.
    ...source.matchAll(new RegExp(`(?:${comment})?'(\\w+:\\w+)':`, 'g')),
  ];
  return starts.map((start) => {
    // A table ends at the next line that isn't indented, or for an action, at the next line that is indented no deeper
    // than the action's name.
    const end = start[2]?.includes(':') ? /\n(?= {0,2}\S)/ : /\n(?=\S)/;
    const [text = ''] = source.slice(start.index + start[0].length).split(end, 1);
    const fields = [...text.matchAll(new RegExp(`${comment}(?:(\\w+)|'([^']+)'):`, 'g'))];
    const table = {
      about: start[1] && cleanComment(start[1]),
      fields: Object.fromEntries(
        fields.map(([, words = '', name, quoted = '']) => [name ?? quoted, cleanComment(words)]),
      ),
      includedTables: [...text.matchAll(/(?:\.\.\.|ction\()(\w+)/g)].map(([, name = '']) => name),
    };
    return [start[3] ?? start[2] ?? '', table];
  });
}

/** Joins the lines of a comment, and replaces backticks by quotation marks. */
function cleanComment(words: string): string {
  return words
    .replace(/\s*\n\s*\*\s?/g, ' ')
    .replaceAll('`', '"')
    .trim();
}
