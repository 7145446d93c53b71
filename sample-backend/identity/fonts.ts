import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';

/** The app's own, which the pages of the authorization server can't know the addresses of. */
const files: Readonly<Record<string, string>> = {
  '/fonts/text': '@fontsource-variable/work-sans/files/work-sans-latin-wght-normal.woff2',
  '/fonts/heading': '@fontsource/barlow/files/barlow-latin-600-normal.woff2',
};

export async function fontAt(path: string): Promise<Buffer | undefined> {
  const file = files[path];
  return file ? readFile(createRequire(import.meta.url).resolve(file)) : undefined;
}
