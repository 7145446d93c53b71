/*
 * Draws two components that run an action when content is pulled down: one wraps its child, the
 * other stands among the parts of a scroll view. The wrapping one leaves its work to
 * `Refreshable`, while the other asks `useTakenPull` for the refresh of the page and falls back on
 * it if it has no action itself. Both give the pull control a function that returns a promise.
 */
import type { ReactNode } from 'react';
import { RefreshIndicatorStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { PullControl, PullToRefresh } from '../../engine/pages/PullToRefresh';
import { useTakenPull } from '../../engine/pages/pagePull';
import { RefreshIndicatorDefinition, SliverRefreshIndicatorDefinition } from './definitions';
import css from './refresh.module.css';

/** Lets its child be pulled down. */
export const refreshIndicator = component(
  RefreshIndicatorDefinition,
  ({ child, onRefresh, styleOverrides }, self) => (
    <Refreshable onRefresh={onRefresh} background={styleOverrides?.backgroundColor} testId={self.root['data-testid']}>
      <NodeView node={child} />
    </Refreshable>
  ),
  { padding: 'no' },
);

interface Props {
  readonly onRefresh: (() => void) | undefined;
  readonly background?: ColorToken | undefined;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/** The spinner stays for as long as the theme says, and waits for no answer. */
export function Refreshable({ onRefresh, background, testId, children }: Props): ReactNode {
  const { completeDurationTimeInSeconds } = useStyle(RefreshIndicatorStyle);
  const refresh = () => {
    // The action returns nothing to wait for, so the promise below only measures time: a theme
    // value of 2 gives 2000 ms.
    onRefresh?.();
    return after(completeDurationTimeInSeconds * 1000);
  };
  return (
    <div className={css.pulled} data-testid={testId}>
      <PullToRefresh onRefresh={refresh} background={background} />
      {children}
    </div>
  );
}

/** Lets all that follows it in a scroll view be pulled down, and shows its child in the gap. */
export const sliverRefreshIndicator = component(
  SliverRefreshIndicatorDefinition,
  ({ child, onRefresh, refreshTriggerPullDistance, refreshIndicatorExtent, delayMs }, self) => {
    const page = useTakenPull();
    const refresh = async () => {
      // The refresh of the page skips the delay, and its result is passed on. If `onRefresh` is
      // set, the page's refresh isn't called from here. If neither exists, only the delay passes.
      if (!onRefresh && page) return page.onRefresh();
      await after(delayMs);
      onRefresh?.();
    };
    return (
      <PullControl
        armedAt={refreshTriggerPullDistance}
        extent={refreshIndicatorExtent}
        onRefresh={refresh}
        isPages={!onRefresh && page !== undefined}
        testId={self.root['data-testid']}
      >
        {() => <NodeView node={child} />}
      </PullControl>
    );
  },
  { padding: 'no' },
);

/**
 * The promise never rejects, and the timer can't be cancelled, so it also runs out after the
 * component is gone.
 */
function after(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
