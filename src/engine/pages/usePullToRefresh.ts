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
   * Call this when a component shows the pull-to-refresh control itself. The page then no longer shows the control at
   * its top. Returns a function to call when the component is removed.
   */
  addOtherPlace(): () => void;
}

export const PagePullContext = createContext<PagePull | undefined>(undefined);

/**
 * Returns the settings of a page's pull-to-refresh control, and whether the control is at the top of the page. The
 * control isn't at the top while a component shows it in another place, such as below a collapsing header: see
 * `useMovePullToRefreshHere`.
 */
export function usePagePull(
  page: PageScaffold,
  onPull: (() => Promise<void>) | undefined,
): { readonly pull: PagePull | undefined; readonly isControlAtTop: boolean } {
  const { layer } = useNodeScope();
  const { hasOtherPlace, addOtherPlace } = useOtherPlacesOfControl();
  const background = page.refreshIndicatorBackgroundColor;
  // If a document sets `pullToRefreshAction` but not `pullToRefresh`, the page itself shows no pull-to-refresh control,
  // but a "customScrollView" on the page can show one.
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
 * Call this in a component that shows the page's pull-to-refresh control itself, for example below a collapsing header.
 * The control then disappears from the top of the page. Returns the props for the control, or undefined if the page
 * can't be pulled.
 */
export function useMovePullToRefreshHere(): PullToRefreshProps | undefined {
  const pagePull = use(PagePullContext);
  const { layer } = useNodeScope();
  // Pulling down in a dialog or tray must not refresh the page below it.
  const pull = pagePull?.layer === layer ? pagePull : undefined;
  useLayoutEffect(() => pull?.addOtherPlace(), [pull]);
  return pull;
}
