import { RefreshIndicatorStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { PullControl, PullToRefresh } from '../../engine/pages/PullToRefresh';
import { useTakenPull } from '../../engine/pages/pagePull';
import { RefreshIndicatorDefinition, SliverRefreshIndicatorDefinition } from './definitions';
import css from './refresh.module.css';

/** Lets its child be pulled down. */
export const refreshIndicator = component(
  RefreshIndicatorDefinition,
  ({ child, onRefresh, styleOverrides }, self) => {
    const { completeDurationTimeInSeconds } = useStyle(RefreshIndicatorStyle);
    const refresh = () => {
      onRefresh();
      return after(completeDurationTimeInSeconds * 1000);
    };
    return (
      <div {...self.root} className={css.pulled}>
        <PullToRefresh onRefresh={refresh} background={styleOverrides?.backgroundColor} />
        <NodeView node={child} />
      </div>
    );
  },
  { padding: 'no' },
);

/** Lets all that follows it in a scroll view be pulled down, and shows its child in the gap. */
export const sliverRefreshIndicator = component(
  SliverRefreshIndicatorDefinition,
  ({ child, onRefresh, refreshTriggerPullDistance, refreshIndicatorExtent, delayMs }, self) => {
    const page = useTakenPull();
    const refresh = async () => {
      if (!onRefresh && page) return page.onRefresh();
      await after(delayMs);
      onRefresh?.();
    };
    return (
      <PullControl
        armedAt={refreshTriggerPullDistance}
        extent={refreshIndicatorExtent}
        onRefresh={refresh}
        testId={self.root['data-testid']}
      >
        {() => <NodeView node={child} />}
      </PullControl>
    );
  },
  { padding: 'no' },
);

function after(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
