/*
 * Compares the Markdown pages with the code, so that a renamed file or function can't live on in
 * the documentation. The code files are read once into a list of texts and a set of their words.
 * Each page is then searched with regular expressions for links, paths, names and calls, and
 * whatever has no counterpart is listed in the failure.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { expect, test } from 'vitest';

const root = resolve(import.meta.dirname, '..');
const code = ['src', 'scripts', 'sample-backend'].flatMap((folder) =>
  readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.(ts|tsx|mjs)$/.test(file))
    .map((file) => readFileSync(join(root, folder, file), 'utf8')),
);
/**
 * Holds words from comments and strings too, so a name counts as existing wherever it occurs in
 * the code.
 */
const words = new Set(code.flatMap((text) => text.match(/\w+/g) ?? []));

/** Names in CONTRIBUTING.md that don't exist yet, because its examples tell the reader to create them. */
const isExample = (mention: string) => /quote|vibrate|supportPhone/i.test(mention);

const folderPages = readdirSync(join(root, 'src')).map((folder) => `src/${folder}/README.md`);
const pages = ['README.md', 'CONTRIBUTING.md', ...folderPages.filter((file) => existsSync(join(root, file)))];

test.each(pages)('%s only mentions files and code that exist', (file) => {
  // Code blocks are removed first, as the other test deals with them.
  const text = readFileSync(join(root, file), 'utf8').replace(/^```.*?^```/gms, '');
  const folder = dirname(join(root, file));
  const links = [...text.matchAll(/(?:\]\(|src=")(?!https?:)([^)#"]+)/g)].map(([, path = '']) => path);
  const mentions = [...text.matchAll(/`([^`\n]+)`/g)].map(([, mention = '']) => mention);
  // Only a mention that ends in a slash or a known file ending counts as a path: `src/engine/` is
  // checked, `src/engine` isn't.
  const paths = mentions.filter((mention) => /^[\w-]+(\/[\w.-]+)*(\/|\.(tsx?|mjs|css|md))$/.test(mention));
  // A name needs a capital after a small letter: `storedLocale(store)` yields "storedLocale",
  // while a plain word such as `language` is passed over.
  const names = mentions.flatMap((mention) => /^<?([A-Za-z]+[a-z][A-Z]\w*)/.exec(mention)?.[1] ?? []);
  expect(links.filter((path) => !existsSync(join(folder, path)))).toEqual([]);
  const exists = (path: string) => existsSync(join(root, path)) || existsSync(join(folder, path));
  expect(paths.filter((path) => !isExample(path) && !exists(path))).toEqual([]);
  expect(names.filter((name) => !isExample(name) && !words.has(name))).toEqual([]);
});

test.each(pages)('the code in %s only calls functions that exist', (file) => {
  const text = readFileSync(join(root, file), 'utf8');
  const examples = [...text.matchAll(/^```tsx?$(.*?)^```/gms)].map(([example]) => example).join('\n');
  const calledNames = new Set([...examples.matchAll(/(\w+)\(/g)].map(([, name = '']) => name));
  // A declaration such as "function visit(" counts as well, since a word right before a
  // parenthesis is enough.
  const existingCalls = new Set(code.flatMap((source) => source.match(/\w+(?=\()/g) ?? []));
  expect([...calledNames].filter((name) => !isExample(name) && !existingCalls.has(name))).toEqual([]);
});
