import type { ThemeDataOverride } from '../../design/themeDocument';
import { createSharedLoader, type LoadingCode } from '../nodes/createSharedLoader';

let table: typeof ThemeDataOverride | undefined;

/** What reads a page's own look, once it is loaded. */
export const loadedPageThemeTable = () => table;

const part = createSharedLoader(async () => {
  table = (await import('../../design/themeDocument')).ThemeDataOverride;
});

/** Few pages have a look of their own. Undefined when what reads it is there already. */
export function loadPageThemeTable(): LoadingCode | undefined {
  return table ? undefined : part();
}
