import { actionTypes } from '../engine/actions/records';
import { isMap, type JsonMap } from '../records/codecs';
import { toPlainText } from '../records/values';

type Draft = Record<string, unknown>;

/** No page that is meant to be seen goes deeper, and browsers fail on those that go much deeper. */
const maxDepth = 250;
/** No component has this type, so an empty box and a report stand for what lies deeper. */
const tooDeepNode = { type: 'tooDeep' };

/**
 * Makes an answer ready for the page engine: every node's key is the only one of its kind, and map components have the
 * form that is drawn. The answer itself is left as it is. Pages have thousands of nodes, nested to any depth, so this
 * is one loop that looks at each node once.
 */
export function normalizeAnswer(answer: JsonMap): JsonMap {
  const root = Array.isArray(answer.render) ? answer.render[0] : undefined;
  if (!isMap(root)) return answer;
  const keys = new UniqueKeys();
  const nodes: Draft[] = [{ ...root }];
  const depths = [0];
  let depth = 0;
  const copyNode = (node: unknown) => {
    if (!isMap(node)) return node;
    if (depth === maxDepth) return tooDeepNode;
    const copy = { ...node };
    nodes.push(copy);
    depths.push(depth + 1);
    return copy;
  };

  /** The same map when it holds no nodes. */
  const copyNodes = (given: Draft) => {
    const names = Object.keys(given);
    const single = names.filter((name) => isNode(given[name]));
    const lists = names.filter((name) => isNodeList(given[name]));
    if (single.length === 0 && lists.length === 0) return given;
    const copy = { ...given };
    for (const name of single) copy[name] = copyNode(given[name]);
    for (const name of lists) copy[name] = (given[name] as unknown[]).map(copyNode);
    return copy;
  };

  for (const [index, node] of nodes.entries()) {
    depth = depths[index] ?? 0;
    keys.makeKeyUnique(node);
    // A page may hold its parameters itself, all of them or some.
    if (node.type === 'page') Object.assign(node, copyNodes(node));
    if (!isMap(node.parameters)) continue;
    const parameters = copyNodes(node.parameters);
    node.parameters = node.type === 'maps' ? moveProviderSettings({ ...parameters }) : parameters;
  }
  return { ...answer, render: [nodes[0]] };
}

function isNode(value: unknown): boolean {
  return isMap(value) && Object.hasOwn(value, 'type') && !actions.has(value.type);
}

function isNodeList(value: unknown): boolean {
  return Array.isArray(value) && isMap(value[0]) && Object.hasOwn(value[0], 'type');
}

const actions: ReadonlySet<unknown> = new Set(actionTypes);

const providerKeys = ['subdomains', 'gestures', 'headers', 'urlTemplate', 'darkModeUrlTemplate'];

/** Older documents give the settings of a map's provider among its parameters. */
function moveProviderSettings(parameters: Draft): Draft {
  parameters.provider ??= 'generic';
  const given = providerKeys.filter((key) => Object.hasOwn(parameters, key));
  if (given.length === 0) return parameters;
  const settings = given.map((key) => [key, parameters[key]]).filter(([, value]) => value !== null);
  const current = isMap(parameters.generalMapsProviderConfig) ? parameters.generalMapsProviderConfig : {};
  parameters.generalMapsProviderConfig = { ...current, ...Object.fromEntries(settings) };
  for (const key of given) delete parameters[key];
  return parameters;
}

/** Gives each key once: "item", "item.1", "item.2"; "row3", "row4". */
class UniqueKeys {
  /** Each key that is given, and the one to try in its place. */
  private readonly nextKeys = new Map<string, string>();

  makeKeyUnique(node: Draft): void {
    const wanted = node.key ?? node.uniqueKey;
    if (wanted === undefined) return;
    node[Object.hasOwn(node, 'uniqueKey') ? 'uniqueKey' : 'key'] = this.takeFreeKey(toPlainText(wanted));
  }

  private takeFreeKey(wanted: string): string {
    let free = wanted;
    for (let next = this.nextKeys.get(free); next !== undefined; next = this.nextKeys.get(free)) {
      // Whoever comes this way again takes longer steps, so that many equal keys cost little.
      this.nextKeys.set(free, this.nextKeys.get(next) ?? next);
      free = next;
    }
    this.nextKeys.set(free, nextKeyAfter(free));
    return free;
  }
}

function nextKeyAfter(key: string): string {
  const digits = /\d+$/.exec(key)?.[0];
  const number = Number(digits);
  if (digits === undefined || !Number.isSafeInteger(number)) return `${key}.1`;
  return key.replace(String(number), String(number + 1));
}
