import { type ReactNode, useEffect, useMemo } from 'react';
import { ThemeOverride } from '../../design/ThemeScope';
import type { ThemeDataOverride } from '../../design/themeDocument';
import type { JsonMap } from '../../records/kinds';
import { useNodeScope } from '../nodes/component';
import { pageLookTable } from './pageLookTable';

/** Shows a page in tokens and styles of its own. What can't be read is reported, and stays as in the app's theme. */
export function PageLook({ look, children }: { look: JsonMap; children: ReactNode }): ReactNode {
  const { report } = useNodeScope();
  const { override, faults } = useMemo(() => read(look), [look]);
  useEffect(() => {
    for (const error of faults) report({ type: 'page', error });
  }, [faults, report]);
  return <ThemeOverride {...override}>{children}</ThemeOverride>;
}

function read(look: JsonMap): { override: ThemeDataOverride | undefined; faults: readonly unknown[] } {
  const faults: unknown[] = [];
  const table = pageLookTable();
  if (!table) faults.push(new Error("What reads a page's own look could not be loaded in time."));
  return { override: table?.read(look, (error) => faults.push(error)), faults };
}
