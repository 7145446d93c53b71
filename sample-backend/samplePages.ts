import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { ShopRequest } from './shopRequest';

/** Returns the names of the page documents in a folder. The app shows "bread.json" under the route "/bread". */
export function findSamplePageNames(folder: string | undefined): string[] {
  if (!folder || !existsSync(folder)) return [];
  return readdirSync(folder)
    .filter((file) => file.endsWith('.json'))
    .map((file) => basename(file, '.json'));
}

/**
 * GET /api/sample/NAME: a response with the text of the page's file. The backend doesn't parse the file, so that
 * developers can see how the app reacts to invalid JSON.
 */
export function samplePage({ pagesFolder, name }: ShopRequest): string | undefined {
  if (!pagesFolder || !findSamplePageNames(pagesFolder).includes(name)) return undefined;
  return `{"responseCode": 200, "render": [${readFileSync(join(pagesFolder, `${name}.json`), 'utf8')}]}`;
}
