import {
  Component,
  isValidElement,
  memo,
  type ReactElement,
  type ReactNode,
  useEffect,
  useMemo,
  useState,
} from 'react';
import { ChunkLoadError } from '../../platform/loadChunk';
import type { JsonMap, Report } from '../../records/codecs';
import { runWhenComponentsLoaded } from '../pages/loadComponents';
import { useNodeScope } from './component';
import { type AnyDefinition, type DrawnComponent, findComponentAndReadNode } from './componentRegistry';
import type { LoadingCode } from './createSharedLoader';
import { MissingPart } from './MissingPart';
import { getRecordedReadErrors, isInvalidNodePlaceholder, type NodeDefinition, nodes } from './node';
import { type NodeScope, NodeScopeContext, reportFaultOnce } from './nodeScope';
import { RestingRows } from './RestingRows';
import { hasBindingsOrActions } from './resolveProperties';
import { type RowGroup, RowGroups } from './rowGroups';
import { Stateful } from './Stateful';
import { useStableNodeKeys } from './stableNodeKeys';
import { expandTemplate, findTemplate, onTemplateStored } from './templates';
import { nodesPerScreen, useIncrementalList } from './useIncrementalList';
import { useStatesOfUndrawnNodes } from './useStatesOfUndrawnNodes';

interface ListProps extends Pick<Props, 'as' | 'rowsClass' | 'columns'> {
  readonly nodes: readonly NodeDefinition[];
  /** Whether more nodes may be added at the end later, as in a page that loads more products on scrolling. */
  readonly grows?: boolean | undefined;
}

/** Draws a list of nodes, one after the other. Long lists are drawn in steps. */
export function NodeList({ nodes, as, rowsClass, columns = 1, grows = false }: ListProps): ReactNode {
  // Decided only once. If a short list became a long one later, React would create all its components anew, and the
  // shopper would lose what was typed into them.
  const [isLong, setIsLong] = useState(grows || (nodes.length > 0 ? nodes.length > nodesPerScreen : undefined));
  if (isLong === undefined && nodes.length > 0) setIsLong(nodes.length > nodesPerScreen);
  const names = useStableNodeKeys(nodes);
  const views = useMemo(() => {
    // `rowsClass` wraps groups of nodes in elements of their own, and in a grid such a group must begin a new line. The
    // copies of a template that follows other tiles may begin in the middle of a line, so they get no such wrapper.
    const inner = columns === 1 || nodes.length === 1 ? { rowsClass, columns } : {};
    return nodes.map((node, index) => <NodeView key={names[index]} node={node} as={as} {...inner} />);
  }, [names, nodes, as, rowsClass, columns]);
  return isLong ? <LongList nodes={nodes} views={views} rowsClass={rowsClass} columns={columns} /> : views;
}

interface LongListProps extends Pick<Props, 'rowsClass'> {
  readonly nodes: readonly NodeDefinition[];
  readonly columns: number;
  /** One element for each node. */
  readonly views: readonly ReactElement[];
}

/**
 * Draws a long list in groups of rows, and in groups of those groups. When one row changes, React and the browser visit
 * all its siblings. Groups keep the number of siblings small, however long the list is.
 */
function LongList({ nodes, views, rowsClass, columns }: LongListProps): ReactNode {
  const { count, end } = useIncrementalList(views);
  useStatesOfUndrawnNodes(useMemo(() => nodes.slice(count), [nodes, count]));
  const isWhole = count >= views.length;
  const [[inner, outer]] = useState(() => [new RowGroups(), new RowGroups()] as const);
  const groups = useMemo(() => {
    const draw = ({ id, rows }: RowGroup, index: number, all: readonly RowGroup[]) =>
      rowsClass && id > 0 ? (
        <RestingRows key={id} rows={rows} className={rowsClass} grows={!isWhole && index === all.length - 1} />
      ) : (
        <Rows key={id} rows={rows} />
      );
    return outer
      .divideIntoStableGroups(inner.divideIntoStableGroups(views.slice(0, count), columns).map(draw))
      .map(draw);
  }, [inner, outer, views, count, columns, rowsClass, isWhole]);
  return (
    <>
      {groups}
      {!isWhole && <template ref={end} />}
    </>
  );
}

const Rows = memo(({ rows }: { readonly rows: readonly ReactElement[] }) => rows);

interface Props {
  /** Undefined when a component takes its child from the page's state and the state has none. */
  readonly node: NodeDefinition | undefined;
  /**
   * Draws the node with this component, whatever type the node names. For nodes that only one kind of parent can have.
   */
  readonly as?: DrawnComponent | undefined;
  /**
   * The CSS class with which the parent stacks its children. If it is given, the browser may skip the rendering of rows
   * that are far from the screen.
   */
  readonly rowsClass?: string | undefined;
  /** The number of columns, if the parent is a grid. */
  readonly columns?: number | undefined;
}

interface State {
  readonly node: NodeDefinition | undefined;
  /** The error that was thrown while the node was drawn. */
  readonly fault?: unknown;
}

/**
 * Draws one node of a page document, and contains its errors. An invalid property is reported and counts as missing. A
 * node that can't be drawn at all leaves an empty place, and the rest of the page still works.
 */
export class NodeView extends Component<Props, State> {
  static override contextType = NodeScopeContext;
  declare context: NodeScope;
  override state: State = { node: this.props.node };
  private shown: ReactNode = null;

