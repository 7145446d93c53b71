import { createContext, use, useCallback, useLayoutEffect, useMemo, useState } from 'react';
import { useNodeScope } from '../nodes/component';
import type { Layer } from '../overlays/layer';
import type { PullToRefreshProps } from './PullToRefresh';
import type { PageScaffold } from './pageScaffold';

interface PagePull extends PullToRefreshProps {
  readonly layer: Layer;
  /** The result gives the control back to the page. */
  take(): () => void;
}

export const PagePullContext = createContext<PagePull | undefined>(undefined);

/** What the page does when it is pulled down, and whether the control for it stands at the page's upper edge. */
export function usePullToRefresh(page: PageScaffold, onPull: (() => Promise<void>) | undefined) {
  const [takers, setTakers] = useState(0);
  const take = useCallback(() => {
    setTakers((count) => count + 1);
    return () => setTakers((count) => count - 1);
  }, []);
  const background = page.refreshIndicatorBackgroundColor;
  const { layer } = useNodeScope();
  const onRefresh = page.pullToRefresh || page.pullToRefreshAction ? onPull : undefined;
  const pull = useMemo(
    () => onRefresh && { onRefresh, background, isPages: true, layer, take },
    [onRefresh, background, layer, take],
  );
  return { pull, isAtEdge: page.pullToRefresh && takers === 0 };
}

/** For a part of the page that has a better place for the page's control than its upper edge. */
export function useTakeOverPullToRefresh(): PullToRefreshProps | undefined {
  const around = use(PagePullContext);
  const { layer } = useNodeScope();
  // What lies over the page doesn't pull it.
  const pull = around?.layer === layer ? around : undefined;
  const take = pull?.take;
  useLayoutEffect(() => take?.(), [take]);
  return pull;
}
