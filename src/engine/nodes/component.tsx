// biome-ignore-all lint/correctness/noComponentHookFactories: called once for each component type, when its module loads
import { type ReactNode, useContext, useMemo, useState, useSyncExternalStore } from 'react';
import type { JsonMap } from '../../records/codecs';
import type { Fields, RecordOf, RecordType } from '../../records/record';
import type { Control } from '../actions/event';
import { isAction } from '../actions/records';
import { isAutomatic } from '../state/causeChain';
import type { ContextState } from '../state/contextState';
import { combineCleanups } from '../state/listeners';
import type { Source } from '../state/timeline';
import { identityOf, keyText, type NodeContext, type NodeDefinition } from './node';
import { partName } from './partName';
import { ReactiveValue } from './reactive';
import type { AnyDefinition, ComponentType, DrawnComponent, ViewProps } from './registry';
import { pathsOf, resolveProperties, type Settled, type Surroundings, type Trigger } from './resolveProperties';
import { type NodeScope, NodeScopeContext, reportFault } from './scope';

/** What a drawing function knows of its own node, besides its properties. */
export interface Self<Properties = unknown> {
  /** Goes on the component's outermost element: `<div {...self.root}>`. */
  readonly root: { readonly 'data-testid'?: string };
  /** The name of an inner part, "promo_icon" for the part "icon" of the component "promo"; none without a key. */
  part(suffix: string): string | undefined;
  /** What tells it from the page's other components, wherever it stands; none when nothing does. */
  readonly identity: string | undefined;
  readonly context: NodeContext | undefined;
  /** The entry of the page's state that a property follows: what the shopper enters is kept there, too. */
  pathOf(property: string): string | undefined;
  /** The properties as they hold at this moment, even if the screen doesn't show it yet. */
  now(): Properties;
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
  draw: (properties: Settled<RecordOf<RecordType<F>>>, self: Self<Settled<RecordOf<RecordType<F>>>>) => ReactNode,
  rest: Rest = {},
): DrawnComponent {
  type Properties = Settled<RecordOf<RecordType<F>>>;

  function StillView({ record, wrapped, node }: ViewProps) {
    return draw(record as Properties, new Parts(record, keyText(record), wrapped, node) as Self<Properties>);
  }

  function LiveView({ record, wrapped, node }: ViewProps) {
    const scope = useNodeScope();
    const [control] = useState((): Control => ({ changedAt: 0 }));
    const live = useMemo(() => new LiveRecord(record, scope, node, control), [record, scope, node, control]);
    const settled = useSyncExternalStore(live.subscribe, live.current);
    const self = new Parts(record, keyText(settled as AnyDefinition), wrapped, node, live);
    return draw(settled as Properties, self as Self<Properties>);
  }

  StillView.displayName = LiveView.displayName = definition.name;

  // A button that has nothing to do for a while is still the same one, and so is a field.
  const isEverLive = Object.values(definition.fields).some(isAction);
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
class LiveRecord implements Surroundings {
  private readonly paths: readonly string[];
  private readonly state: ContextState | undefined;
  private seen: readonly unknown[] = [];
  private settled: unknown;
  /** What has brought the record, or what it holds now. */
  private cause: Source | undefined;

  constructor(
    private readonly record: AnyDefinition,
    private readonly scope: NodeScope,
    private readonly node: NodeDefinition | undefined,
    private readonly control: Control,
  ) {
    this.paths = [...pathsOf(record)];
    this.state = record.context && scope.states.find(record.context.id);
    this.cause = scope.timeline.drawnSource;
    control.changedAt = scope.timeline.now;
    control.says = node?.parameters;
    control.key = node && keyText(node);
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    return combineCleanups(this.paths.map((path) => this.state?.subscribe(path, listener)));
  };

  readonly current = (): unknown => {
    const now = this.paths.map((path) => this.stateValue(path));
    if (!this.settled || now.some((value, index) => value !== this.seen[index])) {
      if (this.settled) this.cause = this.state?.latestSource;
      this.settled = resolveProperties(this.record, this);
      this.seen = now;
    }
    return this.settled;
  };

  stateValue(path: string): unknown {
    return this.state?.get(path);
  }

  readonly report = (error: unknown): void => reportFault(this.scope, this.node ?? this.record, error);

  trigger(action: Parameters<NodeScope['run']>[0]): Trigger {
    const { control, record, scope } = this;
    const run: Trigger = (values, input, more) => {
      const isByItself = isAutomatic();
      const event = {
        contextId: record.context?.id,
        control,
        cause: this.cause,
        isAutomatic: isByItself,
        input,
        values,
      };
      // What a part of the page asks for by itself takes the form along, but sends none.
      if (isByItself) scope.form.fill();
      return scope.run(action, { ...event, isFromForm: isByItself, ...more });
    };
    return Object.assign(run, { parameters: action.parameters, url: action.url });
  }
}

class Parts implements Self {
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

  part(suffix: string): string | undefined {
    return partName(this.key, suffix);
  }

  pathOf(property: string): string | undefined {
    const value: unknown = Reflect.get(this.record, property);
    return value instanceof ReactiveValue ? value.reactivePath : undefined;
  }

  now(): unknown {
    return this.live ? this.live.current() : this.record;
  }
}
