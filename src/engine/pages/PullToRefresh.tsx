import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { RefreshIndicatorStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import { appText } from '../../platform/texts/appText';
import { NodeView } from '../nodes/NodeView';
import { NodeDefinition } from '../nodes/node';
import { createPullToRefresh } from './createPullToRefresh';
import css from './PullToRefresh.module.css';

const spinner = NodeDefinition.read({ type: 'loadingSpinner', parameters: { size: 'large', scheme: 'onLight' } });

export interface PullToRefreshProps {
  /** Called when the shopper has pulled far enough. The spinner is shown until the promise resolves. */
  readonly onRefresh: () => Promise<void>;
  readonly background?: ColorToken | undefined;
  /**
   * Whether the shopper can pull anywhere on the page, even in its empty parts. Otherwise, the pull must begin inside
   * the parent element of this component.
   */
  readonly isForWholePage?: boolean | undefined;
}

/**
 * Lets the shopper pull down all elements that come after this component in its parent, and shows a spinner in the gap.
 */
export function PullToRefresh({ onRefresh, background, isForWholePage }: PullToRefreshProps): ReactNode {
  const style = useStyle(RefreshIndicatorStyle);
  const colors = cssClass({ background: background ?? style.backgroundColor, paddingBottom: style.bottomPadding });
  return (
    <PullToRefreshControl
      refreshAtPx={style.indicatorSize}
      onRefresh={onRefresh}
      isForWholePage={isForWholePage}
      className={colors}
    >
      {(isPulled) => isPulled && <NodeView node={spinner} />}
    </PullToRefreshControl>
  );
}

interface GestureOptions extends Pick<PullToRefreshProps, 'onRefresh' | 'isForWholePage'> {
  /** How far the shopper must pull the page down so that releasing it starts a refresh. */
  readonly refreshAtPx: number;
  /** The distance by which the page stays pulled down while it refreshes. Default: `refreshAtPx`. */
  readonly refreshingOffsetPx?: number | undefined;
}

interface ControlProps extends GestureOptions {
  readonly className?: string;
  readonly testId?: string | undefined;
  /** Draws the content of the gap that opens above the page, such as a spinner. */
  readonly children: (isPulled: boolean) => ReactNode;
}

/**
 * Refreshes the page when the shopper pulls down the elements after this component. A gap opens above these elements,
 * and shows the progress. Shoppers who use a keyboard or a screen reader get a button instead.
 */
export function PullToRefreshControl({ className = '', testId, children, ...options }: ControlProps): ReactNode {
  const { control, isPulled, refresh } = usePullGesture(options);
  return (
    <div ref={control} className={css.control} data-testid={testId}>
      <div className={`${css.band} ${className}`}>{children(isPulled)}</div>
      <button type="button" className={css.button} aria-label={appText('refresh')} onClick={refresh}>
        ↻
      </button>
    </div>
  );
}

/**
 * Returns `control`, a ref for the element that the shopper can pull down, and `refresh`, which refreshes without the
 * gesture.
 */
function usePullGesture({
  refreshAtPx,
  refreshingOffsetPx = refreshAtPx,
  onRefresh,
  isForWholePage = false,
}: GestureOptions) {
  const control = useRef<HTMLDivElement>(null);
  const gesture = useRef<ReturnType<typeof createPullToRefresh>>(undefined);
  const [isPulled, setIsPulled] = useState(false);
  const refreshPage = useEffectEvent(() => onRefresh());
  useEffect(() => {
    if (!control.current) return;
    const area = isForWholePage ? control.current.closest('main') : undefined;
    const options = { refreshAtPx, refreshingOffsetPx, area, refresh: () => refreshPage(), onActive: setIsPulled };
    gesture.current = createPullToRefresh(control.current, options);
    return gesture.current.end;
  }, [refreshAtPx, refreshingOffsetPx, isForWholePage]);
  return { control, isPulled, refresh: () => void gesture.current?.refresh() };
}
