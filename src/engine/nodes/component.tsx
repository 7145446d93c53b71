// biome-ignore-all lint/correctness/noComponentHookFactories: called once for each component type, when its module loads
import { type ReactNode, useContext, useMemo, useState, useSyncExternalStore } from 'react';
import type { JsonMap } from '../../records/codecs';
import type { Fields, RecordOf, RecordType } from '../../records/record';
import type { Control } from '../actions/actionEvent';
import { isActionField } from '../actions/records';
import { isRunningAutomaticAction } from '../state/causeChain';
import type { ContextState } from '../state/contextState';
import { combineCleanups } from '../state/listeners';
import type { Source } from '../state/timeline';
import type { AnyDefinition, ComponentType, DrawnComponent, ViewProps } from './componentRegistry';
import { identityOf, keyText, type NodeContext, type NodeDefinition } from './node';
import { type NodeScope, NodeScopeContext, reportFaultOnce } from './nodeScope';
import { partName } from './partName';
import { ReactiveValue } from './reactiveValue';
import {
  collectStatePaths,
  type PropertySource,
  type Resolved,
  resolveProperties,
  type Trigger,
} from './resolveProperties';

/** What a drawing function knows of its own node, besides its properties. */
export interface Self<Properties = unknown> {
  /** Goes on the component's outermost element: `<div {...self.root}>`. */
  readonly root: { readonly 'data-testid'?: string };
  /** The name of an inner part, "promo_icon" for the part "icon" of the component "promo"; none without a key. */
  partName(suffix: string): string | undefined;
  /** What tells it from the page's other components, wherever it stands; none when nothing does. */
  readonly identity: string | undefined;
  readonly context: NodeContext | undefined;
  /** The entry of the page's state that a property follows: what the shopper enters is kept there, too. */
  statePathOf(property: string): string | undefined;
  /** The properties as they hold at this moment, even if the screen doesn't show it yet. */
  currentProperties(): Properties;
  /** What a component goes around that no document has written: a padding that another component asks for, say. */
  readonly wrapped?: ReactNode;
  /** What the document has; none when no document has written it. */
  readonly node?: NodeDefinition | undefined;
  /** The node's parameters as they came: the same map as long as the backend has not sent the node anew. */
  readonly document?: JsonMap | undefined;
}

type Rest = Omit<ComponentType, 'definition'>;

/**
 * A component type of page documents. `draw` is a function component: it gets the properties as they hold now
 * (state values in place of bindings, triggers in place of actions) and is called again when one of them changes.
 */
export function component<F extends Fields>(
  definition: RecordType<F>,
  draw: (properties: Resolved<RecordOf<RecordType<F>>>, self: Self<Resolved<RecordOf<RecordType<F>>>>) => ReactNode,
  rest: Rest = {},
): DrawnComponent {
  type Properties = Resolved<RecordOf<RecordType<F>>>;

  function StillView({ record, wrapped, node }: ViewProps) {
    return draw(record as Properties, new ComponentSelf(record, keyText(record), wrapped, node) as Self<Properties>);
  }

  function LiveView({ record, wrapped, node }: ViewProps) {
    const scope = useNodeScope();
    const [control] = useState((): Control => ({ changedAt: 0 }));
    const live = useMemo(() => new LiveRecord(record, scope, node, control), [record, scope, node, control]);
    const resolved = useSyncExternalStore(live.subscribe, live.current);
    const self = new ComponentSelf(record, keyText(resolved as AnyDefinition), wrapped, node, live);
    return draw(resolved as Properties, self as Self<Properties>);
  }

  StillView.displayName = LiveView.displayName = definition.name;

  // A button that has nothing to do for a while is still the same one, and so is a field.
  const isEverLive = Object.values(definition.fields).some(isActionField);
  return {
    ...rest,
    definition: definition as unknown as RecordType<Fields>,
    StillView: isEverLive ? LiveView : StillView,
    LiveView,
  };
}

export function useNodeScope(): NodeScope {
  const scope = useContext(NodeScopeContext);
  if (!scope) throw new Error('Components can only be rendered inside a page.');
  return scope;
}

/** A record with bindings or actions, and what it holds at the moment. */
class LiveRecord implements PropertySource {
  private readonly paths: readonly string[];
  private readonly state: ContextState | undefined;
  private lastStateValues: readonly unknown[] = [];
  private resolved: unknown;
  /** What has brought the record, or what it holds now. */
  private cause: Source | undefined;

  constructor(
    private readonly record: AnyDefinition,
    private readonly scope: NodeScope,
    private readonly node: NodeDefinition | undefined,
    private readonly control: Control,
  ) {
    this.paths = [...collectStatePaths(record)];
    this.state = record.context && scope.states.findOwnOrLatestState(record.context.id);
    this.cause = scope.timeline.drawnSource;
    control.changedAt = scope.timeline.currentLogicalTime;
    control.document = node?.parameters;
    control.key = node && keyText(node);
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    return combineCleanups(this.paths.map((path) => this.state?.subscribeToEntry(path, listener)));
  };

  readonly current = (): unknown => {
    const now = this.paths.map((path) => this.readStateValue(path));
    if (!this.resolved || now.some((value, index) => value !== this.lastStateValues[index])) {
      if (this.resolved) this.cause = this.state?.sourceOfLatestChange;
      this.resolved = resolveProperties(this.record, this);
      this.lastStateValues = now;
    }
    return this.resolved;
  };

  readStateValue(path: string): unknown {
    return this.state?.get(path);
  }

  readonly report = (error: unknown): void => reportFaultOnce(this.scope, this.node ?? this.record, error);

  createTrigger(action: Parameters<NodeScope['run']>[0]): Trigger {
    const { control, record, scope } = this;
    const run: Trigger = (values, input, more) => {
      const isAutomaticRun = isRunningAutomaticAction();
      const event = {
        contextId: record.context?.id,
        control,
        cause: this.cause,
        isAutomatic: isAutomaticRun,
        input,
        values,
      };
      // What a part of the page asks for by itself takes the form along, but sends none.
      if (isAutomaticRun) scope.form.addValuesUnlessInvalid();
      return scope.run(action, { ...event, isFromForm: isAutomaticRun, ...more });
    };
    return Object.assign(run, { parameters: action.parameters, url: action.url });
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

  get identity(): string | undefined {
    return identityOf({ key: this.key, scrollKey: undefined, parameters: this.document ?? {} });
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
