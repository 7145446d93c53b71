import { type ReactNode, useEffect, useMemo, useReducer } from 'react';
import { ThemeOverride } from '../../design/ThemeScope';
import type { JsonMap } from '../../records/codecs';
import { useNodeScope } from '../nodes/component';
import { loadedPageThemeTable, loadPageThemeTable } from './pageThemeTable';

/** Shows a page in tokens and styles of its own. Those that can't be read are reported, and the app's theme stays. */
export function PageTheme({ theme, children }: { theme: JsonMap; children: ReactNode }): ReactNode {
  const { report } = useNodeScope();
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const table = loadedPageThemeTable();
  const { override, error } = useMemo(() => read(theme, table), [theme, table]);
  useEffect(() => {
    // The page is not kept waiting for ever.
    loadPageThemeTable()?.loaded.then(drawAgain, (error) => report({ type: 'page', error }));
  }, [report]);
  useEffect(() => {
    if (error) report({ type: 'page', error });
  }, [error, report]);
  return <ThemeOverride {...override}>{children}</ThemeOverride>;
}

function read(look: JsonMap, table: ReturnType<typeof loadedPageThemeTable>) {
  try {
    return { override: table?.read(look) };
  } catch (error) {
    return { error };
  }
}
