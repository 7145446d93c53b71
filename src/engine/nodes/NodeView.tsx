import { Component, memo, type ReactElement, type ReactNode, useEffect, useMemo, useState } from 'react';
import { ChunkLoadError } from '../../platform/loadChunk';
import type { JsonMap, Report } from '../../records/codecs';
import { runNowOrAfterLoadingComponents } from '../pages/loadComponents';
import { useNodeScope } from './component';
import {
  type AnyDefinition,
  chooseComponentAndReadNode,
  type DrawnComponent,
  type ViewProps,
} from './componentRegistry';
import type { LoadingCode } from './createSharedLoaderWithBackgroundRetries';
import { type ItemGroup, ItemGroups } from './itemGroups';
import { LoadingPart, MissingPart } from './MissingPart';
import { getReadErrors, isInvalidNodePlaceholder, type NodeDefinition, nodes } from './node';
import { type NodeScope, NodeScopeContext, reportFaultOnce } from './nodeScope';
import { RowsRenderedNearScreen } from './RowsRenderedNearScreen';
import { needsResolving } from './resolveProperties';
import { Stateful } from './Stateful';
import { useStableNodeKeys } from './stableNodeKeys';
import { fillTemplateOrThrow, MissingTemplateError, subscribeToTemplate } from './templates';
import { nodesPerScreen, useDrawnCount } from './useDrawnCount';
import { useOnDemandStatesForUndrawnNodes } from './useStatesOfUndrawnNodes';

interface ListProps extends Pick<Props, 'as' | 'rowsClass' | 'columns'> {
  readonly nodes: readonly NodeDefinition[];
  /**
   * Whether more nodes can be added at the end later. Example: a page that loads more products when the shopper
   * scrolls.
   */
  readonly grows?: boolean | undefined;
}

/**
 * Draws a list of nodes. A long list is drawn step by step while the shopper scrolls. If `as` is given, every node is
 * drawn with the component `as`, whatever the node's `type`. `rowsClass` and `columns` describe the layout of the
 * parent. Set `grows` if nodes can be added later: the list then counts as long from the beginning.
 */
export function NodeList({ nodes, as, rowsClass, columns = 1, grows = false }: ListProps): ReactNode {
  const isLong = useIsLongList(nodes, grows);
  const keys = useStableNodeKeys(nodes);
  // A node with a template draws an inner list. With `rowsClass`, a long inner list groups its rows into boxes with
  // this class. Where such boxes would leave gaps, the inner lists get no class, and draw their rows without boxes.
  const rowsClassOfInnerLists = canInnerListsHaveBoxes(nodes, columns) ? rowsClass : undefined;
  const views = useMemo(
    () =>
      nodes.map((node, index) => (
        <NodeView key={keys[index]} node={node} as={as} rowsClass={rowsClassOfInnerLists} columns={columns} />
      )),
    [keys, nodes, as, rowsClassOfInnerLists, columns],
  );
  return isLong ? <LongList nodes={nodes} views={views} rowsClass={rowsClass} columns={columns} /> : views;
}

/**
 * Whether inner lists, which are drawn by nodes with a template, may group their rows into boxes. In a grid, a box
 * always starts on a new row, so a node before the box would be followed by empty cells.
 */
function canInnerListsHaveBoxes(nodes: readonly NodeDefinition[], columns: number): boolean {
  const isGrid = columns > 1;
  return !isGrid || nodes.length <= 1;
}

/**
 * Whether to draw only a part of the list until the shopper scrolls. This is decided only once, when the list gets its
 * first nodes. If the answer changed later, React would remount all components, and the shopper would lose the text
 * typed into them.
 */
function useIsLongList(nodes: readonly NodeDefinition[], grows: boolean): boolean {
  const isEmpty = nodes.length === 0;
  const isLongNow = nodes.length > nodesPerScreen;
  const [isLong, setIsLong] = useState(grows || (isEmpty ? undefined : isLongNow));
  if (isLong === undefined && !isEmpty) setIsLong(isLongNow);
  return isLong === true;
}

interface LongListProps extends Pick<Props, 'rowsClass'> {
  readonly nodes: readonly NodeDefinition[];
  readonly columns: number;
  /** One React element for each node. */
  readonly views: readonly ReactElement[];
}

/** Draws the first nodes of a long list, and more whenever the shopper scrolls near the last one. */
function LongList({ nodes, views, rowsClass, columns }: LongListProps): ReactNode {
  const { drawnCount, endRef } = useDrawnCount(views);
  const drawnViews = useMemo(() => views.slice(0, drawnCount), [views, drawnCount]);
  const undrawnNodes = useMemo(() => nodes.slice(drawnCount), [nodes, drawnCount]);
  useOnDemandStatesForUndrawnNodes(undrawnNodes);
  const isComplete = undrawnNodes.length === 0;
  return (
    <>
      <GroupedItems items={drawnViews} rowsClass={rowsClass} columns={columns} grows={!isComplete} />
      {!isComplete && <template ref={endRef} />}
    </>
  );
}

