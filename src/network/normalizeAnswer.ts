import { actionTypes } from '../engine/actions/records';
import { isMap, type JsonMap } from '../records/codecs';
import { toPlainText } from '../records/values';

type Draft = Record<string, unknown>;

/** The maximum depth of nested nodes. Real pages are less deep, and browsers fail if a page is much deeper. */
const maxDepth = 250;
/**
 * Replaces the nodes below the maximum depth. No component has this type, so the page shows an empty box, and the type
 * is reported as unknown.
 */
const tooDeepNode = { type: 'tooDeep' };

/**
 * Prepares a response for the page engine: gives every node a unique key, and moves the provider settings of maps to
 * one place. The original document is not changed. Pages can have thousands of nodes at any depth, so this is a loop
 * that visits each node once, not a recursion.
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

  /**
   * Copies a map and the nodes in it, and adds the copied nodes to the loop below. A map without nodes is returned as
   * it is.
   */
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
    // A page can have its parameters as its own properties instead of in `parameters`.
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

/**
 * Moves the provider settings of a map into `generalMapsProviderConfig`. Older documents have them among the parameters
 * of the map.
 */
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

/** Makes keys unique with a number: "item", "item.1", "item.2", or "row3", "row4". */
class UniqueKeys {
  /** For each key in use, the next key to try instead. */
  private readonly nextKeys = new Map<string, string>();

  makeKeyUnique(node: Draft): void {
    const wanted = node.key ?? node.uniqueKey;
    if (wanted === undefined) return;
    node[Object.hasOwn(node, 'uniqueKey') ? 'uniqueKey' : 'key'] = this.takeFreeKey(toPlainText(wanted));
  }

  private takeFreeKey(wanted: string): string {
    let free = wanted;
    for (let next = this.nextKeys.get(free); next !== undefined; next = this.nextKeys.get(free)) {
      // Skips the keys that are already in use when this key is requested again. Otherwise thousands of equal keys
      // would take too long.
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
