import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { basename, extname } from 'node:path';

/**
 * The pictures and films of the shop, all our own. The film's frames were drawn on a canvas, 25 for each second, and put
 * together with "ffmpeg -framerate 25 -i %04d.png -c:v libvpx-vp9 -pix_fmt yuv420p -b:v 0 -crf 36".
 */
const folder = new URL('./pictures/', import.meta.url);

const contentTypes: Readonly<Record<string, string>> = {
  '.svg': 'image/svg+xml',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
};

export async function sendPicture(path: string, response: ServerResponse): Promise<void> {
  try {
    const { pathname } = new URL(path, folder);
    const picture = await readFile(new URL(basename(pathname), folder));
    const headers = {
      'content-type': contentTypes[extname(pathname)],
      'cache-control': 'public, max-age=86400',
      'accept-ranges': 'bytes',
    };
    // Players ask for a film part by part.
    const [, start, end] = /^bytes=(\d+)-(\d*)$/.exec(response.req.headers.range ?? '') ?? [];
    if (start === undefined) return void response.writeHead(200, headers).end(picture);
    const part = picture.subarray(Number(start), end ? Number(end) + 1 : undefined);
    const range = `bytes ${start}-${Number(start) + part.length - 1}/${picture.length}`;
    response.writeHead(206, { ...headers, 'content-range': range }).end(part);
  } catch {
    response.writeHead(404).end();
  }
}

/** Pictures are the same in all languages. */
export function pictureAddress(origin: string, name: string): string {
  return `${origin.replace(/\/[a-z]{2}-[A-Z]{2}$/, '')}/api/pictures/${name}.svg`;
}
