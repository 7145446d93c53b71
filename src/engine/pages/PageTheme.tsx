import { type ReactNode, useEffect, useMemo, useReducer } from 'react';
import { ThemeOverride } from '../../design/ThemeScope';
import type { JsonMap } from '../../records/codecs';
import { useNodeScope } from '../nodes/component';
import { findLoadedPageThemeTable, loadPageThemeTable } from './pageThemeTable';

/**
 * Draws a page with its own tokens and styles. If these can't be read, the error is reported and the page uses the
 * app's theme.
 */
export function PageTheme({ theme, children }: { theme: JsonMap; children: ReactNode }): ReactNode {
  const { report } = useNodeScope();
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const table = findLoadedPageThemeTable();
  const { override, error } = useMemo(() => readTheme(theme, table), [theme, table]);
  useEffect(() => {
    // The page appears without its theme if the code for it loads slowly, and is drawn again with the theme.
    loadPageThemeTable()?.loaded.then(drawAgain, (error) => report({ type: 'page', error }));
  }, [report]);
  useEffect(() => {
    if (error) report({ type: 'page', error });
  }, [error, report]);
  return <ThemeOverride {...override}>{children}</ThemeOverride>;
}

function readTheme(theme: JsonMap, table: ReturnType<typeof findLoadedPageThemeTable>) {
  try {
    return { override: table?.read(theme) };
  } catch (error) {
    return { error };
  }
}
