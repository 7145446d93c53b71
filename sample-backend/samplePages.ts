import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { ShopRequest } from './shopRequest';

/** The names of the page documents in a folder. The app shows NAME.json under the route /NAME. */
export function samplePageNames(folder: string | undefined): string[] {
  if (!folder || !existsSync(folder)) return [];
  return readdirSync(folder)
    .filter((file) => file.endsWith('.json'))
    .map((file) => basename(file, '.json'));
}

/** Sends the file without parsing it, so that developers can see how the app reacts to invalid JSON. */
export function samplePage({ pagesFolder, name }: ShopRequest): string | undefined {
  if (!pagesFolder || !samplePageNames(pagesFolder).includes(name)) return undefined;
  return `{"responseCode": 200, "render": [${readFileSync(join(pagesFolder, `${name}.json`), 'utf8')}]}`;
}
