import type { ThemeDataOverride } from '../../design/themeDocument';

let table: typeof ThemeDataOverride | undefined;

/** What reads a page's own look, once it is loaded. */
export const pageLookTable = () => table;

/** Few pages have a look of their own. Undefined when what reads it is there already. */
export function loadPageLookTable(): Promise<void> | undefined {
  if (table) return undefined;
  return import('../../design/themeDocument').then((module) => {
    table = module.ThemeDataOverride;
  });
}
