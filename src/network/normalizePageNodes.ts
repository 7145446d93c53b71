import { actionTypes } from '../engine/actions/records';
import { isMap, type JsonMap } from '../records/codecs';
import { formatAnyValue } from '../records/values';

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
 * one place. The original document is not changed. Pages can have thousands of nodes at any depth, so this works level
 * by level instead of recursively.
 */
export function normalizePageNodes(response: JsonMap): JsonMap {
  const root = Array.isArray(response.render) ? response.render[0] : undefined;
  if (!isMap(root)) return response;
  const keys = new UniqueKeys();
  const rootCopy = { ...root };
  let level: readonly Draft[] = [rootCopy];
  for (let depth = 0; level.length > 0; depth++) {
    for (const node of level) keys.makeKeyUnique(node);
    level = level.flatMap((node) => normalizeNode(node, depth < maxDepth));
  }
  return { ...response, render: [rootCopy] };
}

/**
 * Normalizes a copied node in place. Returns copies of the nodes directly below it, which still have to be normalized.
 */
function normalizeNode(node: Draft, mayHaveChildren: boolean): readonly Draft[] {
  const children: Draft[] = [];
  const copyAndCollect = (child: unknown) => {
    if (!isMap(child)) return child;
    if (!mayHaveChildren) return tooDeepNode;
    const copy = { ...child };
    children.push(copy);
    return copy;
  };
  // The parameters of a page can also be properties of the node itself, instead of being inside `parameters`.
  if (node.type === 'page') Object.assign(node, replaceNodes(node, copyAndCollect));
  if (isMap(node.parameters)) {
    const parameters = replaceNodes(node.parameters, copyAndCollect);
    node.parameters = node.type === 'maps' ? moveProviderSettings({ ...parameters }) : parameters;
  }
  return children;
}

/** Returns a map in which `replace` has replaced each node. A map without nodes is returned as it is. */
function replaceNodes(given: Draft, replace: (node: unknown) => unknown): Draft {
  const names = Object.keys(given);
  const single = names.filter((name) => isNode(given[name]));
  const lists = names.filter((name) => isNodeList(given[name]));
  if (single.length === 0 && lists.length === 0) return given;
  const copy = { ...given };
  for (const name of single) copy[name] = replace(given[name]);
  for (const name of lists) copy[name] = (given[name] as unknown[]).map(replace);
  return copy;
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
  const misplacedKeys = providerKeys.filter((key) => Object.hasOwn(parameters, key));
  if (misplacedKeys.length === 0) return parameters;
  const { generalMapsProviderConfig: current } = parameters;
  const settings: Draft = isMap(current) ? { ...current } : {};
  for (const key of misplacedKeys) {
    if (parameters[key] !== null) settings[key] = parameters[key];
    delete parameters[key];
  }
  parameters.generalMapsProviderConfig = settings;
  return parameters;
}

/** Makes keys unique with a number: "item", "item.1", "item.2", or "row3", "row4". */
class UniqueKeys {
  /** For each key in use, the next key to try instead. */
  private readonly nextKeys = new Map<string, string>();

  makeKeyUnique(node: Draft): void {
    const wanted = node.key ?? node.uniqueKey;
    if (wanted === undefined) return;
    node[Object.hasOwn(node, 'uniqueKey') ? 'uniqueKey' : 'key'] = this.takeFreeKey(formatAnyValue(wanted));
  }

  /** Returns the wanted key if it is free, or else the next free one. */
  private takeFreeKey(wanted: string): string {
    const usedKeys: string[] = [];
    let key = wanted;
    let next = this.nextKeys.get(key);
    while (next !== undefined) {
      usedKeys.push(key);
      key = next;
      next = this.nextKeys.get(key);
    }
    // All these keys now lead directly to the next key that may be free. Otherwise a page with thousands of equal keys
    // would load very slowly.
    const nextKey = nextKeyAfter(key);
    for (const used of [...usedKeys, key]) this.nextKeys.set(used, nextKey);
    return key;
  }
}

function nextKeyAfter(key: string): string {
  const digits = /\d+$/.exec(key)?.[0];
  const number = Number(digits);
  if (digits === undefined || !Number.isSafeInteger(number)) return `${key}.1`;
  return key.replace(String(number), String(number + 1));
}
