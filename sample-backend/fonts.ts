import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { createRequire } from 'node:module';

/**
 * The files of the app's fonts, by the URLs at which the shop's web pages load them. These pages can't link to the font
 * files of the built app, because the names of those files change with each build.
 */
const fontFiles: Readonly<Record<string, string>> = {
  '/api/fonts/text': '@fontsource-variable/work-sans/files/work-sans-latin-wght-normal.woff2',
  '/api/fonts/heading': '@fontsource/barlow/files/barlow-latin-600-normal.woff2',
};

export async function sendFontFile(urlPath: string, response: ServerResponse): Promise<void> {
  const file = fontFiles[urlPath];
  if (!file) return void response.writeHead(404).end();
  const font = await readFile(createRequire(import.meta.url).resolve(file));
  response.writeHead(200, { 'content-type': 'font/woff2', 'cache-control': 'public, max-age=86400' }).end(font);
}
