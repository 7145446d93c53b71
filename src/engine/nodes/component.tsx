// biome-ignore-all lint/correctness/noComponentHookFactories: called once for each component type, when its module loads
import { type ReactNode, useContext, useMemo, useState, useSyncExternalStore } from 'react';
import type { JsonMap } from '../../records/codecs';
import type { Fields, RecordOf, RecordType } from '../../records/record';
import type { Control } from '../actions/actionEvent';
import { type ActionDefinition, isActionField } from '../actions/records';
import { isRunningAutomaticAction } from '../state/causeChain';
import type { ContextState } from '../state/contextState';
import { combineCleanups } from '../state/listeners';
import type { Source } from '../state/timeline';
import type { AnyDefinition, ComponentType, DrawnComponent, ViewProps } from './componentRegistry';
import { findStableId, getNodeKey, type NodeContext, type NodeDefinition } from './node';
import { type NodeScope, NodeScopeContext, reportFaultOnce } from './nodeScope';
import { partName } from './partName';
import { ReactiveValue } from './reactiveValue';
import {
  collectStatePathsForDrawing,
  type PropertySource,
  type Resolved,
  resolveBindingsAndActions,
  type Trigger,
} from './resolveProperties';

/**
 * Information about a component's node. The component's `draw` function receives this object as its second argument.
 */
export interface Self<Properties = unknown> {
  /** Attributes for the component's outermost element: `<div {...self.root}>`. */
  readonly root: { readonly 'data-testid'?: string };
  /**
   * Returns the test id of an inner part, for example "promo_icon" for the part "icon" of the component "promo".
   * Undefined when the node has no key.
   */
  partName(suffix: string): string | undefined;
  /**
   * A name that identifies the component on its page, even if the component moves. Undefined if the document gives
   * neither a key nor a `formId`.
   */
  readonly stableId: string | undefined;
  readonly context: NodeContext | undefined;
  /**
   * Returns the name of the state entry to which a property is bound, or undefined if the property isn't bound. Inputs
   * also store the shopper's input in this entry.
   */
  statePathOf(property: string): string | undefined;
  /**
   * Returns the properties with the latest values of the page's state, even if the component hasn't been drawn with
   * these values yet.
   */
  currentProperties(): Properties;
  /**
   * The children to draw if this component was created in code, and not from a node of the page document. Example: for
   * a button with a `paddingTop`, the app creates a padding component, and passes the button to it as `wrapped`.
   */
  readonly wrapped?: ReactNode;
  /** The node from the page document. Undefined for a component that another component has created in code. */
  readonly node?: NodeDefinition | undefined;
  /**
   * The node's parameters as the backend sent them. The object stays the same until the backend sends the node again,
   * so `===` tells whether there is a new version.
   */
  readonly document?: JsonMap | undefined;
}

type Options = Omit<ComponentType, 'definition'>;

/**
 * Defines a component type that page documents can use. `draw` is the React function component that renders it. `draw`
 * receives values from the page's state instead of bindings, and functions instead of actions.
 */
export function component<F extends Fields>(
  definition: RecordType<F>,
  draw: (properties: Resolved<RecordOf<RecordType<F>>>, self: Self<Resolved<RecordOf<RecordType<F>>>>) => ReactNode,
  options: Options = {},
): DrawnComponent {
  type Properties = Resolved<RecordOf<RecordType<F>>>;

  function StillView({ record, wrapped, node }: ViewProps) {
    return draw(record as Properties, new ComponentSelf(record, getNodeKey(record), wrapped, node) as Self<Properties>);
  }

  function LiveView({ record, wrapped, node }: ViewProps) {
    const scope = useNodeScope();
    const [control] = useState((): Control => ({ changedAt: 0 }));
    const live = useMemo(() => new LiveRecord(record, scope, node, control), [record, scope, node, control]);
    const resolved = useSyncExternalStore(live.subscribe, live.current);
    const self = new ComponentSelf(record, getNodeKey(resolved as AnyDefinition), wrapped, node, live);
    return draw(resolved as Properties, self as Self<Properties>);
  }

  StillView.displayName = LiveView.displayName = definition.name;

  // If a component type can have actions, always use `LiveView`. Otherwise, an input would switch from `LiveView` to
  // `StillView` when a page update removes its action. React would then remount the input, and the text in the input
  // would be lost.
  const mayHaveActions = Object.values(definition.fields).some(isActionField);
  return {
    ...options,
    definition: definition as unknown as RecordType<Fields>,
    StillView: mayHaveActions ? LiveView : StillView,
    LiveView,
  };
}

