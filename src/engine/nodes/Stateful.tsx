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
 * All nodes of a page whose contexts have the same id share one state.
 */
export function Stateful({ node, context, observers, children }: StatefulProps): ReactNode {
  const scope = useNodeScope();
  const state = useDeclaredState(context, scope);
  useStateObservers(observers, state, scope);
  return (
    <StateErrorBoundary node={node} state={state}>
      {children}
    </StateErrorBoundary>
  );
}

/** Returns the state that a node declares in its `context`, and keeps the state while the node is mounted. */
function useDeclaredState(context: NodeContext, scope: NodeScope): ContextState {
  // Create the state during the first render, because the children read the state in their first render, too.
  const [state] = useState(() => scope.states.takeOverOrCreateStateForNode(context));
  useLayoutEffect(() => scope.states.keepStateWhileMounted(state), [scope, state]);
  // Apply the start values of this node. The state doesn't have them yet if another node has created the state, or if
  // the backend has sent this node again with new start values.
  useLayoutEffect(() => state.applyStartValuesOncePerMount(context), [state, context]);
  return state;
}

function useStateObservers(observers: readonly StateObserver[], state: ContextState, scope: NodeScope): void {
  const getLatestObservers = useEffectEvent(() => observers);
  const isObserved = observers.length > 0;
  // The shopper may tap before React runs normal effects. A layout effect runs earlier, so the observers don't miss
  // that tap.
  useLayoutEffect(
    () => (isObserved ? scope.observe(state, () => getLatestObservers()) : undefined),
    [scope, state, isObserved],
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
 * If a node can't be drawn with the current values of its state, catches the error, and draws the node again when the
 * state changes.
 */
class StateErrorBoundary extends Component<StateErrorBoundaryProps, StateErrorBoundaryState> {
  static override contextType = NodeScopeContext;
  declare context: NodeScope;
  override state: StateErrorBoundaryState = { children: this.props.children };

  static getDerivedStateFromError(fault: unknown) {
    return { fault };
  }

  static readonly getDerivedStateFromProps = resetFault;

  override componentDidCatch(error: unknown): void {
    reportFaultOnce(this.context, this.props.node, error);
  }

  override render(): ReactNode {
    const { state, children } = this.props;
    const { fault } = this.state;
    // If the code of a component couldn't be loaded, throw the error again. `NodeView` catches the error and shows a
    // retry button.
    if (fault instanceof ChunkLoadError) throw fault;
    return fault === undefined ? children : <UntilStateChange state={state} onChange={this.drawAgain} />;
  }

  private readonly drawAgain = () => this.setState({ fault: undefined });
}

function resetFault(
  { children }: StateErrorBoundaryProps,
  state: StateErrorBoundaryState,
): StateErrorBoundaryState | null {
  return children === state.children ? null : { children, fault: undefined };
}

interface UntilStateChangeProps {
  readonly state: ContextState;
  readonly onChange: () => void;
}

/** Draws nothing, and calls `onChange` when any entry of the state changes. */
function UntilStateChange({ state, onChange }: UntilStateChangeProps): ReactNode {
  useLayoutEffect(() => state.subscribeToAllEntries(onChange), [state, onChange]);
  return null;
}
