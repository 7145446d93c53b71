import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { basename } from 'node:path';

const folder = new URL('./pictures/', import.meta.url);

export async function sendPicture(path: string, response: ServerResponse): Promise<void> {
  try {
    const picture = await readFile(new URL(basename(path), folder));
    response.writeHead(200, { 'content-type': 'image/svg+xml', 'cache-control': 'public, max-age=86400' });
    response.end(picture);
  } catch {
    response.writeHead(404).end();
  }
}

/** Pictures are the same in all languages. */
export function pictureAddress(origin: string, name: string): string {
  return `${origin.replace(/\/[a-z]{2}-[A-Z]{2}$/, '')}/api/pictures/${name}.svg`;
}
