import { readFile } from 'node:fs/promises';
import type { OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { extname } from 'node:path';

/** Files can only be requested from these two folders. */
const servedFilePattern = /^\/(pictures|web)\/[\w.-]+$/;

/** Sends a static file: a picture, a video, or an HTML page that the app shows in an iframe. */
export async function sendStaticFile(
  address: string,
  response: ServerResponse,
  translateHtml?: (html: string) => string,
): Promise<void> {
  const [path = ''] = address.split('?');
  const file = await readServedFile(path);
  if (!file) return void response.writeHead(404).end();
  const headers = {
    'content-type': contentTypes[extname(path)],
    'cache-control': 'public, max-age=86400',
    'accept-ranges': 'bytes',
  };
  if (translateHtml && path.endsWith('.html')) response.writeHead(200, headers).end(translateHtml(String(file)));
  else sendBytes(file, headers, response);
}

/** Returns undefined if the file doesn't exist or can't be requested. */
async function readServedFile(path: string): Promise<Buffer | undefined> {
  if (!servedFilePattern.test(path)) return undefined;
  return readFile(new URL(`.${path}`, import.meta.url)).catch(() => undefined);
}

/** Sends the range of bytes that the request names, or else the whole file. Video players request a file in parts. */
function sendBytes(file: Buffer, headers: OutgoingHttpHeaders, response: ServerResponse): void {
  const [, start, end] = /^bytes=(\d+)-(\d*)$/.exec(response.req.headers.range ?? '') ?? [];
  if (start === undefined) return void response.writeHead(200, headers).end(file);
  const part = file.subarray(Number(start), end ? Number(end) + 1 : undefined);
  const range = `bytes ${start}-${Number(start) + part.length - 1}/${file.length}`;
  response.writeHead(206, { ...headers, 'content-range': range }).end(part);
}

const contentTypes: Readonly<Record<string, string>> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
};

export function svgPictureUrl(baseUrl: string, name: string): string {
  return mediaUrlWithoutLocale(baseUrl, `${name}.svg`);
}

/** The URL of a file in the folder `pictures`. It contains no language, because pictures and videos are never translated. */
export function mediaUrlWithoutLocale(baseUrl: string, fileName: string): string {
  return `${removeLanguageAndCountryAtEnd(baseUrl)}/api/pictures/${fileName}`;
}

export function removeLanguageAndCountryAtEnd(url: string): string {
  return url.replace(/\/[a-z]{2}-[A-Z]{2}$/, '');
}
