import { isMap, type JsonMap } from '../../records/codecs';
import { groupBy } from '../../records/groupBy';
import { getNodeKey, memoizeByObject, type NodeDefinition } from './node';

type Nodes = readonly NodeDefinition[];

/** A node with its index in the list. */
interface ListedNode {
  readonly node: NodeDefinition;
  readonly index: number;
}

/**
 * Compares a list with its previous version. Returns the previous index of each node, or undefined for a new node. Only
 * nodes of the same type match. Nodes are matched by `nodeId` or `formId`, then by an action parameter whose value is
 * different for every node in the list (such as "product"), then by `key`, and finally by position.
 */
export function findPreviousIndexes(previousNodes: Nodes, nodes: Nodes): readonly (number | undefined)[] {
  // If there is no previous version of the list, all nodes are new.
  if (previousNodes.length === 0) return nodes.map(() => undefined);
  const previousByType = groupByType(previousNodes);
  const matches = [...groupByType(nodes)].flatMap(([type, current]) =>
    matchNodes(previousByType.get(type) ?? [], current),
  );
  const previousIndexes = new Map(matches.map(([previous, { index }]) => [index, previous.index]));
  return nodes.map((_, index) => previousIndexes.get(index));
}

function groupByType(nodes: Nodes): ReadonlyMap<string | undefined, readonly ListedNode[]> {
  return groupBy(
    nodes.map((node, index) => ({ node, index })),
    ({ node }) => node.type,
  );
}

type Match = readonly [previous: ListedNode, current: ListedNode];

function matchNodes(previous: readonly ListedNode[], current: readonly ListedNode[]): readonly Match[] {
  const matcher = new NodeMatcher(previous, current);
  matcher.matchUniqueIds((node) => node);
  const { matches, removed, added } = matcher;
  // Looking for ids inside nodes is slow, so only look in the nodes that haven't been matched yet. There are usually
  // only a few.
  const isComplete = removed.size === 0 || added.size === 0;
  return isComplete ? matches : [...matches, ...matchChangedNodes([...removed], [...added])];
}

/**
 * Matches nodes that the backend has sent again with other content, for example the rows of a cart after the shopper
 * has changed an amount. The most reliable ids are compared first, because a node keeps its first match. The `key` is
 * compared late, because a key may contain a position or a price.
 */
function matchChangedNodes(previous: readonly ListedNode[], current: readonly ListedNode[]): readonly Match[] {
  const matcher = new NodeMatcher(previous, current);
  const rowIdName = findRowIdName(previous.map(getIds), current.map(getIds));
  /** Returns the value that identifies a row, such as the product id that the row's button sends to the backend. */
  const getRowId = (node: NodeDefinition) => collectIds(node).sentValues.get(rowIdName);
  matcher.matchUniqueIds((node) => collectIds(node).nodeId);
  matcher.matchUniqueIds((node) => collectIds(node).formId);
  matcher.matchUniqueIds(getRowId);
  matcher.matchUniqueIds((node) => collectIds(node).key);
  matchRemainingNodes(matcher, getRowId);
  return matcher.matches;
}

/**
 * Matches the nodes that couldn't be matched by a unique id, for example because two rows show the same product. Nodes
 * with the same name are paired in order of appearance.
 */
function matchRemainingNodes(matcher: NodeMatcher, getRowId: (node: NodeDefinition) => string | undefined): void {
  // If only one node is left in each version, it is most likely the same node with new content. Its key may contain a
  // total and change from "pay_27" to "pay_31", so ignore the numbers in keys.
  const ignoresNumbers = matcher.removed.size === 1 && matcher.added.size === 1;
  const findName = (node: NodeDefinition) => {
    const { nodeId, formId, key } = collectIds(node);
    // Nodes with different products or different `nodeId` values never match, even if their keys are the same.
    const id = getRowId(node) ?? nodeId;
    if (id !== undefined) return id;
    const name = formId ?? key;
    return ignoresNumbers ? name?.replace(/\d+/g, '') : name;
  };
  matcher.matchInOrder(findName);
}

