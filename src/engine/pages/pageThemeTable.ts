import type { ThemeDataOverride } from '../../design/themeDocument';
import {
  createSharedLoaderWithBackgroundRetries,
  type LoadingCode,
} from '../nodes/createSharedLoaderWithBackgroundRetries';

let table: typeof ThemeDataOverride | undefined;

/** Returns the schema for reading the themes of individual pages, or undefined until its code is loaded. */
export const getPageThemeTableIfLoaded = () => table;

const loadTable = createSharedLoaderWithBackgroundRetries(async () => {
  table = (await import('../../design/themeDocument')).ThemeDataOverride;
});

/**
 * Loads the code that reads the themes of individual pages. Few pages have a theme of their own, so this code isn't in
 * the initial bundle. Returns undefined if the code is already loaded.
 */
export function startLoadingPageThemeTable(): LoadingCode | undefined {
  return table ? undefined : loadTable();
}
