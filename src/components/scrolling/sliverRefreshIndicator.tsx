import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { PullToRefreshControl } from '../../engine/pages/PullToRefresh';
import { useTakeOverPullToRefresh } from '../../engine/pages/usePullToRefresh';
import { delay } from '../../platform/timeLimits';
import { requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';

const SliverRefreshIndicatorDefinition = record('SliverRefreshIndicatorDefinition', {
  ...header,
  /** The node that is shown in the gap above the content while it is pulled down. */
  child: requiredOrNull(bound.node()),
  /** The action that runs when the content is pulled down. Default: what the page does when it is pulled down. */
  onRefresh: action(),
  /** How far the content must be pulled down before the action runs, in pixels. */
  refreshTriggerPullDistance: bound.real(64),
  /** The height of the gap while the action is waiting, in pixels. */
  refreshIndicatorExtent: bound.real(64),
  /** How long to wait before `onRefresh` runs. */
  delayMs: bound.milliseconds(1000),
});

/**
 * Lets shoppers pull down the part of a scroll view that is below this component. The gap above that part shows the
 * `child`.
 */
export const sliverRefreshIndicator = component(
  SliverRefreshIndicatorDefinition,
  ({ child, onRefresh, refreshTriggerPullDistance, refreshIndicatorExtent, delayMs }, self) => {
    const page = useTakeOverPullToRefresh();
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