/** Matches the nodes of two versions of a list. Each node keeps its first match. */
class NodeMatcher {
  readonly matches: Match[] = [];
  /** The previous nodes that match none of the current nodes. */
  readonly removed: Set<ListedNode>;
  /** The current nodes that match none of the previous nodes. */
  readonly added: Set<ListedNode>;

  constructor(
    private readonly previous: readonly ListedNode[],
    private readonly current: readonly ListedNode[],
  ) {
    this.removed = new Set(previous);
    this.added = new Set(current);
  }

  /**
   * Matches the previous and current nodes that have the same id. Skips ids that occur more than once among the
   * previous or the current nodes.
   */
  matchUniqueIds(findId: (node: NodeDefinition) => unknown): void {
    const previousById = indexByUniqueId(this.previous, ({ node }) => findId(node));
    for (const [id, current] of indexByUniqueId(this.current, ({ node }) => findId(node)))
      this.addMatchIfBothUnmatched(previousById.get(id), current);
  }

  /**
   * Matches nodes that have the same name: the first previous node with the first current node, the second with the
   * second, and so on. All nodes without a name are treated as if they had the same name.
   */
  matchInOrder(findName: (node: NodeDefinition) => string | undefined): void {
    const removedByName = groupBy(this.removed, ({ node }) => findName(node));
    for (const current of this.added)
      this.addMatchIfBothUnmatched(removedByName.get(findName(current.node))?.shift(), current);
  }

  private addMatchIfBothUnmatched(previous: ListedNode | undefined, current: ListedNode): void {
    if (!previous || !this.removed.has(previous) || !this.added.has(current)) return;
    this.matches.push([previous, current]);
    this.removed.delete(previous);
    this.added.delete(current);
  }
}

/** Maps each id to its item. Leaves out ids that several items have. */
function indexByUniqueId<T, I>(items: Iterable<T>, findId: (item: T) => I | undefined): ReadonlyMap<I, T> {
  const itemsById = new Map<I, T>();
  for (const [id, sameId] of groupBy(items, findId))
    if (id !== undefined && sameId.length === 1) itemsById.set(id, sameId[0] as T);
  return itemsById;
}

/** The ids and values by which a node can be recognised. */
interface NodeIds {
  readonly nodeId: string | undefined;
  readonly formId: string | undefined;
  readonly key: string | undefined;
  /** The parameters that the node's actions and quantity pickers send to the backend. */
  readonly sentValues: ReadonlyMap<string, string>;
}

const collectIds = memoizeByObject((node: NodeDefinition): NodeIds => {
  const { nodeId, formId, value } = node.parameters;
  return {
    nodeId: isTextOrNumber(nodeId) ? String(nodeId) : undefined,
    // All options of one choice have the same `formId`, so add the option's value to get a unique id.
    formId: formId ? JSON.stringify([formId, value]) : undefined,
    key: getNodeKey(node),
    sentValues: new Map(findSentValues([node.parameters, node.template])),
  };
});

const getIds = ({ node }: ListedNode) => collectIds(node);

/**
 * Collects the names and values that `part` sends to the backend, including those of all actions and quantity pickers
 * nested in it.
 */
function findSentValues(part: unknown): readonly (readonly [name: string, value: string])[] {
  if (typeof part !== 'object' || part === null) return [];
  const ownValues = Object.entries(getSentValues(part as JsonMap)).filter(([, value]) => isTextOrNumber(value));
  const texts = ownValues.map(([name, value]) => [name, String(value)] as const);
  return [...texts, ...Object.values(part).flatMap(findSentValues)];
}

/** Returns the values that an action or a quantity picker sends, without the values of components nested in it. */
function getSentValues({ url, parameters, identifier }: JsonMap): JsonMap {
  // A part without a `url` isn't an action, but it may be a quantity picker. Then its `identifier` is the id of the
  // product whose amount it sends. Other parts have no `identifier`.
  if (typeof url !== 'string') return { identifier };
  return isMap(parameters) ? { url, ...parameters } : { url };
}

