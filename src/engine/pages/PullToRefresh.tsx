import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { RefreshIndicatorStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import { appText } from '../../platform/texts/appText';
import { NodeView } from '../nodes/NodeView';
import { NodeDefinition } from '../nodes/node';
import css from './PullToRefresh.module.css';
import { trackPullGesture } from './trackPullGesture';

const spinner = NodeDefinition.read({ type: 'loadingSpinner', parameters: { size: 'large', scheme: 'onLight' } });

export interface PullToRefreshProps {
  /** Called when the shopper has pulled far enough. The spinner is shown until the promise resolves. */
  readonly onRefresh: () => Promise<void>;
  readonly background?: ColorToken | undefined;
  /**
   * Whether the control belongs to the whole page. Then the shopper can pull anywhere on the page, even where it is
   * empty.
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

interface ControlProps extends Pick<PullToRefreshProps, 'onRefresh' | 'isForWholePage'> {
  /** How far the shopper must pull the page down so that releasing it starts a refresh. */
  readonly refreshAtPx: number;
  /** The distance by which the page stays pulled down while it refreshes. Default: `refreshAtPx`. */
  readonly refreshingOffsetPx?: number | undefined;
  readonly className?: string;
  readonly testId?: string | undefined;
  /** Draws the content of the gap above the page. */
  readonly children: (isPulled: boolean) => ReactNode;
}

export function PullToRefreshControl({
  refreshAtPx,
  refreshingOffsetPx = refreshAtPx,
  onRefresh,
  isForWholePage = false,
  className = '',
  ...props
}: ControlProps): ReactNode {
  const control = useRef<HTMLDivElement>(null);
  const pull = useRef<ReturnType<typeof trackPullGesture>>(undefined);
  const [isPulled, setIsPulled] = useState(false);
  const refresh = useEffectEvent(() => onRefresh());
  useEffect(() => {
    if (!control.current) return;
    const area = isForWholePage ? control.current.closest('main') : undefined;
    const options = { refreshAtPx, refreshingOffsetPx, area, refresh: () => refresh(), onActive: setIsPulled };
    pull.current = trackPullGesture(control.current, options);
    return pull.current.end;
  }, [refreshAtPx, refreshingOffsetPx, isForWholePage]);
  return (
    <div ref={control} className={css.control} data-testid={props.testId}>
      <div className={`${css.band} ${className}`}>{props.children(isPulled)}</div>
      <button
        type="button"
        className={css.button}
        aria-label={appText('refresh')}
        onClick={() => void pull.current?.refresh()}
      >
        ↻
      </button>
    </div>
  );
}
