import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { PullToRefreshControl } from '../../engine/pages/PullToRefresh';
import { useMovePullToRefreshHere } from '../../engine/pages/usePullToRefresh';
import { delay } from '../../platform/timeLimits';
import { requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';

const SliverRefreshIndicatorDefinition = record('SliverRefreshIndicatorDefinition', {
  ...header,
  /** The node to show above the content while the content is pulled down. */
  child: requiredOrNull(bound.node()),
  /** The action that runs when the content is pulled down. Default: the refresh action of the page. */
  onRefresh: action(),
  /** How far the content must be pulled down before the action runs, in pixels. */
  refreshTriggerPullDistance: bound.real(64),
  /**
   * The height of the gap that stays open above the content until `onRefresh` runs, in pixels. The `child` is shown in
   * this gap.
   */
  refreshIndicatorExtent: bound.real(64),
  /** How long to wait before `onRefresh` runs. */
  delayMs: bound.milliseconds(1000),
});

/**
 * Pull-to-refresh for the content below this component. The `child` is shown above the content while the content is
 * pulled down.
 */
export const sliverRefreshIndicator = component(
  SliverRefreshIndicatorDefinition,
  ({ child, onRefresh, refreshTriggerPullDistance, refreshIndicatorExtent, delayMs }, self) => {
    const page = useMovePullToRefreshHere();
    const refresh = async () => {
      if (!onRefresh && page) return page.onRefresh();
      await delay(delayMs);
      onRefresh?.();
    };
    return (
      <PullToRefreshControl
        refreshAtPx={refreshTriggerPullDistance}
        refreshingOffsetPx={refreshIndicatorExtent}
        onRefresh={refresh}
        isForWholePage={!onRefresh && page !== undefined}
        testId={self.root['data-testid']}
      >
        {() => <NodeView node={child} />}
      </PullToRefreshControl>
    );
  },
  { padding: 'no' },
);
