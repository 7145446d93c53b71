import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { ShopRequest } from './shopRequest';

/** The names of the page documents in a folder: NAME.json answers the route /NAME. */
export function samplePageNames(folder: string | undefined): string[] {
  if (!folder || !existsSync(folder)) return [];
  return readdirSync(folder)
    .filter((file) => file.endsWith('.json'))
    .map((file) => basename(file, '.json'));
}

/** The page's file goes out as it is, so that a broken one reaches the app broken. */
export function samplePage({ pages, name }: ShopRequest): string | undefined {
  if (!pages || !samplePageNames(pages).includes(name)) return undefined;
  return `{"responseCode": 200, "render": [${readFileSync(join(pages, `${name}.json`), 'utf8')}]}`;
}
