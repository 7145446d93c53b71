import { isMap, type JsonMap } from '../../records/codecs';
import { keyText, memoizeByObject, type NodeDefinition } from './node';

type Nodes = readonly NodeDefinition[];

/** The values that identify a node, by names such as "nodeId". */
type Marks = ReadonlyMap<string, string>;
type MarksByIndex = ReadonlyMap<number, Marks>;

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
  if (!isComplete) matchByMarks(matches, previousNodes, nodes);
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

function matchByMarks(matches: NodeMatches, previousNodes: Nodes, nodes: Nodes): void {
  const previousMarks = readMarksOfNodes(previousNodes, (index) => !matches.usedPreviousIndexes.has(index));
  const marks = readMarksOfNodes(nodes, (index) => !matches.previousIndexByIndex.has(index));
  const areSeveral = previousMarks.size > 1 || marks.size > 1;
  const distinguishingName = areSeveral ? findDistinguishingName(previousMarks, marks) : '';
  for (const name of ['nodeId', 'formId', distinguishingName, 'key']) {
    const previousIndexByValue = findIndexesOfUniqueValues(previousMarks, name);
    for (const [value, index] of findIndexesOfUniqueValues(marks, name))
      matches.addUnlessTaken(previousIndexByValue.get(value), index);
  }
  matchRemainingByPosition(matches, previousMarks, marks, distinguishingName);
}

/** Matches the remaining nodes in their order, but only nodes with the same name, or without any name. */
function matchRemainingByPosition(
  matches: NodeMatches,
  previousMarks: MarksByIndex,
  marks: MarksByIndex,
  distinguishingName: string,
): void {
  const removed = [...previousMarks].filter(([index]) => !matches.usedPreviousIndexes.has(index));
  const added = [...marks].filter(([index]) => !matches.previousIndexByIndex.has(index));
  // If exactly one node was removed and one was added, they are most likely the same node, even if its key contains a
  // new total: "pay_27" and "pay_31".
  const ignoresNumbers = removed.length === 1 && added.length === 1;
  const readName = (marks: Marks) => marks.get(distinguishingName) ?? readOwnName(marks, ignoresNumbers);
  const removedByName = groupBy(removed, ([, marks]) => readName(marks));
  for (const [index, marks] of added) {
    const [previousIndex] = removedByName.get(readName(marks))?.shift() ?? [];
    matches.addUnlessTaken(previousIndex, index);
  }
}

function readOwnName(marks: Marks, ignoresNumbers: boolean): string | undefined {
  const nodeId = marks.get('nodeId');
  if (nodeId !== undefined) return nodeId;
  const name = marks.get('formId') ?? marks.get('key');
  return ignoresNumbers ? name?.replace(/\d+/g, '') : name;
}

function readMarksOfNodes(nodes: Nodes, isIncluded: (index: number) => boolean): MarksByIndex {
  const included = [...nodes.entries()].filter(([index]) => isIncluded(index));
  return new Map(included.map(([index, node]) => [index, readMarks(node)]));
}

const readMarks = memoizeByObject((node: NodeDefinition): Marks => {
  const marks = new Map<string, string>();
  const { nodeId, formId, value } = node.parameters;
  if (isTextOrNumber(nodeId)) marks.set('nodeId', String(nodeId));
  // The options of one choice share their `formId`, so their values distinguish them.
  if (formId) marks.set('formId', JSON.stringify([formId, value]));
  const key = keyText(node);
  if (key !== undefined) marks.set('key', key);
  for (const part of [node.parameters, node.template]) addSentParameters(part, marks);
  return marks;
});

/**
 * The prefix for the names of values that are sent to the backend, so that a sent "key" isn't taken for the node's key.
 */
const sentPrefix = 'sent ';

/**
 * Collects the values that the actions in a part of a node send to the backend. A quantity picker sends its
 * `identifier`.
 */
