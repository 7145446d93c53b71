import { type ReactNode, useEffect, useMemo } from 'react';
import { ThemeOverride } from '../../design/ThemeScope';
import type { ThemeDataOverride } from '../../design/themeDocument';
import type { JsonMap } from '../../records/kinds';
import { useNodeScope } from '../nodes/component';
import { pageLookTable } from './pageLookTable';

/** Shows a page in tokens and styles of its own. Those that can't be read are reported, and the app's theme stays. */
export function PageLook({ look, children }: { look: JsonMap; children: ReactNode }): ReactNode {
  const { report } = useNodeScope();
  const { override, error } = useMemo(() => read(look), [look]);
  useEffect(() => {
    if (error) report({ type: 'page', error });
  }, [error, report]);
  return <ThemeOverride {...override}>{children}</ThemeOverride>;
}

function read(look: JsonMap): { override?: ThemeDataOverride | undefined; error?: unknown } {
  try {
    const table = pageLookTable();
    if (!table) throw new Error("What reads a page's own look could not be loaded in time.");
    return { override: table.read(look) };
  } catch (error) {
    return { error };
  }
}
