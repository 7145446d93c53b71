/** What the code says of records and their fields, in the comments of their tables. */
const sources = Object.values({
  ...import.meta.glob<string>('../src/components/*/*efinitions.ts', { query: '?raw', import: 'default', eager: true }),
  ...import.meta.glob<string>(
    [
      '../src/engine/nodes/node.ts',
      '../src/engine/actions/{records,callParameters,response}.ts',
      '../src/engine/pages/scaffold.ts',
      '../src/network/configuration.ts',
      '../src/services/actions/{action,permissions}.ts',
      '../src/services/appActions/*.ts',
      '../src/developer/actions.ts',
      '!**/*.test.ts',
    ],
    { query: '?raw', import: 'default', eager: true },
  ),
});

interface Table {
  readonly about: string | undefined;
  readonly fields: ReadonlyMap<string, string>;
  /** Other tables whose fields this one takes over. */
  readonly others: readonly string[];
}

const comment = String.raw`\/\*\*((?:(?!\*\/)[^])*)\*\/\s*`;
const tables = new Map(sources.flatMap(tablesIn));

function tablesIn(source: string): readonly (readonly [name: string, table: Table])[] {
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
      about: start[1] && plain(start[1]),
      fields: new Map(fields.map(([, words = '', name, quoted = '']) => [name ?? quoted, plain(words)])),
      others: [...text.matchAll(/(?:\.\.\.|ction\()(\w+)/g)].map(([, name = '']) => name),
    };
    return [start[3] ?? start[2] ?? '', table];
  });
}

function plain(words: string): string {
  return words.replace(/\s*\n\s*\*\s?/g, ' ').trim();
}

export function aboutTable(name: string): string | undefined {
  return tables.get(name)?.about;
}

export function aboutField(table: string, field: string): string | undefined {
  const found = tables.get(table);
  return found?.fields.get(field) ?? found?.others.map((other) => aboutField(other, field)).find(Boolean);
}