interface GroupedItemsProps extends Pick<Props, 'rowsClass'> {
  readonly items: readonly ReactElement[];
  readonly columns: number;
  /** Whether more items will be added at the end. */
  readonly grows: boolean;
}

/**
 * Divides the items of a list into groups, and these groups into larger groups. When an item changes, React and the
 * browser visit all its siblings. In small groups, an item has only few siblings, even if the list is long.
 */
function GroupedItems({ items, rowsClass, columns, grows }: GroupedItemsProps): ReactNode {
  const [smallGroups] = useState(() => new ItemGroups());
  const [largeGroups] = useState(() => new ItemGroups());
  return useMemo(() => {
    const drawnGroups = drawGroups(smallGroups.divideRowsIntoStableGroups(items, columns), rowsClass, grows);
    return drawGroups(largeGroups.divideRowsIntoStableGroups(drawnGroups), rowsClass, grows);
  }, [smallGroups, largeGroups, items, columns, rowsClass, grows]);
}

/**
 * Draws each group. If `rowsClass` is given, the browser skips the rendering of groups that are far from the screen.
 */
function drawGroups(
  groups: readonly ItemGroup[],
  rowsClass: string | undefined,
  areMoreItemsComing: boolean,
): readonly ReactElement[] {
  return groups.map(({ id, items }, index) => {
    // The first group is visible when the page opens, so its rendering is never skipped.
    const isFirstGroup = id === 0;
    if (!rowsClass || isFirstGroup) return <Items key={id} items={items} />;
    const isLastGroup = index === groups.length - 1;
    return (
      <RowsRenderedNearScreen key={id} rows={items} className={rowsClass} grows={isLastGroup && areMoreItemsComing} />
    );
  });
}

const Items = memo(({ items }: { readonly items: readonly ReactElement[] }) => items);

interface Props {
  /** The node to draw. Undefined if a component takes its child from the page's state, but the state has no child. */
  readonly node: NodeDefinition | undefined;
  /**
   * Draws the node with this component, regardless of the node's `type`. Used by parents whose children can only have
   * one type.
   */
  readonly as?: DrawnComponent | undefined;
  /**
   * The CSS class that lays out the parent's children. If this class is given, the children of a long list are put into
   * groups with this class, and the browser skips the rendering of groups that are far from the screen.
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
 * Draws one node of a page document, and catches its errors, so that the rest of the page still works. An invalid
 * property is reported and counts as missing. If the node can't be drawn at all, its place stays empty.
 */
export class NodeView extends Component<Props, State> {
  static override contextType = NodeScopeContext;
  declare context: NodeScope;
  override state: State = { node: this.props.node };
  /**
   * The content that was last drawn without an error. It stays on the screen while the code for a new node is loading.
   */
  private latestView: ReactNode = null;

  static getDerivedStateFromError(fault: unknown) {
    return { fault };
  }

  static readonly getDerivedStateFromProps = resetFault;

  override shouldComponentUpdate({ node, columns }: Props, { fault }: State): boolean {
    return node !== this.props.node || columns !== this.props.columns || fault !== this.state.fault;
  }

  override componentDidCatch(error: unknown): void {
    const { node } = this.props;
    // If the code for a node type fails to load, all nodes of that type fail. Report the error once per type, not once
    // per node.
    if (node) reportFaultOnce(this.context, error instanceof ChunkLoadError ? { type: node.type } : node, error);
  }

  override render(): ReactNode {
    const { node, ...options } = this.props;
    const { fault } = this.state;
    if (!node || isInvalidNodePlaceholder(node)) return null;
    if (fault !== undefined) return this.drawRetryButtonIfCodeIsMissing(node, fault);
    const missingCode = this.loadCodeIfNeeded(node);
    if (!missingCode) {
      this.latestView = drawNode(node, this.context, this.drawAgain, options);
      return this.latestView;
    }
    // Keep the previous content visible until the code for the new node has been loaded.
    return (
      <>
        {this.latestView}
        <UntilLoaded node={node} code={missingCode} onLoaded={this.drawAgain} />
      </>
    );
  }

  /** Draws a retry button if the code of the component couldn't be loaded. After any other error, draws nothing. */
  private drawRetryButtonIfCodeIsMissing(node: NodeDefinition, error: unknown): ReactNode {
    if (!(error instanceof ChunkLoadError)) return null;
    const loaded = this.context.components.loadIfNotLoaded(node.type ?? '')?.loaded;
    return <MissingPart node={node} error={error} loaded={loaded} onLoaded={this.drawAgain} />;
  }

  /** Starts loading the code for a node's component. Returns undefined if the node can be drawn at once. */
  private loadCodeIfNeeded(node: NodeDefinition): LoadingCode | undefined {
    // If a template or the component in `as` is drawn instead, the code for the node's type isn't needed.
    const needsCodeOfType = !node.template && !this.props.as;
    return needsCodeOfType ? this.context.components.loadIfNotLoaded(node.type ?? '') : undefined;
  }

