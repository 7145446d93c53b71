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
 * nodes of the same type match. A node is recognised by its `nodeId` or `formId`, then by a parameter of its actions
 * that differs in each row, such as "product", then by its `key`, and finally by its position among the remaining
 * nodes.
 */
export function findPreviousIndexes(previousNodes: Nodes, nodes: Nodes): readonly (number | undefined)[] {
  // Most lists are drawn only once, and have no previous version.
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
  // Most nodes are the same objects as before. The search for ids is slow, so only the other nodes are searched.
  const isComplete = removed.size === 0 || added.size === 0;
  return isComplete ? matches : [...matches, ...matchChangedNodes([...removed], [...added])];
}

/**
 * Matches nodes that the backend has sent again with other content, for example the rows of a cart after the shopper
 * has changed an amount. A node keeps its first match, so the most reliable ids are compared first. The `key` comes
 * late, because it may contain a position or a price.
 */
function matchChangedNodes(previous: readonly ListedNode[], current: readonly ListedNode[]): readonly Match[] {
  const matcher = new NodeMatcher(previous, current);
  const rowIdName = findRowIdName(previous.map(getIds), current.map(getIds));
  /** Returns the value that differs in each row, such as the "product" that the row's button sends to the backend. */
  const getRowId = (node: NodeDefinition) => collectIds(node).sentValues.get(rowIdName);
  matcher.matchUniqueIds((node) => collectIds(node).nodeId);
  matcher.matchUniqueIds((node) => collectIds(node).formId);
  matcher.matchUniqueIds(getRowId);
  matcher.matchUniqueIds((node) => collectIds(node).key);
  matchRemainingNodes(matcher, getRowId);
  return matcher.matches;
}

/**
 * Matches the nodes for which no unique id was found in both versions, for example two rows with the same product.
 * Nodes with the same name are matched in their order.
 */
function matchRemainingNodes(matcher: NodeMatcher, getRowId: (node: NodeDefinition) => string | undefined): void {
  // If only one node differs between the two versions, it is most likely the same node with new content. Its key may
  // contain the total, and change from "pay_27" to "pay_31", so numbers in keys are ignored.
  const ignoresNumbers = matcher.removed.size === 1 && matcher.added.size === 1;
  const findName = (node: NodeDefinition) => {
    const { nodeId, formId, key } = collectIds(node);
    // Nodes with different products or a different `nodeId` never match, even if everything else is the same.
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
   * Matches nodes with the same name in their order: the first previous node with the first current one, the second
   * with the second, and so on. Nodes without a name count as having the same name.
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

/** Everything that may identify a node. */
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
    // The options of one choice have the same `formId`, so the value of the option is a part of the id.
    formId: formId ? JSON.stringify([formId, value]) : undefined,
    key: getNodeKey(node),
    sentValues: new Map(findSentValues([node.parameters, node.template])),
  };
});

const getIds = ({ node }: ListedNode) => collectIds(node);

/** Finds the names and values that the actions and quantity pickers in a part of a node send to the backend. */
function findSentValues(part: unknown): readonly (readonly [name: string, value: string])[] {
  if (typeof part !== 'object' || part === null) return [];
  const ownValues = Object.entries(getSentValues(part as JsonMap)).filter(([, value]) => isTextOrNumber(value));
  const texts = ownValues.map(([name, value]) => [name, String(value)] as const);
  return [...texts, ...Object.values(part).flatMap(findSentValues)];
}

/**
 * Returns the values that an action or a quantity picker sends itself. The values of components nested in it are left
 * out.
 */
function getSentValues({ url, parameters, identifier }: JsonMap): JsonMap {
  // Only quantity pickers have an `identifier`. It names the product whose amount they send.
  if (typeof url !== 'string') return { identifier };
  return isMap(parameters) ? { url, ...parameters } : { url };
}

function isTextOrNumber(value: unknown): value is string | number {
  return typeof value === 'string' || typeof value === 'number';
}

/**
 * Returns the name of the parameter that best tells the rows of a list apart, such as "product". Returns "" if there is
 * none.
 */
function findRowIdName(previousRows: readonly NodeIds[], rows: readonly NodeIds[]): string {
  const isList = previousRows.length > 1 || rows.length > 1;
  if (!isList) return '';
  // Some rows have parameters that no other row has. The comparison of all parameters would be slow, so only those that
  // most rows have are compared.
  const commonNames = findCommonNames(rows);
  const names = [...findCommonNames(previousRows)].filter((name) => commonNames.has(name));
  const candidates = names
    .map((name) => compareParameter(name, previousRows, rows))
    .filter((parameter) => !isPosition(parameter) && !mayBeTotal(parameter));
  // The best parameter to recognise rows by is the one with the most values that also occur in the previous version. If
  // an amount recurs as often as a product id, the product id is preferred: amounts are numbers, and most ids contain
  // letters.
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
  /** Maps each value to the index of its row in the previous version. */
  readonly previousRowByValue: ReadonlyMap<string, number>;
  /** Maps each value to the index of its row in the current version. */
  readonly rowByValue: ReadonlyMap<string, number>;
  /** The number of values that occur in both versions. */
  readonly recurringCount: number;
  /** Whether some of the values aren't plain numbers, such as the product id "cola-1". */
  readonly hasNonDigits: boolean;
}

/** Compares the values that the rows send under one name, such as "product", in two versions of the list. */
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
