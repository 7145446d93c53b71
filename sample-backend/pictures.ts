import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { extname } from 'node:path';

/** The folders whose files go out as they are. */
const folders = /^\/(pictures|web)\/[\w.-]+$/;

/**
 * Sends a picture or film of the shop, or a web page that its pages show in a frame. All are our own: the film's frames
 * were drawn on a canvas, 25 for each second, and put together with
 * "ffmpeg -framerate 25 -i %04d.png -c:v libvpx-vp9 -pix_fmt yuv420p -b:v 0 -crf 36".
 */
export async function sendPictureOrWebPage(
  address: string,
  response: ServerResponse,
  translate?: (html: string) => string,
): Promise<void> {
  try {
    const [path = ''] = address.split('?');
    if (!folders.test(path)) return void response.writeHead(404).end();
    const file = await readFile(new URL(`.${path}`, import.meta.url));
    const headers = {
      'content-type': contentTypes[extname(path)],
      'cache-control': 'public, max-age=86400',
      'accept-ranges': 'bytes',
    };
    if (translate && path.endsWith('.html')) {
      return void response.writeHead(200, headers).end(translate(String(file)));
    }
    // Players ask for a film part by part.
    const [, start, end] = /^bytes=(\d+)-(\d*)$/.exec(response.req.headers.range ?? '') ?? [];
    if (start === undefined) return void response.writeHead(200, headers).end(file);
    const part = file.subarray(Number(start), end ? Number(end) + 1 : undefined);
    const range = `bytes ${start}-${Number(start) + part.length - 1}/${file.length}`;
    response.writeHead(206, { ...headers, 'content-range': range }).end(part);
  } catch {
    response.writeHead(404).end();
  }
}

const contentTypes: Readonly<Record<string, string>> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
};

export function pictureUrl(origin: string, name: string): string {
  return fileUrl(origin, `pictures/${name}.svg`);
}

/** Pictures and films are the same in every language. */
export function fileUrl(origin: string, path: string): string {
  return `${removeLanguage(origin)}/api/${path}`;
}

export function removeLanguage(origin: string): string {
  return origin.replace(/\/[a-z]{2}-[A-Z]{2}$/, '');
}
