import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

/** What the comments in a table of the code say of it and of its fields. */
export interface TableComments {
  readonly about: string | undefined;
  readonly fields: Readonly<Record<string, string>>;
  /** Other tables whose fields this one takes over. */
  readonly others: readonly string[];
}

/** `import comments from './card.tsx?comments'` gives the comments of the file's tables by their names, and no code. */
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
    // An action stands in a map with others.
    ...source.matchAll(new RegExp(`(?:${comment})?'(\\w+:\\w+)':`, 'g')),
  ];
  return starts.map((start) => {
    // A table's lines are indented, the one after it is not, or no more than the table's first.
    const end = start[2]?.includes(':') ? /\n(?= {0,2}\S)/ : /\n(?=\S)/;
    const [text = ''] = source.slice(start.index + start[0].length).split(end, 1);
    const fields = [...text.matchAll(new RegExp(`${comment}(?:(\\w+)|'([^']+)'):`, 'g'))];
    const table = {
      about: start[1] && cleanComment(start[1]),
      fields: Object.fromEntries(
        fields.map(([, words = '', name, quoted = '']) => [name ?? quoted, cleanComment(words)]),
      ),
      others: [...text.matchAll(/(?:\.\.\.|ction\()(\w+)/g)].map(([, name = '']) => name),
    };
    return [start[3] ?? start[2] ?? '', table];
  });
}

/** Names stand between quotes, as in documents. */
function cleanComment(words: string): string {
  return words
    .replace(/\s*\n\s*\*\s?/g, ' ')
    .replaceAll('`', '"')
    .trim();
}
