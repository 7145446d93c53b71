import { type ReactNode, useEffect, useMemo, useReducer } from 'react';
import { ThemeOverride } from '../../design/ThemeScope';
import type { JsonMap } from '../../records/codecs';
import { useNodeScope } from '../nodes/component';
import { comingPageLook, pageLookTable } from './pageLookTable';

/** Shows a page in tokens and styles of its own. Those that can't be read are reported, and the app's theme stays. */
export function PageLook({ look, children }: { look: JsonMap; children: ReactNode }): ReactNode {
  const { report } = useNodeScope();
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const table = pageLookTable();
  const { override, error } = useMemo(() => read(look, table), [look, table]);
  useEffect(() => {
    // The page is not kept waiting for ever.
    comingPageLook()?.there.then(drawAgain, (error) => report({ type: 'page', error }));
  }, [report]);
  useEffect(() => {
    if (error) report({ type: 'page', error });
  }, [error, report]);
  return <ThemeOverride {...override}>{children}</ThemeOverride>;
}

function read(look: JsonMap, table: ReturnType<typeof pageLookTable>) {
  try {
    return { override: table?.read(look) };
  } catch (error) {
    return { error };
  }
}
