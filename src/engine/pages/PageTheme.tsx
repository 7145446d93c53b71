import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { ThemeOverride } from '../../design/ThemeScope';
import type { JsonMap } from '../../records/codecs';
import { useNodeScope } from '../nodes/component';
import { findLoadedPageThemeTable, startLoadingPageThemeTable } from './pageThemeTable';

/**
 * Draws a page with its own tokens and styles. If these can't be read, the error is reported and the page uses the
 * app's theme.
 */
export function PageTheme({ theme, children }: { theme: JsonMap; children: ReactNode }): ReactNode {
  const { report } = useNodeScope();
  /** Reads theme documents. Undefined until its code is loaded; the page then appears without its theme at first. */
  const [table, setTable] = useState(findLoadedPageThemeTable);
  useEffect(() => {
    startLoadingPageThemeTable()?.loaded.then(
      () => setTable(findLoadedPageThemeTable),
      (loadError) => report({ type: 'page', error: loadError }),
    );
  }, [report]);
  const { override, error } = useMemo(() => readTheme(theme, table), [theme, table]);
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