function isTextOrNumber(value: unknown): value is string | number {
  return typeof value === 'string' || typeof value === 'number';
}

/**
 * Returns the name of the parameter that best identifies the rows of a list, such as "product". Returns "" if there is
 * none.
 */
function findRowIdName(previousRows: readonly NodeIds[], rows: readonly NodeIds[]): string {
  const isList = previousRows.length > 1 || rows.length > 1;
  if (!isList) return '';
  // Comparing all parameters would be slow, so compare only the parameters that most rows have.
  const commonNames = findCommonNames(rows);
  const names = [...findCommonNames(previousRows)].filter((name) => commonNames.has(name));
  const candidates = names
    .map((name) => compareParameter(name, previousRows, rows))
    .filter((parameter) => !isPosition(parameter) && !mayBeTotal(parameter));
  // Choose the parameter with the most values that occur in both versions of the list. If two parameters are equal,
  // prefer the one whose values contain letters: it is probably a product id, and not an amount.
  candidates.sort((a, b) => b.recurringCount - a.recurringCount || Number(b.hasNonDigits) - Number(a.hasNonDigits));
  return candidates[0]?.name ?? '';
}

/** Returns the names of the parameters that more than half of the rows send. */
function findCommonNames(rows: readonly NodeIds[]): ReadonlySet<string> {
  const names = rows.flatMap(({ sentValues }) => [...sentValues.keys()]);
  const occurrences = [...groupBy(names, (name) => name)];
  return new Set(occurrences.filter(([, { length }]) => 2 * length > rows.length).map(([name]) => name));
}

/**
 * The values of one parameter, such as "product", in two versions of a list. Values that several rows share are
 * omitted.
 */
interface ComparedParameter {
  readonly name: string;
  /** Maps each value to the index of its row in the previous version of the list. */
  readonly previousRowByValue: ReadonlyMap<string, number>;
  /** Maps each value to the index of its row in the current version of the list. */
  readonly rowByValue: ReadonlyMap<string, number>;
  /** The number of values that occur in both versions of the list. */
  readonly recurringCount: number;
  /** Whether some of the values contain more than digits. An example is the product id "cola-1". */
  readonly hasNonDigits: boolean;
}

/** Compares the values of one parameter, such as "product", in two versions of the list. */
function compareParameter(name: string, previousRows: readonly NodeIds[], rows: readonly NodeIds[]): ComparedParameter {
  const previousRowByValue = indexByUniqueId(previousRows.keys(), (row) => previousRows[row]?.sentValues.get(name));
  const rowByValue = indexByUniqueId(rows.keys(), (row) => rows[row]?.sentValues.get(name));
  const values = [...rowByValue.keys()];
  return {
    name,
    previousRowByValue,
    rowByValue,
    recurringCount: values.filter((value) => previousRowByValue.has(value)).length,
    hasNonDigits: values.some((value) => /\D/.test(value)),
  };
}

/**
 * Whether the values are just row numbers (1, 2, 3) in both versions of the list. A row number can't identify a row:
 * when a row is removed, the next row gets its number.
 */
function isPosition({ previousRowByValue, rowByValue }: ComparedParameter): boolean {
  return areRowNumbers(previousRowByValue) && areRowNumbers(rowByValue);
}

/**
 * Whether the parameter may be a total: a single number that has changed, such as from 27 to 31. A total can't identify
 * a row, because a row with a new total is still the same row.
 */
function mayBeTotal({ previousRowByValue, recurringCount, hasNonDigits }: ComparedParameter): boolean {
  return previousRowByValue.size <= 1 && recurringCount === 0 && !hasNonDigits;
}

/** Whether the values are consecutive row numbers, such as 0, 1, 2 or 5, 6, 7. */
function areRowNumbers(rowByValue: ReadonlyMap<string, number>): boolean {
  const offsets = [...rowByValue].map(([value, row]) => Number(value) - row);
  return offsets.every((offset) => offset === offsets[0]);
}