export function useNodeScope(): NodeScope {
  const scope = useContext(NodeScopeContext);
  if (!scope) throw new Error('Components can only be rendered inside a page.');
  return scope;
}

/** Resolves the bindings and actions of a record with the current values of the page's state. */
class LiveRecord implements PropertySource {
  private readonly paths: readonly string[];
  private readonly state: ContextState | undefined;
  private lastStateValues: readonly unknown[] = [];
  private resolved: unknown;
  /** The response or the edit that last changed the properties. */
  private cause: Source | undefined;

  constructor(
    private readonly record: AnyDefinition,
    private readonly scope: NodeScope,
    private readonly node: NodeDefinition | undefined,
    private readonly control: Control,
  ) {
    this.paths = [...new Set(collectStatePathsForDrawing(record))];
    this.state = record.context && scope.states.findOrCreateDeclaredState(record.context.id);
    this.cause = scope.timeline.drawnSource;
    // The queue of requests compares these values to find out whether the component has changed since an earlier tap.
    control.changedAt = scope.timeline.currentLogicalTime;
    control.document = node?.parameters;
    control.key = node && getNodeKey(node);
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    return combineCleanups(this.paths.map((path) => this.state?.subscribeToEntry(path, listener)));
  };

  /** Returns the resolved properties. The result is the same object until a value of the state changes. */
  readonly current = (): unknown => {
    const isFirstRun = this.resolved === undefined;
    const stateValues = this.paths.map((path) => this.readCurrentStateValue(path));
    const hasChanged = stateValues.some((value, index) => value !== this.lastStateValues[index]);
    if (!isFirstRun && !hasChanged) return this.resolved;
    // On the first run, `cause` is already set: the properties come from the document, so `cause` is the document's
    // source. On later runs, the properties have changed because the state has changed, so take the source of the
    // state's latest change.
    if (!isFirstRun) this.cause = this.state?.sourceOfLatestChange;
    this.resolved = resolveBindingsAndActions(this.record, this);
    this.lastStateValues = stateValues;
    return this.resolved;
  };

  readCurrentStateValue(path: string): unknown {
    return this.state?.get(path);
  }

  readonly report = (error: unknown): void => reportFaultOnce(this.scope, this.node ?? this.record, error);

  /** Returns the function that the component calls to run an action of its document, for example after a tap. */
  createTriggerInContext(action: ActionDefinition): Trigger {
    const run: Trigger = (values, input, options) => {
      const { record, scope, control, cause } = this;
      const contextId = record.context?.id;
      // Some actions run without a tap, for example because their component has become visible. Components run these
      // actions inside `runAsAutomaticAction`, so this is the moment to check whether the action is automatic.
      const isAutomatic = isRunningAutomaticAction();
      return scope.run(action, { ...options, contextId, control, cause, values, input, isAutomatic });
    };
    // Quantity pickers compare the URL and the parameters of their actions to find other pickers for the same product.
    return Object.assign(run, { url: action.url, parameters: action.parameters });
  }
}

class ComponentSelf implements Self {
  readonly root: Self['root'];
  readonly context: NodeContext | undefined;
  readonly document: JsonMap | undefined;

  constructor(
    private readonly record: AnyDefinition,
    private readonly key: string | undefined,
    readonly wrapped: ReactNode,
    readonly node: NodeDefinition | undefined,
    private readonly live?: LiveRecord,
  ) {
    this.root = key === undefined ? {} : { 'data-testid': key };
    this.context = record.context;
    this.document = node?.parameters;
  }

  get stableId(): string | undefined {
    return findStableId({ key: this.key, scrollKey: undefined, parameters: this.document ?? {} });
  }

  partName(suffix: string): string | undefined {
    return partName(this.key, suffix);
  }

  statePathOf(property: string): string | undefined {
    const value: unknown = Reflect.get(this.record, property);
    return value instanceof ReactiveValue ? value.reactivePath : undefined;
  }

  currentProperties(): unknown {
    return this.live ? this.live.current() : this.record;
  }
}
