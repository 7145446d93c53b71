import { isMap, type JsonMap } from '../../records/codecs';
import { keyText, memoizeByObject, type NodeDefinition } from './node';

type Nodes = readonly NodeDefinition[];

/** Values by which a node can be recognised, by names such as "nodeId". */
type Marks = ReadonlyMap<string, string>;
type All = ReadonlyMap<number, Marks>;

/**
 * Finds out which of the previous nodes each new node corresponds to, and returns the previous indexes; undefined for a
 * new node. All nodes must be of one type. A node is recognised by its `nodeId` or `formId`; else by a value that its
 * actions send and that differs in each row, such as "product"; else by its `key`; else by its position.
 */
export function findPreviousIndexes(previousNodes: Nodes, nodes: Nodes): readonly (number | undefined)[] {
  const matches = new NodeMatches();
  const indexByPreviousNode = new Map(previousNodes.map((node, place) => [node, place]));
  for (const [index, node] of nodes.entries()) matches.addUnlessTaken(indexByPreviousNode.get(node), index);

  const collectResult = () => nodes.map((_, index) => matches.previousIndexByIndex.get(index));
  // When a list is drawn for the first time or its nodes are the same objects as before, there is nothing to compare,
  // and the costly search through all parameters is skipped.
  if (matches.usedPreviousIndexes.size === previousNodes.length || matches.previousIndexByIndex.size === nodes.length)
    return collectResult();

  const unmatchedPrevious = readMarksOfUnmatched(previousNodes, (place) => !matches.usedPreviousIndexes.has(place));
  const unmatched = readMarksOfUnmatched(nodes, (index) => !matches.previousIndexByIndex.has(index));
  const distinguishingName =
    unmatchedPrevious.size > 1 || unmatched.size > 1 ? findDistinguishingName(unmatchedPrevious, unmatched) : '';
  for (const name of ['nodeId', 'formId', distinguishingName, 'key']) {
    const holders = findUniqueHolders(unmatchedPrevious, name);
    for (const [value, index] of findUniqueHolders(unmatched, name)) matches.addUnlessTaken(holders.get(value), index);
  }
  // The remaining nodes are matched by their position, among nodes with the same name or without a name.
  const gone = [...unmatchedPrevious].filter(([place]) => !matches.usedPreviousIndexes.has(place));
  const come = [...unmatched].filter(([index]) => !matches.previousIndexByIndex.has(index));
  const isOne = gone.length === 1 && come.length === 1;
  const nameOf = (marks: Marks) => marks.get(distinguishingName) ?? (isOne ? withoutNumbers(marks) : ownName(marks));
  const namesakes = groupBy(gone, ([, marks]) => nameOf(marks));
  for (const [index, marks] of come) matches.addUnlessTaken(namesakes.get(nameOf(marks))?.shift()?.[0], index);
  return collectResult();
}

class NodeMatches {
  /** The previous index of each new node, by the node's index. */
  readonly previousIndexByIndex = new Map<number, number>();
  readonly usedPreviousIndexes = new Set<number>();

  addUnlessTaken(previousIndex: number | undefined, index: number): void {
    if (
      previousIndex === undefined ||
      this.usedPreviousIndexes.has(previousIndex) ||
      this.previousIndexByIndex.has(index)
    )
      return;
    this.previousIndexByIndex.set(index, previousIndex);
    this.usedPreviousIndexes.add(previousIndex);
  }
}

function readMarksOfUnmatched(nodes: Nodes, isLeft: (place: number) => boolean): All {
  return new Map(
    [...nodes.entries()].filter(([place]) => isLeft(place)).map(([place, node]) => [place, readMarks(node)]),
  );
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
 * Collects the values that the actions in a part of a node send to the backend. A quantity picker sends its
 * `identifier`.
 */
function addSentParameters(value: unknown, marks: Map<string, string>): void {
  if (typeof value !== 'object' || value === null) return;
  const { url, parameters, identifier } = value as JsonMap;
  const told = typeof url === 'string' ? { url, ...(isMap(parameters) ? parameters : {}) } : { identifier };
  for (const [name, text] of Object.entries(told)) {
    if (isTextOrNumber(text) && !marks.has(`${name} told`)) marks.set(`${name} told`, String(text));
  }
  for (const inner of Object.values(value)) addSentParameters(inner, marks);
}

function isTextOrNumber(value: unknown): value is string | number {
  return typeof value === 'string' || typeof value === 'number';
}

/**
 * Finds the sent parameter that best distinguishes the rows: it has another value in each row, and the same values as
 * before. Texts are better than numbers, and numbers that only count the rows are worthless.
 */
function findDistinguishingName(olds: All, news: All): string {
  // There may be as many parameter names as rows. Only those that most rows have in common are compared.
  const others = findCommonNames(news);
  const names = [...findCommonNames(olds)].filter((name) => others.has(name));
  const worths = names.map((name) => {
    const [before, now] = [findUniqueHolders(olds, name), findUniqueHolders(news, name)];
    if (areListPositions(before) && areListPositions(now)) return [name, 0] as const;
    const common = [...now.keys()].filter((value) => before.has(value)).length;
    // If there was only one row, its number may be a total that changes, not an id.
    const isNumber = ![...now.keys()].some((value) => /\D/.test(value));
    return [name, common + (isNumber ? (before.size > 1 ? 0.25 : 0) : 0.5)] as const;
  });
  return worths.reduce((best, next) => (next[1] > best[1] ? next : best), ['', 0] as const)[0];
}

/** Returns the names of parameters that more than half of the nodes send. */
function findCommonNames(all: All): ReadonlySet<string> {
  const told = [...all.values()].flatMap((marks) => [...marks.keys()].filter((name) => name.endsWith(' told')));
  const rows = groupBy(told, (name) => name);
  return new Set([...rows].flatMap(([name, { length }]) => (2 * length > all.size ? [name] : [])));
}

function areListPositions(holders: ReadonlyMap<string, number>): boolean {
  const [first] = holders;
  return [...holders].every(([value, place]) => Number(value) - place === Number(first?.[0]) - (first?.[1] ?? 0));
}

/** Returns the nodes whose value under this name is unique: their indexes by their values. */
function findUniqueHolders(all: All, name: string): ReadonlyMap<string, number> {
  const values = groupBy(all, ([, marks]) => marks.get(name) ?? '');
  return new Map(
    [...values].flatMap(([value, [first, ...others]]) =>
      value && first && others.length === 0 ? [[value, first[0]]] : [],
    ),
  );
}

function ownName(marks: Marks): string | undefined {
  return marks.get('nodeId') ?? marks.get('formId') ?? marks.get('key');
}

/**
 * For the case that exactly one node is left on both sides. It is most likely the same one, even if its key contains a
 * new total, as in "pay_27" and "pay_31".
 */
function withoutNumbers(marks: Marks): string | undefined {
  return marks.get('nodeId') ?? ownName(marks)?.replace(/\d+/g, '');
}

export function groupBy<T, K>(items: Iterable<T>, keyOf: (item: T) => K): ReadonlyMap<K, T[]> {
  const groups = new Map<K, T[]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return groups;
}
