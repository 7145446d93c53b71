import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { ThemeOverride } from '../../design/ThemeScope';
import type { JsonMap } from '../../records/codecs';
import { useNodeScope } from '../nodes/component';
import type { NodeScope } from '../nodes/nodeScope';
import { getPageThemeTableIfLoaded, startLoadingPageThemeTable } from './pageThemeTable';

/**
 * Draws a page with its own tokens and styles. If the theme can't be read, the error is reported and the page uses the
 * app's theme.
 */
export function PageTheme({ theme, children }: { theme: JsonMap; children: ReactNode }): ReactNode {
  const { report } = useNodeScope();
  const table = useThemeTable(report);
  const { override, error } = useMemo(() => readTheme(theme, table), [theme, table]);
  useEffect(() => {
    if (error) report({ type: 'page', error });
  }, [error, report]);
  return <ThemeOverride {...override}>{children}</ThemeOverride>;
}

/**
 * Returns the schema for reading theme documents. While the code of the schema is still loading, returns undefined, and
 * the page is drawn without its theme.
 */
function useThemeTable(report: NodeScope['report']) {
  const [table, setTable] = useState(() => getPageThemeTableIfLoaded());
  useEffect(() => {
    startLoadingPageThemeTable()?.loaded.then(
      () => setTable(getPageThemeTableIfLoaded()),
      (error) => report({ type: 'page', error }),
    );
  }, [report]);
  return table;
}

function readTheme(theme: JsonMap, table: ReturnType<typeof getPageThemeTableIfLoaded>) {
  try {
    return { override: table?.read(theme) };
  } catch (error) {
    return { error };
  }
}
