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
  const { layer } = useNodeScope();
  const [isTakenOver, takeOver] = useTakeOver();
  const background = page.refreshIndicatorBackgroundColor;
  // With only a `pullToRefreshAction`, the page shows no control, but a component such as "customScrollView" does.
  const onRefresh = page.pullToRefresh || page.pullToRefreshAction ? onPull : undefined;
  const pull = useMemo(
    () => onRefresh && { onRefresh, background, isForWholePage: true, layer, takeOver },
    [onRefresh, background, layer, takeOver],
  );
  return { pull, isAtEdge: page.pullToRefresh && !isTakenOver };
}

/** Returns whether a component has taken over the control from the page, and the function with which it does so. */
function useTakeOver(): readonly [isTakenOver: boolean, takeOver: PagePull['takeOver']] {
  // Several components may have taken over the control, such as one in each tab.
  const [count, setCount] = useState(0);
  const takeOver = useCallback(() => {
    setCount((before) => before + 1);
    return () => setCount((before) => before - 1);
  }, []);
  return [count > 0, takeOver];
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
