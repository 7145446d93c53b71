import { isMap, type JsonMap } from '../../records/codecs';
import { keyText, type NodeDefinition, once } from './node';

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
export function sameNodes(before: Nodes, now: Nodes): readonly (number | undefined)[] {
  const pairs = new Pairs();
  const known = new Map(before.map((node, place) => [node, place]));
  for (const [index, node] of now.entries()) pairs.take(known.get(node), index);

  const answer = () => now.map((_, index) => pairs.found.get(index));
  // Nothing is left to tell apart, as when a list is drawn first: its nodes need not be looked through.
  if (pairs.places.size === before.length || pairs.found.size === now.length) return answer();

  const olds = marksOf(before, (place) => !pairs.places.has(place));
  const news = marksOf(now, (index) => !pairs.found.has(index));
  const telling = olds.size > 1 || news.size > 1 ? tellingName(olds, news) : '';
  for (const name of ['nodeId', 'formId', telling, 'key']) {
    const holders = holdersOf(olds, name);
    for (const [value, index] of holdersOf(news, name)) pairs.take(holders.get(value), index);
  }
  // What is left stands where it stood, among those of one name or none.
  const gone = [...olds].filter(([place]) => !pairs.places.has(place));
  const come = [...news].filter(([index]) => !pairs.found.has(index));
  const isOne = gone.length === 1 && come.length === 1;
  const nameOf = (marks: Marks) => marks.get(telling) ?? (isOne ? withoutNumbers(marks) : ownName(marks));
  const namesakes = grouped(gone, ([, marks]) => nameOf(marks));
  for (const [index, marks] of come) pairs.take(namesakes.get(nameOf(marks))?.shift()?.[0], index);
  return answer();
}

class Pairs {
  /** The places of the earlier ones, by those of the others. */
  readonly found = new Map<number, number>();
  readonly places = new Set<number>();

  take(place: number | undefined, index: number): void {
    if (place === undefined || this.places.has(place) || this.found.has(index)) return;
    this.found.set(index, place);
    this.places.add(place);
  }
}

function marksOf(nodes: Nodes, isLeft: (place: number) => boolean): All {
  return new Map([...nodes.entries()].filter(([place]) => isLeft(place)).map(([place, node]) => [place, read(node)]));
}

const read = once((node: NodeDefinition): Marks => {
  const marks = new Map<string, string>();
  const { nodeId, formId, value } = node.parameters;
  if (isWord(nodeId)) marks.set('nodeId', String(nodeId));
  // Options of one choice share their name, and differ in what they stand for.
  if (formId) marks.set('formId', JSON.stringify([formId, value]));
  const key = keyText(node);
  if (key !== undefined) marks.set('key', key);
  for (const part of [node.parameters, node.template]) addTold(part, marks);
  return marks;
});

/** What actions tell the backend, and pickers, whose "identifier" goes along. */
function addTold(value: unknown, marks: Map<string, string>): void {
  if (typeof value !== 'object' || value === null) return;
  const { url, parameters, identifier } = value as JsonMap;
  const told = typeof url === 'string' ? { url, ...(isMap(parameters) ? parameters : {}) } : { identifier };
  for (const [name, text] of Object.entries(told)) {
    if (isWord(text) && !marks.has(`${name} told`)) marks.set(`${name} told`, String(text));
  }
  for (const inner of Object.values(value)) addTold(inner, marks);
}

function isWord(value: unknown): value is string | number {
  return typeof value === 'string' || typeof value === 'number';
}

/**
 * The name under which most tell something that no other one does, and the same as before. Texts say more than numbers, and
 * those of the places say nothing.
 */
function tellingName(olds: All, news: All): string {
  // There may be as many names as rows, but few that most of them share.
  const others = usualNames(news);
  const names = [...usualNames(olds)].filter((name) => others.has(name));
  const worths = names.map((name) => {
    const [before, now] = [holdersOf(olds, name), holdersOf(news, name)];
    if (arePlaces(before) && arePlaces(now)) return [name, 0] as const;
    const common = [...now.keys()].filter((value) => before.has(value)).length;
    // The number of a single one may be a total.
    const isNumber = ![...now.keys()].some((value) => /\D/.test(value));
    return [name, common + (isNumber ? (before.size > 1 ? 0.25 : 0) : 0.5)] as const;
  });
  return worths.reduce((best, next) => (next[1] > best[1] ? next : best), ['', 0] as const)[0];
}

/** Those under which more than half of them tell something. */
function usualNames(all: All): ReadonlySet<string> {
  const told = [...all.values()].flatMap((marks) => [...marks.keys()].filter((name) => name.endsWith(' told')));
  const rows = grouped(told, (name) => name);
  return new Set([...rows].flatMap(([name, { length }]) => (2 * length > all.size ? [name] : [])));
}

function arePlaces(holders: ReadonlyMap<string, number>): boolean {
  const [first] = holders;
  return [...holders].every(([value, place]) => Number(value) - place === Number(first?.[0]) - (first?.[1] ?? 0));
}

/** By the values that only one of them has. */
function holdersOf(all: All, name: string): ReadonlyMap<string, number> {
  const values = grouped(all, ([, marks]) => marks.get(name) ?? '');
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

export function grouped<T, K>(items: Iterable<T>, keyOf: (item: T) => K): ReadonlyMap<K, T[]> {
  const groups = new Map<K, T[]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return groups;
}
