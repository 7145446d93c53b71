import { createContext, use, useCallback, useLayoutEffect, useMemo, useState } from 'react';
import { useNodeScope } from '../nodes/component';
import type { Layer } from '../overlays/layer';
import type { PullToRefreshProps } from './PullToRefresh';
import type { PageScaffold } from './pageScaffold';

/** The pull-to-refresh control of a page. It is usually at the top, but a component can show it in another place. */
interface PagePull extends PullToRefreshProps {
  /** The layer of the page itself, never that of a dialog or tray above it. */
  readonly layer: Layer;
  /**
   * Call this when a component shows the control in another place. The control is then removed from the top of the
   * page. Returns a function to call when that component is removed.
   */
  addOtherPlace(): () => void;
}

export const PagePullContext = createContext<PagePull | undefined>(undefined);

/**
 * Returns the settings of a page's pull-to-refresh control, and whether the page itself shows the control at its top.
 * While a component shows the control in another place, such as below a collapsing header, the page doesn't: see
 * `useMovePullToRefreshHere`.
 */
export function usePagePull(
  page: PageScaffold,
  onPull: (() => Promise<void>) | undefined,
): { readonly pull: PagePull | undefined; readonly isControlAtTop: boolean } {
  const { layer } = useNodeScope();
  const { hasOtherPlace, addOtherPlace } = useOtherPlacesOfControl();
  const background = page.refreshIndicatorBackgroundColor;
  // If a document sets only `pullToRefreshAction`, the control never appears at the top of the page, but a
  // "customScrollView" on the page can show it.
  const isControlAllowed = page.pullToRefresh || page.pullToRefreshAction !== undefined;
  const onRefresh = isControlAllowed ? onPull : undefined;
  const pull = useMemo(
    () => onRefresh && { onRefresh, background, isForWholePage: true, layer, addOtherPlace },
    [onRefresh, background, layer, addOtherPlace],
  );
  return { pull, isControlAtTop: page.pullToRefresh && !hasOtherPlace };
}

/**
 * Counts the components that currently show the pull-to-refresh control somewhere other than at the top of the page.
 */
function useOtherPlacesOfControl(): { readonly hasOtherPlace: boolean } & Pick<PagePull, 'addOtherPlace'> {
  const [count, setCount] = useState(0);
  const addOtherPlace = useCallback(() => {
    setCount((previous) => previous + 1);
    return () => setCount((previous) => previous - 1);
  }, []);
  return { hasOtherPlace: count > 0, addOtherPlace };
}

/**
 * Lets a component show the page's pull-to-refresh control in a better place than the top edge, such as below a
 * collapsing header.
 */
export function useMovePullToRefreshHere(): PullToRefreshProps | undefined {
  const pagePull = use(PagePullContext);
  const { layer } = useNodeScope();
  // Pulling down in a dialog or tray must not refresh the page below it.
  const pull = pagePull?.layer === layer ? pagePull : undefined;
  useLayoutEffect(() => pull?.addOtherPlace(), [pull]);
  return pull;
}
