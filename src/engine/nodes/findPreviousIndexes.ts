import { isMap, type JsonMap } from '../../records/codecs';
import { groupBy } from '../../records/groupBy';
import { keyText, memoizeByObject, type NodeDefinition } from './node';

type Nodes = readonly NodeDefinition[];

/** A node that isn't matched yet, with its index in the list. */
interface UnmatchedNode {
  readonly index: number;
  /** Everything that may identify the node, by name: "nodeId", "formId", "key", or "sent product". */
  readonly ids: ReadonlyMap<string, string>;
}

/**
 * Matches each node with one of the previous nodes, and returns the previous indexes. A new node has no match and gets
 * undefined. All nodes must be of one type. They are matched by `nodeId` or `formId`, then by a value that their
 * actions send and that differs in each row, such as "product", then by `key`, and finally by position.
 */
export function findPreviousIndexes(previousNodes: Nodes, nodes: Nodes): readonly (number | undefined)[] {
  const matches = new NodeMatches();
  matchIdenticalObjects(matches, previousNodes, nodes);
  const isComplete = matches.count === Math.min(previousNodes.length, nodes.length);
  // The search through all parameters is costly, and skipped if there is nothing left to match.
  if (!isComplete) matchByIdsOrPosition(matches, previousNodes, nodes);
  return nodes.map((_, index) => matches.previousIndexByIndex.get(index));
}

class NodeMatches {
  /** Maps the index of a node to its previous index. */
  readonly previousIndexByIndex = new Map<number, number>();
  readonly usedPreviousIndexes = new Set<number>();

  get count(): number {
    return this.previousIndexByIndex.size;
  }

  addUnlessTaken(previousIndex: number | undefined, index: number): void {
    if (previousIndex === undefined) return;
    if (this.usedPreviousIndexes.has(previousIndex) || this.previousIndexByIndex.has(index)) return;
    this.previousIndexByIndex.set(index, previousIndex);
    this.usedPreviousIndexes.add(previousIndex);
  }
}

function matchIdenticalObjects(matches: NodeMatches, previousNodes: Nodes, nodes: Nodes): void {
  const indexByPreviousNode = new Map(previousNodes.map((node, index) => [node, index]));
  for (const [index, node] of nodes.entries()) matches.addUnlessTaken(indexByPreviousNode.get(node), index);
}

/**
 * Matches the nodes that have the same id in both lists, and the rest by position. The most reliable kind of id comes
 * first, because a node that is matched stays matched.
 */
function matchByIdsOrPosition(matches: NodeMatches, previousNodes: Nodes, nodes: Nodes): void {
  const previous = collectUnmatched(previousNodes, (index) => matches.usedPreviousIndexes.has(index));
  const current = collectUnmatched(nodes, (index) => matches.previousIndexByIndex.has(index));
  const rowIdName = findRowIdName(previous, current);
  for (const name of ['nodeId', 'formId', rowIdName, 'key']) {
    const previousIndexById = findIndexesOfUniqueIds(previous, name);
    for (const [id, index] of findIndexesOfUniqueIds(current, name))
      matches.addUnlessTaken(previousIndexById.get(id), index);
  }
  const removed = previous.filter(({ index }) => !matches.usedPreviousIndexes.has(index));
  const added = current.filter(({ index }) => !matches.previousIndexByIndex.has(index));
  matchByPosition(matches, removed, added, rowIdName);
}

/** Matches nodes in their order, but only those with the same name, or without any name. */
function matchByPosition(
  matches: NodeMatches,
  removed: readonly UnmatchedNode[],
  added: readonly UnmatchedNode[],
  rowIdName: string,
): void {
  // If exactly one node was removed and one was added, they are most likely the same node, even if its key contains a
  // new total: "pay_27" and "pay_31".
  const ignoresNumbers = removed.length === 1 && added.length === 1;
  const findName = ({ ids }: UnmatchedNode) => {
    const reliableName = ids.get(rowIdName) ?? ids.get('nodeId');
    if (reliableName !== undefined) return reliableName;
    const name = ids.get('formId') ?? ids.get('key');
    return ignoresNumbers ? name?.replace(/\d+/g, '') : name;
  };
  const removedByName = groupBy(removed, findName);
  for (const node of added) matches.addUnlessTaken(removedByName.get(findName(node))?.shift()?.index, node.index);
}

function collectUnmatched(nodes: Nodes, isMatched: (index: number) => boolean): readonly UnmatchedNode[] {
  return nodes.flatMap((node, index) => (isMatched(index) ? [] : [{ index, ids: collectIds(node) }]));
}

