import type { TableComments } from '../scripts/tableComments';

/** The doc comments on all record definitions in the code, by the name of the record. */
const tables: Readonly<Record<string, TableComments>> = Object.assign(
  {},
  ...Object.values(
    import.meta.glob(
      [
        '../src/components/*/*.{ts,tsx}',
        '../src/design/styles/*.ts',
        '../src/engine/nodes/node.ts',
        '../src/engine/actions/{records,callParameters,response}.ts',
        '../src/engine/pages/pageScaffold.ts',
        '../src/network/configuration.ts',
        '../src/services/actions/{appAction,permissions}.ts',
        '../src/services/appActions/*.ts',
        '../src/developer/actions.ts',
        '!**/*.test.*',
      ],
      { query: '?comments', import: 'default', eager: true },
    ),
  ),
);

export function findRecordDescription(name: string): string | undefined {
  return tables[name]?.about;
}

export function findFieldDescription(table: string, field: string): string | undefined {
  return findComment(table, field) ?? commentsOnCommonFields[field];
}

/** Descriptions of fields that mean the same in every table. They are used for fields without a comment in the code. */
const commentsOnCommonFields: Readonly<Record<string, string>> = {
  styleOverrides: 'Styles for this component only. They replace those of the theme.',
};

function findComment(table: string, field: string): string | undefined {
  const found = tables[table];
  return found?.fields[field] ?? found?.includedTables.map((other) => findComment(other, field)).find(Boolean);
}
