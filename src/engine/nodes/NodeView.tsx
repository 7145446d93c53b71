import {
  Component,
  Fragment,
  type ReactElement,
  type ReactNode,
  startTransition,
  useEffect,
  useLayoutEffect,
  useState,
} from 'react';
import { ReadError } from '../../records/errors';
import { isMap, type JsonMap } from '../../records/kinds';
import { copy } from '../../records/record';
import { hash } from '../../records/values';
import { useNodeScope } from './component';
import { keyText, mistakeIn, type NodeContext, NodeDefinition, type StateObserver } from './node';
import { type AnyDefinition, buildNode, type DrawnComponent } from './registry';
import { type NodeScope, NodeScopeContext } from './scope';
import { isLive } from './settle';
import { expandTemplate } from './templates';

/** So many nodes fill any phone's screen. */
const screenful = 32;
const portion = 100;

interface ListProps {
  readonly nodes: readonly NodeDefinition[];
  /** Draws a long list in one go, too: for pages that start further down. */
  readonly whole?: boolean;
}

/** Draws the nodes of a list, one after the other. */
export function NodeList({ nodes, whole = false }: ListProps): ReactNode {
  // Decided once: a list that grows long must not be made anew, with all that was typed into it.
  const [isLong] = useState(nodes.length > screenful);
  return isLong ? <LongList nodes={nodes} whole={whole} /> : viewsOf(nodes);
}

/**
 * What the shopper sees first is drawn first. The rest follows in portions, each small enough that no touch has to wait
 * for it. They grow with the list, or its last ones would take for ever.
 */
function LongList({ nodes, whole }: ListProps): ReactNode {
  const [count, setCount] = useState(whole ? Number.POSITIVE_INFINITY : screenful);
  const next = count + Math.max(portion, count / 4);
  const isLast = next >= nodes.length;
  useEffect(() => {
    if (count < next) startTransition(() => setCount(isLast ? Number.POSITIVE_INFINITY : next));
  }, [count, next, isLast]);
  return grouped(viewsOf(nodes.slice(0, count)));
}

function viewsOf(nodes: readonly NodeDefinition[]): ReactElement[] {
  const seen = new Set<string>();
  return nodes.map((node, index) => {
    let key = keyText(node) ?? String(index);
    if (seen.has(key)) key = `${key} ${index}`;
    seen.add(key);
    return <NodeView key={key} node={node} />;
  });
}

/**
 * To change one element, React visits all its siblings. Groups keep that few however long a list grows.
 * The elements' own keys decide where a group ends, so a node that comes or goes leaves the other groups alone.
 */
function grouped(views: readonly ReactElement[]): ReactNode {
  const groups: ReactElement[][] = [[]];
  for (const view of views) {
    groups.at(-1)?.push(view);
    if (hash(view.key) % 64 === 0) groups.push([]);
  }
  return groups.map((members, index) => <Fragment key={groups[index - 1]?.at(-1)?.key ?? ''}>{members}</Fragment>);
}

interface Props {
  readonly node: NodeDefinition;
}

interface State {
  readonly node: NodeDefinition;
  /** What went wrong when the node was drawn. */
  readonly fault?: unknown;
}

/**
 * Draws one node of a page document. A node that can't be read or drawn becomes an empty box and one report;
 * the page around it lives.
 */
export class NodeView extends Component<Props, State> {
  static override contextType = NodeScopeContext;
  declare context: NodeScope;
  override state: State = { node: this.props.node };

  static getDerivedStateFromError(fault: unknown): Partial<State> {
    return { fault };
  }

  static getDerivedStateFromProps({ node }: Props, state: State): State | null {
    return isSame(node, state.node) ? null : { node, fault: undefined };
  }

  override shouldComponentUpdate({ node }: Props, { fault }: State): boolean {
    return !isSame(node, this.props.node) || fault !== this.state.fault;
  }

  override componentDidCatch(error: unknown): void {
    const { node } = this.props;
    this.context.report({ type: node.type, key: keyText(node), error });
  }