/** Collects everything that may identify a node. If a node sends several values under one name, the first one counts. */
const collectIds = memoizeByObject((node: NodeDefinition): UnmatchedNode['ids'] => {
  const { nodeId, formId, value } = node.parameters;
  const ids = new Map<string, string>();
  for (const [name, sentValue] of [...findSentValues(node.parameters), ...findSentValues(node.template)]) {
    if (isTextOrNumber(sentValue) && !ids.has(sentPrefix + name)) ids.set(sentPrefix + name, String(sentValue));
  }
  if (isTextOrNumber(nodeId)) ids.set('nodeId', String(nodeId));
  // The options of one choice share their `formId`, so their values distinguish them.
  if (formId) ids.set('formId', JSON.stringify([formId, value]));
  const key = keyText(node);
  if (key !== undefined) ids.set('key', key);
  return ids;
});

/**
 * The prefix for the names of values that are sent to the backend, so that a sent "key" isn't taken for the node's key.
 */
const sentPrefix = 'sent ';

/** Finds the names and values that the actions and quantity pickers in a part of a node send to the backend. */
function findSentValues(part: unknown): readonly (readonly [name: string, value: unknown])[] {
  if (typeof part !== 'object' || part === null) return [];
  const { url, parameters, identifier } = part as JsonMap;
  const isAction = typeof url === 'string';
  // Only quantity pickers have an `identifier`. It names the product whose amount they send.
  const sentValues = isAction ? { url, ...(isMap(parameters) && parameters) } : { identifier };
  return [...Object.entries(sentValues), ...Object.values(part).flatMap(findSentValues)];
}

function isTextOrNumber(value: unknown): value is string | number {
  return typeof value === 'string' || typeof value === 'number';
}

/**
 * Returns the name of the sent value that tells the rows of a list apart best, such as "sent product". If there is none,
 * returns an empty name, under which no node has an id.
 */
function findRowIdName(previous: readonly UnmatchedNode[], current: readonly UnmatchedNode[]): string {
  const areRows = previous.length > 1 || current.length > 1;
  if (!areRows) return '';
  // Each row may send names of its own, and comparing all of them would be slow. So only the names that most rows share
  // are compared.
  const commonNames = findCommonSentNames(current);
  const candidates = [...findCommonSentNames(previous)].filter((name) => commonNames.has(name));
  let best = { name: '', rating: 0 };
  for (const name of candidates) {
    const rating = rateAsRowId(findIndexesOfUniqueIds(previous, name), findIndexesOfUniqueIds(current, name));
    if (rating > best.rating) best = { name, rating };
  }
  return best.name;
}

type IndexById = ReadonlyMap<string, number>;

/**
 * Rates how well a sent value identifies rows: by the number of rows that it recognises, and by its type if two values
 * recognise equally many. The rating 0 means that the value is no id.
 */
function rateAsRowId(previousIndexById: IndexById, indexById: IndexById): number {
  // Numbers such as 1, 2, 3 say where a row is, not which one it is.
  if (areRowNumbers(previousIndexById) && areRowNumbers(indexById)) return 0;
  const ids = [...indexById.keys()];
  const recognisedCount = ids.filter((id) => previousIndexById.has(id)).length;
  // Texts are more often ids than numbers are. Because of the fraction, a value is also chosen when all rows are new.
  const areTexts = ids.some((id) => /\D/.test(id));
  if (areTexts) return recognisedCount + 0.5;
  // The number in a single row may be a total that changes.
  const mayBeTotal = previousIndexById.size <= 1;
  return mayBeTotal ? recognisedCount : recognisedCount + 0.25;
}

/** Returns the names of the values that more than half of the nodes send. */
function findCommonSentNames(nodes: readonly UnmatchedNode[]): ReadonlySet<string> {
  const sentNames = nodes.flatMap(({ ids }) => [...ids.keys()].filter((name) => name.startsWith(sentPrefix)));
  const occurrences = [...groupBy(sentNames, (name) => name)];
  return new Set(occurrences.filter(([, { length }]) => 2 * length > nodes.length).map(([name]) => name));
}

/** Whether the ids are just row numbers, such as 1, 2, 3. */
function areRowNumbers(indexById: IndexById): boolean {
  const offsets = [...indexById].map(([id, index]) => Number(id) - index);
  return offsets.every((offset) => offset === offsets[0]);
}

/**
 * Maps each id with this name, such as "nodeId", to the index of the node that has it. Ids that several nodes share are
 * left out.
 */
function findIndexesOfUniqueIds(nodes: readonly UnmatchedNode[], name: string): IndexById {
  const nodesById = groupBy(nodes, ({ ids }) => ids.get(name) ?? '');
  const indexById = new Map<string, number>();
  for (const [id, [node, ...others]] of nodesById) {
    if (id && node && others.length === 0) indexById.set(id, node.index);
  }
  return indexById;
}
