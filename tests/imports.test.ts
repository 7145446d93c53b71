/*
 * Keeps the structure of the source folders by reading import statements as text. One function
 * turns a folder into a map from each file to the files it imports, and the tests search that map
 * for forbidden directions and for cycles. A third test compares the names in the component lists
 * with the files they come from.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';

const source = resolve(import.meta.dirname, '../src');
const sampleBackend = resolve(import.meta.dirname, '../sample-backend');

/** The folders of the app, with the other folders that each may import from. */
const allowedImports: Readonly<Record<string, readonly string[]>> = {
  records: [],
  platform: ['records'],
  design: ['records', 'platform'],
  engine: ['records', 'platform', 'design'],
  network: ['records', 'platform', 'engine'],
  components: ['records', 'platform', 'design', 'engine'],
  services: ['records', 'platform', 'design', 'engine', 'network', 'components'],
  developer: ['records', 'platform', 'design', 'engine', 'network', 'components', 'services'],
  app: ['records', 'platform', 'design', 'engine', 'network', 'components', 'services', 'developer'],
};

test('each folder only imports from the folders that it may use', () => {
  const imports = readImports(source);
  const folderOf = (file: string) => file.split('/')[0] ?? '';
  // A folder that isn't in the table may import from no other folder, so a new one is reported
  // until it gets an entry.
  const wrong = [...imports].flatMap(([file, importedFiles]) =>
    importedFiles
      .filter(
        (other) => folderOf(other) !== folderOf(file) && !allowedImports[folderOf(file)]?.includes(folderOf(other)),
      )
      .map((other) => `${file} imports ${other}`),
  );
  // If the pattern or the path stopped matching, there would be nothing to object to. The minimum
  // keeps the test from passing that way.
  expect(imports.size).toBeGreaterThan(100);
  expect(wrong).toEqual([]);
});

test('there are no import cycles, not even for types', () => {
  expect([source, sampleBackend].flatMap((folder) => findImportCycles(readImports(folder)))).toEqual([]);
});

test('each component type is in a file of the same name', () => {
  const lists = readdirSync(join(source, 'components'), { recursive: true, encoding: 'utf8' }).filter((file) =>
    /\w\/(firstPage|\w*[cC]omponents)\.ts$/.test(file),
  );
  const imports = lists.flatMap((file) => [
    ...readFileSync(join(source, 'components', file), 'utf8').matchAll(/^import (.*) from '(.*)'/gm),
  ]);
  expect(imports.length).toBeGreaterThan(100);
  // Cutting two characters from each end turns "{ Card }" into "Card", which must fit "./Card" or
  // "./card". An import of two names can't fit.
  const wrong = imports.filter(
    ([, names = '', file]) => `./${names.slice(2, -2)}`.toLowerCase() !== file?.toLowerCase(),
  );
  expect(wrong.map(([line]) => line)).toEqual([]);
});

/** Returns the code files of a folder, each with the files of the same folder that it imports. */
function readImports(folder: string): ReadonlyMap<string, readonly string[]> {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((file) =>
    /(?<!test)\.tsx?$/.test(file),
  );
  return new Map(
    files.map((file) => {
      // Only paths that begin with a dot count, so packages are left out. Type imports and dynamic
      // imports are found too.
      const imports = readFileSync(join(folder, file), 'utf8').matchAll(/(?:from|import\(?)\s*'(\.[^']+)'/g);
      // The path is resolved from the importing file: "../platform/b" in "engine/a.ts" becomes
      // "platform/b", which is then compared with the file names without their endings.
      const paths = [...imports].map(([, path = '']) => join(file, '..', path));
      return [file, files.filter((other) => paths.includes(other.replace(/\.tsx?$/, '')))];
    }),
  );
}

/** Returns each import cycle as a chain of files, such as "a.ts → b.ts → a.ts". */
function findImportCycles(imports: ReadonlyMap<string, readonly string[]>): string[] {
  const cycles: string[] = [];
  const visited = new Set<string>();
  const follow = (file: string, importChain: readonly string[]): void => {
    // This comes before the check for visited files, because a file that closes a cycle has been
    // visited already. With the chain a, b, c and the next file b, the part from b on is kept: "b
    // → c → b".
    if (importChain.includes(file)) cycles.push([...importChain.slice(importChain.indexOf(file)), file].join(' → '));
    // Without this, a cycle would be followed forever.
    if (visited.has(file)) return;
    visited.add(file);
    for (const other of imports.get(file) ?? []) follow(other, [...importChain, file]);
  };
  // No single file needs to lead to all others, so each one serves as a start.
  for (const file of imports.keys()) follow(file, []);
  return cycles;
}
