import { createContext, use, useCallback, useLayoutEffect, useMemo, useState } from 'react';
import { useNodeScope } from '../nodes/component';
import type { Ground } from '../overlays/ground';
import type { PullToRefreshProps } from './PullToRefresh';
import type { PageScaffold } from './scaffold';

interface PagePull extends PullToRefreshProps {
  readonly ground: Ground;
  /** The result gives the control back to the page. */
  take(): () => void;
}

export const PagePullContext = createContext<PagePull | undefined>(undefined);

/** What the page does when it is pulled down, and whether the control for it stands at the page's upper edge. */
export function usePagePull(page: PageScaffold, onPull: (() => Promise<void>) | undefined) {
  const [takers, setTakers] = useState(0);
  const take = useCallback(() => {
    setTakers((count) => count + 1);
    return () => setTakers((count) => count - 1);
  }, []);
  const background = page.refreshIndicatorBackgroundColor;
  const { ground } = useNodeScope();
  const onRefresh = page.pullToRefresh || page.pullToRefreshAction ? onPull : undefined;
  const pull = useMemo(
    () => onRefresh && { onRefresh, background, isPages: true, ground, take },
    [onRefresh, background, ground, take],
  );
  return { pull, isAtEdge: page.pullToRefresh && takers === 0 };
}

/** For a part of the page that has a better place for the page's control than its upper edge. */
export function useTakenPull(): PullToRefreshProps | undefined {
  const around = use(PagePullContext);
  const { ground } = useNodeScope();
  // What lies over the page doesn't pull it.
  const pull = around?.ground === ground ? around : undefined;
  const take = pull?.take;
  useLayoutEffect(() => take?.(), [take]);
  return pull;
}
