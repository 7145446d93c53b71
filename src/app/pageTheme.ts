import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { themeMode } from '../design/enumerations';
import { getBuiltInTheme, isBuiltInTheme, type Theme } from '../design/theme';
import { retryWhileCodeFailsToLoad } from '../platform/loadChunk';
import { timeLimits, withTimeout } from '../platform/timeLimits';
import type { JsonMap } from '../records/codecs';
import { deepEqual } from '../records/values';
import { refreshOldRoutes } from '../services/actions/resources';
import type { AppServices } from '../services/appServices';
import type { ThemeReference } from '../services/navigation/navigation';

/**
 * Returns the theme of a page. A page without a theme of its own gets the app's theme, in the phone's light or dark
 * mode. A new page begins with `currentTheme` if its own theme has to be loaded first.
 */
export function usePageTheme(
  app: AppServices,
  { name = '', mode }: Partial<ThemeReference> = {},
  currentTheme?: Theme | undefined,
): Theme {
  const isDark = useSyncExternalStore(subscribeToDarkMode, () => darkModeQuery.matches);
  const wantedMode = themeMode.names.find((known) => known === mode) ?? (isDark ? 'dark' : 'light');
  const builtIn = useMemo(() => getBuiltInTheme(name, wantedMode), [name, wantedMode]);
  const isBuiltIn = name === '' || isBuiltInTheme(name);
  const stored = useStoredTheme(isBuiltIn ? undefined : name, app, currentTheme);
  return stored ?? builtIn;
}

/**
 * Returns the theme with this name from the shop's configuration. Until the theme has loaded, or if it doesn't exist,
 * returns the previous theme. Returns undefined if `name` is undefined.
 */
function useStoredTheme(name: string | undefined, app: AppServices, firstTheme: Theme | undefined): Theme | undefined {
  const [theme, setTheme] = useState(firstTheme);
  useEffect(() => {
    if (name === undefined) return;
    let isCurrent = true;
    const show = (loaded: Theme | undefined) => {
      if (isCurrent && loaded) setTheme(loaded);
    };
    loadTheme(name, app).then(show, app.report);
    // The backend may change the theme while the page is open.
    const unsubscribe = app.device.documents.themes.subscribe(() => loadStoredTheme(name, app).then(show, app.report));
    return () => {
      isCurrent = false;
      unsubscribe();
    };
  }, [name, app]);
  return name === undefined ? undefined : theme;
}

/**
 * Loads the theme of the top page, so that the page doesn't appear in another theme first. Returns undefined if the
 * page uses a built-in theme, or if the phone doesn't have the theme yet.
 */
export async function loadStoredThemeOfTopPage(app: AppServices): Promise<Theme | undefined> {
  const { name = '' } = app.navigation.currentPage?.theme ?? {};
  if (name === '' || isBuiltInTheme(name)) return undefined;
  // An error is ignored here, because the page itself loads the theme again and reports the error.
  return withTimeout(loadStoredTheme(name, app), timeLimits.theme).catch(() => undefined);
}

/**
 * Loads a stored theme. If it is missing, loads the configuration again, because the backend may have added the theme.
 */
async function loadTheme(name: string, app: AppServices): Promise<Theme | undefined> {
  const storedTheme = await loadStoredTheme(name, app);
  if (storedTheme || missingThemes.has(name)) return storedTheme;
  const { areUpToDate } = await refreshOldRoutes(app);
  const newTheme = await loadStoredTheme(name, app);
  if (!newTheme && areUpToDate) {
    missingThemes.add(name);
    app.report(new Error(`There is no theme "${name}". Add it to the "themes" of the configuration.`));
  }
  return newTheme;
}

/** Returns a theme that the phone has stored, or undefined if it has none with this name. */
async function loadStoredTheme(name: string, { device }: AppServices): Promise<Theme | undefined> {
  const document = await device.documents.themes.get(name);
  if (!document) return undefined;
  const { ThemeDocument } = await retryWhileCodeFailsToLoad(() => import('../design/themeDocument'));
  const last = parsedThemes.get(name);
  if (last && deepEqual(last.document, document)) return last.theme;
  const theme = ThemeDocument.read(document);
  parsedThemes.set(name, { document, theme });
  return theme;
}

/** Themes that pages use, but the configuration doesn't have. The app looks for each of them only once. */
const missingThemes = new Set<string>();

/**
 * The themes that were read from documents. Pages with the same theme share one object, so that React has nothing to
 * draw again, even if the backend sends the theme a second time.
 */
const parsedThemes = new Map<string, { readonly document: JsonMap; readonly theme: Theme }>();

const darkModeQuery = matchMedia('(prefers-color-scheme: dark)');

function subscribeToDarkMode(listener: () => void): () => void {
  darkModeQuery.addEventListener('change', listener);
  return () => darkModeQuery.removeEventListener('change', listener);
}