  override render(): ReactNode {
    const { node } = this.props;
    const { fault } = this.state;
    if (!fault) return draw(node, this.context);
    return fault instanceof ReadError && <UntilStateChanges node={node} then={this.drawAgain} />;
  }

  private readonly drawAgain = () => this.setState({ fault: undefined });
}

/** Stands for a node that got a value from the page's state that it can't take. The next value may be a better one. */
function UntilStateChanges({ node, then }: Props & { then: () => void }): ReactNode {
  const { states } = useNodeScope();
  const { context } = node.parameters;
  const id = isMap(context) ? String(context.id) : '';
  useEffect(() => states.find(id)?.subscribeAll(then), [states, id, then]);
  return null;
}

/**
 * Whether both were read from the same place of the same document. When a part of a page is replaced, all nodes around
 * it are read anew, but only their own parameters have changed.
 */
function isSame(node: NodeDefinition, other: NodeDefinition): boolean {
  if (node === other) return true;
  return node.parameters === other.parameters && node.type === other.type && node.key === other.key && !node.template;
}

function draw(node: NodeDefinition, scope: NodeScope): ReactNode {
  try {
    const mistake = mistakeIn(node);
    if (mistake) throw mistake;
    if (node.template) return <NodeList nodes={copies(node, scope)} />;
    const type = node.type ?? '';
    const loading = scope.components.load(type);
    if (loading) return <Later node={node} loading={loading} />;
    const { component, record, padding } = buildNode(scope.components, node, scope.templates);
    const own = viewOf(component, record);
    const view = padding ? <Padding parameters={padding} around={own} /> : own;
    if (!record.context) return view;
    return (
      <Stateful key={record.context.id} context={record.context} observers={record.stateObservers}>
        {view}
      </Stateful>
    );
  } catch (error) {
    return <EmptyBox node={node} error={error} />;
  }
}

/** A template's nodes share one key, so each gets its position added to it. */
function copies(node: NodeDefinition, scope: NodeScope): NodeDefinition[] {
  if (!node.template) return [];
  return expandTemplate(scope.templates, node.template).map((document, index) => {
    const made = NodeDefinition.read(document);
    const key = keyText(made) ?? keyText(node);
    return key === undefined ? made : copy(made, { key: `${key}_${index}` });
  });
}

/** The padding that a component's own parameters ask for. */
function Padding({ parameters, around }: { parameters: JsonMap; around: ReactNode }): ReactNode {
  const padding = useNodeScope().components.find('padding');
  return padding ? viewOf(padding, padding.definition.read(parameters) as AnyDefinition, around) : around;
}

function viewOf(component: DrawnComponent, record: AnyDefinition, wrapped?: ReactNode): ReactNode {
  const View = isLive(record) ? component.LiveView : component.StillView;
  return <View record={record} wrapped={wrapped} />;
}

/** Gives a node the state that its context names, from its first drawing until it goes. */
function Stateful(props: {
  context: NodeContext;
  observers: readonly StateObserver[];
  children: ReactNode;
}): ReactNode {
  const { context, observers, children } = props;
  const scope = useNodeScope();
  const [state] = useState(() => scope.states.prepare(context));
  useLayoutEffect(() => scope.states.enter(context, state), [scope, context, state]);
  useEffect(() => (observers.length > 0 ? scope.observe(state, observers) : undefined), [scope, state, observers]);
  return children;
}

function Later({ node, loading }: { node: NodeDefinition; loading: Promise<void> }): ReactNode {
  const [outcome, setOutcome] = useState<{ error?: unknown }>();
  useEffect(() => {
    loading.then(
      () => setOutcome({}),
      (error) => setOutcome({ error }),
    );
  }, [loading]);
  if (!outcome) return null;
  return 'error' in outcome ? <EmptyBox node={node} error={outcome.error} /> : <NodeView node={node} />;
}

function EmptyBox({ node, error }: Props & { error: unknown }): ReactNode {
  const scope = useNodeScope();
  useEffect(() => scope.report({ type: node.type, key: keyText(node), error }), [scope, node, error]);
  return null;
}
