import { isMap, type JsonMap } from '../../records/codecs';
import { keyText, memoizeByObject, type NodeDefinition } from './node';

type Nodes = readonly NodeDefinition[];

/** What a node says that may tell it from its siblings, by names such as "nodeId". */
type Marks = ReadonlyMap<string, string>;
type All = ReadonlyMap<number, Marks>;

/**
 * Which of the earlier nodes of a list each one is, by its place among them; none for a new one. All are of one type.
 *
 * Rows are told apart by their "nodeId" or "formId"; else by what their actions tell the backend under a name that has
 * another value in each row, such as "product"; else by their "key". What has nothing of that is known by its place.
 */
export function findPreviousIndexes(previousNodes: Nodes, nodes: Nodes): readonly (number | undefined)[] {
  const matches = new NodeMatches();
  const indexByPreviousNode = new Map(previousNodes.map((node, place) => [node, place]));
  for (const [index, node] of nodes.entries()) matches.addUnlessTaken(indexByPreviousNode.get(node), index);

  const collectResult = () => nodes.map((_, index) => matches.previousIndexByIndex.get(index));
  // Nothing is left to tell apart, as when a list is drawn first: its nodes need not be looked through.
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
  // What is left stands where it stood, among those of one name or none.
  const gone = [...unmatchedPrevious].filter(([place]) => !matches.usedPreviousIndexes.has(place));
  const come = [...unmatched].filter(([index]) => !matches.previousIndexByIndex.has(index));
  const isOne = gone.length === 1 && come.length === 1;
  const nameOf = (marks: Marks) => marks.get(distinguishingName) ?? (isOne ? withoutNumbers(marks) : ownName(marks));
  const namesakes = groupBy(gone, ([, marks]) => nameOf(marks));
  for (const [index, marks] of come) matches.addUnlessTaken(namesakes.get(nameOf(marks))?.shift()?.[0], index);
  return collectResult();
}

class NodeMatches {
  /** The places of the earlier ones, by those of the others. */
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
  // Options of one choice share their name, and differ in what they stand for.
  if (formId) marks.set('formId', JSON.stringify([formId, value]));
  const key = keyText(node);
  if (key !== undefined) marks.set('key', key);
  for (const part of [node.parameters, node.template]) addSentParameters(part, marks);
  return marks;
});

/** What actions tell the backend, and pickers, whose "identifier" goes along. */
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
 * The name under which most tell something that no other one does, and the same as before. Texts say more than numbers, and
 * those of the places say nothing.
 */
function findDistinguishingName(olds: All, news: All): string {
  // There may be as many names as rows, but few that most of them share.
  const others = findCommonNames(news);
  const names = [...findCommonNames(olds)].filter((name) => others.has(name));
  const worths = names.map((name) => {
    const [before, now] = [findUniqueHolders(olds, name), findUniqueHolders(news, name)];
    if (areListPositions(before) && areListPositions(now)) return [name, 0] as const;
    const common = [...now.keys()].filter((value) => before.has(value)).length;
    // The number of a single one may be a total.
    const isNumber = ![...now.keys()].some((value) => /\D/.test(value));
    return [name, common + (isNumber ? (before.size > 1 ? 0.25 : 0) : 0.5)] as const;
  });
  return worths.reduce((best, next) => (next[1] > best[1] ? next : best), ['', 0] as const)[0];
}

/** Those under which more than half of them tell something. */
function findCommonNames(all: All): ReadonlySet<string> {
  const told = [...all.values()].flatMap((marks) => [...marks.keys()].filter((name) => name.endsWith(' told')));
  const rows = groupBy(told, (name) => name);
  return new Set([...rows].flatMap(([name, { length }]) => (2 * length > all.size ? [name] : [])));
}

function areListPositions(holders: ReadonlyMap<string, number>): boolean {
  const [first] = holders;
  return [...holders].every(([value, place]) => Number(value) - place === Number(first?.[0]) - (first?.[1] ?? 0));
}

/** By the values that only one of them has. */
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

/** Only one has come, and only one has gone: it is the same one, with another total in its key maybe. */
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