function addSentParameters(value: unknown, marks: Map<string, string>): void {
  if (typeof value !== 'object' || value === null) return;
  const { url, parameters, identifier } = value as JsonMap;
  const isAction = typeof url === 'string';
  const sentParameters = isAction ? { url, ...(isMap(parameters) ? parameters : {}) } : { identifier };
  for (const [name, sentValue] of Object.entries(sentParameters)) {
    const markName = sentPrefix + name;
    if (isTextOrNumber(sentValue) && !marks.has(markName)) marks.set(markName, String(sentValue));
  }
  for (const inner of Object.values(value)) addSentParameters(inner, marks);
}

function isTextOrNumber(value: unknown): value is string | number {
  return typeof value === 'string' || typeof value === 'number';
}

/**
 * Returns the sent parameter that distinguishes the rows best, such as "product". If there is none, returns an empty
 * name, under which no node has a value.
 */
function findDistinguishingName(previousMarks: MarksByIndex, marks: MarksByIndex): string {
  // Each row may have parameter names of its own, and comparing all of them would be slow. So only the names that most
  // rows share are compared.
  const commonNames = findCommonSentNames(marks);
  const candidates = [...findCommonSentNames(previousMarks)].filter((name) => commonNames.has(name));
  let best = { name: '', rating: 0 };
  for (const name of candidates) {
    const rating = rateDistinguishingName(name, previousMarks, marks);
    if (rating > best.rating) best = { name, rating };
  }
  return best.name;
}

/**
 * These bonuses are added to the number of recognised rows. If two parameters recognise equally many rows, the one with
 * texts wins, because texts are more often ids. The bonus also keeps the rating above 0 when no row is recognised, so
 * that a parameter is still chosen when all rows are new.
 */
const textBonus = 0.5;
const numberBonus = 0.25;

/** Counts the rows that can be recognised by this parameter. With equal counts, texts are better than numbers. */
function rateDistinguishingName(name: string, previousMarks: MarksByIndex, marks: MarksByIndex): number {
  const previousIndexByValue = findIndexesOfUniqueValues(previousMarks, name);
  const indexByValue = findIndexesOfUniqueValues(marks, name);
  if (areListPositions(previousIndexByValue) && areListPositions(indexByValue)) return 0;
  const values = [...indexByValue.keys()];
  const recognisedCount = values.filter((value) => previousIndexByValue.has(value)).length;
  const hasTexts = values.some((value) => /\D/.test(value));
  if (hasTexts) return recognisedCount + textBonus;
  // If there was only one row, its number may be a total that changes, not an id.
  return previousIndexByValue.size > 1 ? recognisedCount + numberBonus : recognisedCount;
}

/** Returns the names of parameters that more than half of the nodes send. */
function findCommonSentNames(marksByIndex: MarksByIndex): ReadonlySet<string> {
  const sentNames = [...marksByIndex.values()].flatMap((marks) =>
    [...marks.keys()].filter((name) => name.startsWith(sentPrefix)),
  );
  const occurrences = [...groupBy(sentNames, (name) => name)];
  return new Set(occurrences.filter(([, { length }]) => 2 * length > marksByIndex.size).map(([name]) => name));
}

/** Whether the values are just row numbers, such as 1, 2, 3. */
function areListPositions(indexByValue: ReadonlyMap<string, number>): boolean {
  const offsets = [...indexByValue].map(([value, index]) => Number(value) - index);
  return offsets.every((offset) => offset === offsets[0]);
}

/**
 * Maps each value of the mark `name`, such as "nodeId", to the index of the node that has it. Values that several nodes
 * share are left out.
 */
function findIndexesOfUniqueValues(marksByIndex: MarksByIndex, name: string): ReadonlyMap<string, number> {
  const nodesByValue = groupBy(marksByIndex, ([, marks]) => marks.get(name) ?? '');
  const indexByValue = new Map<string, number>();
  for (const [value, [node, ...others]] of nodesByValue) {
    if (value && node && others.length === 0) indexByValue.set(value, node[0]);
  }
  return indexByValue;
}

export function groupBy<T, K>(items: Iterable<T>, keyOf: (item: T) => K): ReadonlyMap<K, T[]> {
  const groups = new Map<K, T[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}