  static getDerivedStateFromError(fault: unknown) {
    return { fault };
  }

  static getDerivedStateFromProps({ node }: Props, state: State): State | null {
    return node === state.node ? null : { node, fault: undefined };
  }

  override shouldComponentUpdate({ node, columns }: Props, { fault }: State): boolean {
    return node !== this.props.node || columns !== this.props.columns || fault !== this.state.fault;
  }

  override componentDidCatch(error: unknown): void {
    const { node } = this.props;
    // Missing code concerns all nodes of the type, so it is reported once for the type and not for each node.
    if (node) reportFaultOnce(this.context, error instanceof ChunkLoadError ? { type: node.type } : node, error);
  }

  override render(): ReactNode {
    const { node, ...place } = this.props;
    const { fault } = this.state;
    if (node && fault instanceof ChunkLoadError) {
      const coming = this.context.components.load(node.type ?? '');
      return <MissingPart node={node} error={fault} loaded={coming} onLoaded={this.drawAgain} />;
    }
    if (!node || isInvalidNodePlaceholder(node) || fault !== undefined) return null;
    const view = drawNode(node, this.context, this.drawAgain, place);
    if (!isValidElement(view) || view.type !== UntilLoaded) {
      this.shown = view;
      return view;
    }
    // The previous content stays visible until the code for the new node has been loaded.
    return (
      <>
        {this.shown}
        {view}
      </>
    );
  }

  private readonly drawAgain = () => {
    this.setState({ fault: undefined });
    this.forceUpdate();
  };
}

function drawNode(
  node: NodeDefinition,
  scope: NodeScope,
  drawAgain: () => void,
  { as, ...rows }: Omit<Props, 'node'>,
): ReactNode {
  const report = (error: unknown) => reportFaultOnce(scope, node, error);
  const mistakes = getRecordedReadErrors(node);
  for (const mistake of mistakes) report(mistake);
  try {
    if (node.template) {
      return <NodeList nodes={nodes.read(expandTemplate(scope.templates, node), report)} {...rows} />;
    }
    const type = node.type ?? '';
    const part = as ? undefined : scope.components.startLoading(type);
    if (part) return <UntilLoaded node={node} part={part} then={drawAgain} />;
    const { component, record, padding } = findComponentAndReadNode(
      scope.components,
      node,
      scope.templates,
      report,
      as,
    );
    const own = createView(component, record, undefined, node);
    const view = padding ? (
      <Wrapper type="padding" parameters={padding} report={report}>
        {own}
      </Wrapper>
    ) : (
      own
    );
    if (!record.context) return view;
    return (
      <Stateful key={record.context.id} node={node} context={record.context} observers={record.stateObservers}>
        {view}
      </Stateful>
    );
  } catch (error) {
    if (node.template && !findTemplate(scope.templates, node))
      return <UntilStored node={node} error={error} then={drawAgain} />;
    // If the node had errors when the document was read, the first of them explains why it can't be drawn.
    return <EmptyBox node={node} error={mistakes[0] ?? error} />;
  }
}

interface WrapperProps {
  readonly type: string;
  readonly parameters: JsonMap;
  readonly report: Report;
  readonly children: ReactNode;
}

/**
 * Wraps its children in a component of the given type, for example the padding that another component's parameters ask
 * for.
 */
export function Wrapper({ type, parameters, report, children }: WrapperProps): ReactNode {
  const { components } = useNodeScope();
  const wrapper = components.findLoaded(type);
  const [, drawAgain] = useState(false);
  useEffect(() => {
    // The children are shown without the wrapper until its code has been loaded.
    if (!wrapper)
      components.load(type)?.then(
        () => drawAgain(true),
        () => {},
      );
  }, [wrapper, components, type]);
  return wrapper
    ? createView(wrapper, wrapper.definition.read(parameters, report) as AnyDefinition, children)
    : children;
}

function createView(
  component: DrawnComponent,
  record: AnyDefinition,
  wrapped?: ReactNode,
  node?: NodeDefinition,
): ReactNode {
  const View = hasBindingsOrActions(record) ? component.LiveView : component.StillView;
  return <View record={record} wrapped={wrapped} node={node} />;
}

interface FaultyProps {
  readonly node: NodeDefinition;
}

function UntilLoaded({ node, part, then }: FaultyProps & { part: LoadingCode; then: () => void }): ReactNode {
  const [failure, setFailure] = useState<{ error: unknown }>();
  useEffect(() => {
    part.firstAttempt.then(then, (error) => setFailure({ error }));
  }, [part, then]);
  if (failure) throw failure.error;
  return <MissingPart node={node} />;
}

/**
 * Leaves the place of a node empty until its template is stored. The backend may have sent a page with a new template
 * before the app has received that template.
 */
function UntilStored({ node, error, then }: FaultyProps & { error: unknown; then: () => void }): ReactNode {
  const scope = useNodeScope();
  useEffect(
    () => onTemplateStored(scope.templates, node, () => void runWhenComponentsLoaded(scope, node, then)),
    [scope, node, then],
  );
  return <EmptyBox node={node} error={error} />;
}

function EmptyBox({ node, error }: FaultyProps & { error: unknown }): ReactNode {
  const scope = useNodeScope();
  useEffect(() => reportFaultOnce(scope, node, error), [scope, node, error]);
  return null;
}