  private readonly drawAgain = () => {
    this.setState({ fault: undefined });
    this.forceUpdate();
  };
}

function resetFault({ node }: Props, state: State): State | null {
  return node === state.node ? null : { node, fault: undefined };
}

/**
 * Draws a node's component or, if the node uses a template, the nodes that the template produces. If drawing fails,
 * draws nothing and reports the error.
 */
function drawNode(
  node: NodeDefinition,
  scope: NodeScope,
  drawAgain: () => void,
  { as, ...listLayout }: Omit<Props, 'node'>,
): ReactNode {
  const report = (error: unknown) => reportFaultOnce(scope, node, error);
  const readErrors = getReadErrors(node);
  for (const error of readErrors) report(error);
  try {
    if (!node.template) return drawComponent(node, scope, report, as);
    const copies = nodes.read(fillTemplateOrThrow(scope.templates, node), report);
    return <NodeList nodes={copies} {...listLayout} />;
  } catch (error) {
    if (error instanceof MissingTemplateError)
      return <UntilTemplateStored node={node} error={error} onStored={drawAgain} />;
    // If the node already had errors when it was read from the document, report the first of them. It explains why the
    // node can't be drawn.
    return <EmptyBox node={node} error={readErrors[0] ?? error} />;
  }
}

/**
 * Draws the node's component, surrounded by the padding that the node declares. If the node declares a state, keeps
 * this state while the component is mounted.
 */
function drawComponent(
  node: NodeDefinition,
  scope: NodeScope,
  report: Report,
  forcedComponent: DrawnComponent | undefined,
): ReactNode {
  const { component, record, padding } = chooseComponentAndReadNode(
    scope.components,
    node,
    scope.templates,
    report,
    forcedComponent,
  );
  const view = createView(component, { record, node });
  const paddedView = padding ? (
    <Wrapper type="padding" parameters={padding} report={report}>
      {view}
    </Wrapper>
  ) : (
    view
  );
  const { context, stateObservers } = record;
  if (!context) return paddedView;
  return (
    <Stateful key={context.id} node={node} context={context} observers={stateObservers}>
      {paddedView}
    </Stateful>
  );
}

interface WrapperProps {
  readonly type: string;
  readonly parameters: JsonMap;
  readonly report: Report;
  readonly children: ReactNode;
}

/**
 * Wraps its children in a component of the given type. For example, a button with the parameter `paddingTop` is wrapped
 * in a padding component.
 */
export function Wrapper({ type, parameters, report, children }: WrapperProps): ReactNode {
  const { components } = useNodeScope();
  const wrapper = components.findLoaded(type);
  const [, setIsLoaded] = useState(false);
  useEffect(() => {
    if (wrapper) return;
    const drawWithWrapper = () => setIsLoaded(true);
    // If the wrapper's code can't be loaded, the children stay visible without the wrapper.
    components.loadIfNotLoaded(type)?.loaded.then(drawWithWrapper, () => {});
  }, [wrapper, components, type]);
  // While the wrapper's code is loading, show the children without the wrapper.
  if (!wrapper) return children;
  const record = wrapper.definition.read(parameters, report) as AnyDefinition;
  return createView(wrapper, { record, wrapped: children });
}

function createView(component: DrawnComponent, properties: ViewProps): ReactNode {
  const View = needsResolving(properties.record) ? component.LiveView : component.StillView;
  return <View {...properties} />;
}

interface UntilLoadedProps {
  readonly node: NodeDefinition;
  readonly code: LoadingCode;
  readonly onLoaded: () => void;
}

/** Takes the place of a node during the first attempt to load the code of its component. */
function UntilLoaded({ node, code, onLoaded }: UntilLoadedProps): ReactNode {
  const [failure, setFailure] = useState<{ error: unknown }>();
  useEffect(() => {
    code.firstAttempt.then(onLoaded, (error) => setFailure({ error }));
  }, [code, onLoaded]);
  // If the attempt has failed, throw the error. `NodeView` catches the error and shows a retry button.
  if (failure) throw failure.error;
  return <LoadingPart node={node} />;
}

/**
 * Takes the place of a node whose template the app hasn't received yet. Draws nothing, and calls `onStored` as soon as
 * the template is stored.
 */
function UntilTemplateStored({ node, error, onStored }: EmptyBoxProps & { onStored: () => void }): ReactNode {
  const scope = useNodeScope();
  useEffect(
    () => subscribeToTemplate(scope.templates, node, () => void runNowOrAfterLoadingComponents(scope, node, onStored)),
    [scope, node, onStored],
  );
  return <EmptyBox node={node} error={error} />;
}

interface EmptyBoxProps {
  readonly node: NodeDefinition;
  readonly error: unknown;
}

/** Draws nothing in place of a node, and reports the error. */
function EmptyBox({ node, error }: EmptyBoxProps): ReactNode {
  const scope = useNodeScope();
  useEffect(() => reportFaultOnce(scope, node, error), [scope, node, error]);
  return null;
}
