import { readdirSync, readFileSync } from 'node:fs';
import { join, relative, resolve } from 'node:path';
import { expect, test } from 'vitest';

const source = resolve(import.meta.dirname, '../src');

/** The folders of the app, each with those that it may import. */
const rooms: Readonly<Record<string, readonly string[]>> = {
  records: [],
  platform: ['records'],
  design: ['records', 'platform'],
  engine: ['records', 'platform', 'design'],
  network: ['records', 'platform', 'engine'],
  components: ['records', 'platform', 'design', 'engine'],
  services: ['records', 'platform', 'design', 'engine', 'network', 'components'],
  app: ['records', 'platform', 'design', 'engine', 'network', 'components', 'services'],
};

test('no folder imports from one that builds on it', () => {
  const files = readdirSync(source, { recursive: true, encoding: 'utf8' }).filter((file) =>
    /(?<!test)\.tsx?$/.test(file),
  );
  const wrong = files.flatMap((file) => {
    const room = file.split('/')[0] ?? '';
    const imports = readFileSync(join(source, file), 'utf8').matchAll(/(?:from|import\()\s*'(\.[^']+)'/g);
    return [...imports]
      .map(([, path = '']) => relative(source, resolve(source, file, '..', path)).split('/')[0] ?? '')
      .filter((other) => other !== room && other in rooms && !rooms[room]?.includes(other))
      .map((other) => `${file} imports from ${other}`);
  });
  expect(files.length).toBeGreaterThan(100);
  expect(wrong).toEqual([]);
});
