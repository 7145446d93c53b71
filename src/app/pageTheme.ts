import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { themeMode } from '../design/enumerations';
import { findBuiltInThemeOrDefault, isBuiltInTheme, type Theme } from '../design/theme';
import { retryUntilLoaded } from '../platform/loadChunk';
import { timeLimits, withTimeout } from '../platform/timeLimits';
import type { JsonMap } from '../records/codecs';
import { deepEqual } from '../records/values';
import { refreshRoutesIfOld } from '../services/actions/resources';
import type { AppServices } from '../services/appServices';
import type { ThemeReference } from '../services/navigation/navigation';

/**
 * The theme that a page asks for. One that asks for none wears the app's own theme in the phone's light or dark mode.
 * While a stored theme is read, and when nobody knows it, the page keeps what it wore, at first the theme in force.
 */
export function usePageTheme(
  app: AppServices,
  { name = '', mode }: Partial<ThemeReference> = {},
  currentTheme?: Theme | undefined,
): Theme {
  const isDark = useSyncExternalStore(subscribeToDarkMode, () => darkModeQuery.matches);
  const wanted = themeMode.names.find((known) => known === mode) ?? (isDark ? 'dark' : 'light');
  const own = useMemo(() => findBuiltInThemeOrDefault(name, wanted), [name, wanted]);
  const [stored, setStored] = useState(currentTheme);
  const isStored = name !== '' && !isBuiltInTheme(name);
  useEffect(() => {
    if (!isStored) return;
    let isWanted = true;
    const wear = (theme: Theme | undefined) => isWanted && theme && setStored(theme);
    loadThemeOrRefresh(name, app).then(wear, app.report);
    // The shop may change it while it is worn.
    const leave = app.device.documents.themes.subscribe(() => loadStoredTheme(name, app).then(wear, app.report));
    return () => {
      isWanted = false;
      leave();
    };
  }, [isStored, name, app]);
  return (isStored && stored) || own;
}

/**
 * The stored theme of the page on top, for whoever must not show the page in another look first. Undefined where it wears
 * the app's own, and where the phone doesn't have the theme yet.
 */
export async function loadStoredThemeOfTopPage(app: AppServices): Promise<Theme | undefined> {
  const { name = '' } = app.navigation.current?.theme ?? {};
  if (name === '' || isBuiltInTheme(name)) return undefined;
  // The page itself asks for it again, and reports what is wrong with it.
  return withTimeout(loadStoredTheme(name, app), timeLimits.theme).catch(() => undefined);
}

/** A theme that is missing may have come since the app last loaded its resources. */
async function loadThemeOrRefresh(name: string, app: AppServices): Promise<Theme | undefined> {
  let theme = await loadStoredTheme(name, app);
  if (!theme && !missingThemes.has(name)) {
    if (await refreshRoutesIfOld(app)) missingThemes.add(name);
    theme = await loadStoredTheme(name, app);
    if (!theme && missingThemes.has(name))
      app.report(new Error(`There is no theme "${name}". Add it to the "themes" of the configuration.`));
  }
  return theme;
}

async function loadStoredTheme(name: string, { device }: AppServices): Promise<Theme | undefined> {
  const document = await device.documents.themes.get(name);
  if (!document) return undefined;
  const { ThemeDocument } = await retryUntilLoaded(() => import('../design/themeDocument'));
  const last = parsedThemes.get(name);
  if (last && deepEqual(last.document, document)) return last.theme;
  const theme = ThemeDocument.read(document);
  parsedThemes.set(name, { document, theme });
  return theme;
}

/** Themes that the shop doesn't have, though its pages name them. It is asked for each once. */
const missingThemes = new Set<string>();

/** Pages that follow each other wear the same theme, which is then read and drawn once, also when it comes again. */
const parsedThemes = new Map<string, { readonly document: JsonMap; readonly theme: Theme }>();

const darkModeQuery = matchMedia('(prefers-color-scheme: dark)');

function subscribeToDarkMode(listener: () => void): () => void {
  darkModeQuery.addEventListener('change', listener);
  return () => darkModeQuery.removeEventListener('change', listener);
}
