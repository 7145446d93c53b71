import { createContext, use, useCallback, useLayoutEffect, useMemo, useState } from 'react';
import { useNodeScope } from '../nodes/component';
import type { Layer } from '../overlays/layer';
import type { PullToRefreshProps } from './PullToRefresh';
import type { PageScaffold } from './pageScaffold';

interface PagePull extends PullToRefreshProps {
  readonly layer: Layer;
  /**
   * Removes the page's own control while another component shows one instead. Returns a function that brings the page's
   * control back.
   */
  takeOver(): () => void;
}

export const PagePullContext = createContext<PagePull | undefined>(undefined);

/**
 * Returns the properties of the page's pull-to-refresh control, and whether the page itself shows the control at its top.
 */
export function usePagePullToRefresh(page: PageScaffold, onPull: (() => Promise<void>) | undefined) {
  // How many components show the pull-to-refresh control themselves, so that the page doesn't show it. There may be
  // several, such as one in each tab.
  const [takeOverCount, setTakeOverCount] = useState(0);
  const takeOver = useCallback(() => {
    setTakeOverCount((count) => count + 1);
    return () => setTakeOverCount((count) => count - 1);
  }, []);
  const background = page.refreshIndicatorBackgroundColor;
  const { layer } = useNodeScope();
  const onRefresh = page.pullToRefresh || page.pullToRefreshAction ? onPull : undefined;
  const pull = useMemo(
    () => onRefresh && { onRefresh, background, isForWholePage: true, layer, takeOver },
    [onRefresh, background, layer, takeOver],
  );
  return { pull, isAtEdge: page.pullToRefresh && takeOverCount === 0 };
}

/**
 * Lets a component show the page's pull-to-refresh control in a better place than the top edge, such as below a
 * collapsing header.
 */
export function useTakeOverPullToRefresh(): PullToRefreshProps | undefined {
  const pagePull = use(PagePullContext);
  const { layer } = useNodeScope();
  // Dialogs and trays above the page don't refresh it.
  const pull = pagePull?.layer === layer ? pagePull : undefined;
  const takeOver = pull?.takeOver;
  useLayoutEffect(() => takeOver?.(), [takeOver]);
  return pull;
}
