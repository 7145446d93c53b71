import { Component, type ReactNode, useEffectEvent, useLayoutEffect, useState } from 'react';
import { ChunkLoadError } from '../../platform/loadChunk';
import type { ContextState } from '../state/contextState';
import { useNodeScope } from './component';
import type { NodeContext, NodeDefinition, StateObserver } from './node';
import { type NodeScope, NodeScopeContext, reportFaultOnce } from './nodeScope';

interface StatefulProps {
  readonly node: NodeDefinition;
  readonly context: NodeContext;
  readonly observers: readonly StateObserver[];
  readonly children: ReactNode;
}

/**
 * Keeps the state that a node declares in its `context` alive while the node is mounted, and runs the node's observers.
 */
export function Stateful({ node, context, observers, children }: StatefulProps): ReactNode {
  const scope = useNodeScope();
  const [state] = useState(() => scope.states.getOrCreate(context));
  const latest = useEffectEvent(() => observers);
  const isObserved = observers.length > 0;
  useLayoutEffect(() => scope.states.keepStateWhileMounted(state), [scope, state]);
  useLayoutEffect(() => state.applyStartValuesUnlessChanged(context), [state, context]);
  // A layout effect, because the shopper may tap before React runs normal effects, and the observers must not miss that
  // tap.
  useLayoutEffect(() => (isObserved ? scope.observe(state, () => latest()) : undefined), [scope, state, isObserved]);
  return (
    <StateErrorBoundary node={node} state={state}>
      {children}
    </StateErrorBoundary>
  );
}

interface StateErrorBoundaryProps {
  readonly node: NodeDefinition;
  readonly state: ContextState;
  readonly children: ReactNode;
}

interface StateErrorBoundaryState {
  readonly children: ReactNode;
  readonly fault?: unknown;
}

/**
 * Catches the error of a node that can't be drawn with the current values of its state, and draws the node again when
 * the state changes.
 */
class StateErrorBoundary extends Component<StateErrorBoundaryProps, StateErrorBoundaryState> {
  static override contextType = NodeScopeContext;
  declare context: NodeScope;
  override state: StateErrorBoundaryState = { children: this.props.children };

  static getDerivedStateFromError = toFaultState;

  static getDerivedStateFromProps(
    { children }: StateErrorBoundaryProps,
    state: StateErrorBoundaryState,
  ): StateErrorBoundaryState | null {
    return children === state.children ? null : { children, fault: undefined };
  }

  override componentDidCatch(error: unknown): void {
    reportFaultOnce(this.context, this.props.node, error);
  }

  override render(): ReactNode {
    const { state, children } = this.props;
    return this.state.fault === undefined ? children : <UntilChange state={state} then={this.drawAgain} />;
  }

  private readonly drawAgain = () => this.setState({ fault: undefined });
}

function UntilChange({ state, then }: { state: ContextState; then: () => void }): ReactNode {
  useLayoutEffect(() => state.subscribeToAllEntries(then), [state, then]);
  return null;
}

/** Errors of missing code are thrown on, because `NodeView` shows a retry button for them. */
function toFaultState(fault: unknown): { readonly fault: unknown } {
  if (fault instanceof ChunkLoadError) throw fault;
  return { fault };
}
