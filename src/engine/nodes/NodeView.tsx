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
  /** More may come at its end. */
  readonly grows?: boolean | undefined;
}

/** Draws the nodes of a list, one after the other. */
export function NodeList({ nodes, as, rowsClass, columns = 1, grows = false }: ListProps): ReactNode {
  // Decided once: a list that grows long must not be made anew, with all that was typed into it.
  const [isLong, setIsLong] = useState(grows || (nodes.length > 0 ? nodes.length > nodesPerScreen : undefined));
  if (isLong === undefined && nodes.length > 0) setIsLong(nodes.length > nodesPerScreen);
  const names = useStableNodeKeys(nodes);
  const views = useMemo(() => {
    // Among other tiles of a grid, those of a template need not begin a line.
    const inner = columns === 1 || nodes.length === 1 ? { rowsClass, columns } : {};
    return nodes.map((node, index) => <NodeView key={names[index]} node={node} as={as} {...inner} />);
  }, [names, nodes, as, rowsClass, columns]);
  return isLong ? <LongList nodes={nodes} views={views} rowsClass={rowsClass} columns={columns} /> : views;
}

interface LongListProps extends Pick<Props, 'rowsClass'> {
  readonly nodes: readonly NodeDefinition[];
  readonly columns: number;
  /** One of each node. */
  readonly views: readonly ReactElement[];
}

/**
 * To change one row, React visits all its siblings, and the browser too. Groups, and groups of these, keep that few however
 * long a list grows.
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
  /** None where a component follows the page's state for its child, and that holds none. */
  readonly node: NodeDefinition | undefined;
  /** Reads and draws it, whatever type it names: for parts that only stand in one kind of parent. */
  readonly as?: DrawnComponent | undefined;
  /** How the list around it lays out rows one below the other, if that is all it does: then those far away may rest. */
  readonly rowsClass?: string | undefined;
  /** In a grid, so many nodes stand side by side in a row. */
  readonly columns?: number | undefined;
}

interface State {
  readonly node: NodeDefinition | undefined;
  /** What went wrong when the node was drawn. */
  readonly fault?: unknown;
}

/**
 * Draws one node of a page document. What is wrong with it is reported and counts as not given; a node that makes no sense
 * without that, or can't be drawn, becomes an empty box, and the page around it lives.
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
    // What all of its kind lack is told once.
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
    // What was there before stays until its successor can be drawn.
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
    // What is missing then has been told.
    return <EmptyBox node={node} error={mistakes[0] ?? error} />;
  }
}

interface WrapperProps {
  readonly type: string;
  readonly parameters: JsonMap;
  readonly report: Report;
  readonly children: ReactNode;
}

/** Puts a component of this type around something: the padding that the parameters of another one ask for, say. */
export function Wrapper({ type, parameters, report, children }: WrapperProps): ReactNode {
  const { components } = useNodeScope();
  const wrapper = components.findLoaded(type);
  const [, drawAgain] = useState(false);
  useEffect(() => {
    // On a slow network the page does not wait for it.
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

/** The backend may have a new template since, which is on its way to the app. */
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
