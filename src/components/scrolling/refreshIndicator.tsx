import type { ReactNode } from 'react';
import { RefreshIndicatorStyle } from '../../design/styles/pages';
import { useStyle } from '../../design/ThemeScope';
import { type ColorToken, color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { PullToRefresh } from '../../engine/pages/PullToRefresh';
import { delay } from '../../platform/timeLimits';
import { required, requiredOrNull } from '../../records/codecs';
import { nested, record } from '../../records/record';
import css from './refreshIndicator.module.css';

const RefreshIndicatorStyleOverrides = record('RefreshIndicatorStyleOverrides', {
  /** The background colour of the spinner. */
  backgroundColor: bound.oneOf(color)(),
});

const RefreshIndicatorDefinition = record('RefreshIndicatorDefinition', {
  ...header,
  /** The action that runs when the child is pulled down. */
  onRefresh: requiredOrNull(action()),
  child: required(bound.node()),
  styleOverrides: nested(RefreshIndicatorStyleOverrides)(),
});

/** Lets shoppers pull down the child to refresh it. */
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

/**
 * Content that shoppers can pull down to run an action. The spinner doesn't wait for a response, but disappears after a
 * time that the theme sets.
 */
export function Refreshable({ onRefresh, background, testId, children }: Props): ReactNode {
  const { completeDurationTimeInSeconds } = useStyle(RefreshIndicatorStyle);
  const refresh = () => {
    onRefresh?.();
    return delay(completeDurationTimeInSeconds * 1000);
  };
  return (
    <div className={css.pulled} data-testid={testId}>
      <PullToRefresh onRefresh={refresh} background={background} />
      {children}
    </div>
  );
}
