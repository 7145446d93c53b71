import { actionTypes } from '../engine/actions/records';
import { isMap, type JsonMap } from '../records/codecs';
import { formatWithoutQuotes } from '../records/values';

type Draft = Record<string, unknown>;

/** The maximum depth of nested nodes. Real pages are less deep, and browsers fail if a page is much deeper. */
const maxDepth = 250;

/**
 * Prepares the nodes in a response for the page engine: gives every node a unique key, replaces nodes that are nested
 * too deeply, and converts the parameters of maps in older documents. Only copies are changed, never the original
 * document.
 *
 * All three changes are made in one pass, because pages can have thousands of nodes, and each pass copies all of them.
 * The pass goes level by level instead of recursively, because a very deep page would exceed the browser's call stack.
 */
export function normalizeNodes(response: JsonMap): JsonMap {
  const root = Array.isArray(response.render) ? response.render[0] : undefined;
  if (!isMap(root)) return response;
  const keys = new UniqueKeys();
  const rootCopy = { ...root };
  let level: readonly Draft[] = [rootCopy];
  for (let depth = 0; level.length > 0 && depth <= maxDepth; depth++) {
    for (const node of level) {
      keys.makeKeyUnique(node);
      if (node.type === 'maps' && isMap(node.parameters)) node.parameters = convertMapParameters(node.parameters);
    }
    level = level.flatMap(replaceChildrenWithCopies);
  }
  // The nodes that are left are deeper than `maxDepth`.
  for (const node of level) removeContent(node);
  return { ...response, render: [rootCopy] };
}

/** Empties a node and gives it a type that no component has. The page then shows an empty box and reports the type. */
function removeContent(node: Draft): void {
  for (const key of Object.keys(node)) delete node[key];
  node.type = 'tooDeep';
}

/** Replaces the nodes directly below a node with copies. Returns the copies, which the caller may change. */
function replaceChildrenWithCopies(node: Draft): readonly Draft[] {
  const parameters = isMap(node.parameters) ? { ...node.parameters } : {};
  const children = replaceNodesWithCopies(parameters);
  if (children.length > 0) node.parameters = parameters;
  // The parameters of a page can also be properties of the node itself, instead of being inside `parameters`.
  return node.type === 'page' ? [...replaceNodesWithCopies(node), ...children] : children;
}

/**
 * Replaces the nodes in a map with copies, and returns the copies. Single nodes come before the nodes in lists, so that
 * single nodes keep their keys: if two nodes have the same key, the caller gives the later one a new key.
 */
function replaceNodesWithCopies(map: Draft): readonly Draft[] {
  const names = Object.keys(map);
  const singleNodes = names.filter((name) => isNode(map[name]));
  const lists = names.filter((name) => isNodeList(map[name]));
  for (const name of singleNodes) map[name] = copyIfMap(map[name]);
  for (const name of lists) map[name] = (map[name] as readonly unknown[]).map(copyIfMap);
  return [...singleNodes, ...lists].flatMap((name) => map[name]).filter(isMap);
}

function copyIfMap(value: unknown): unknown {
  return isMap(value) ? { ...value } : value;
}

function isNode(value: unknown): boolean {
  return isMap(value) && Object.hasOwn(value, 'type') && !actions.has(value.type);
}

function isNodeList(value: unknown): boolean {
  return Array.isArray(value) && isMap(value[0]) && Object.hasOwn(value[0], 'type');
}

const actions: ReadonlySet<unknown> = new Set(actionTypes);

/** Settings of the map provider. Older documents contain them directly among the parameters of a map. */
const olderSettingKeys = ['subdomains', 'gestures', 'headers', 'urlTemplate', 'darkModeUrlTemplate'];

/**
 * Converts the parameters of a map to today's format. The settings of the map provider, such as `urlTemplate`, move
 * into `generalMapsProviderConfig`. A map without a `provider` gets the provider "generic".
 */
function convertMapParameters(parameters: JsonMap): JsonMap {
  const entries = Object.entries(parameters);
  const olderSettings = entries.filter(([key]) => olderSettingKeys.includes(key));
  const otherParameters = Object.fromEntries(entries.filter(([key]) => !olderSettingKeys.includes(key)));
  const converted = { ...otherParameters, provider: parameters.provider ?? 'generic' };
  if (olderSettings.length === 0) return converted;
  const { generalMapsProviderConfig: currentSettings } = parameters;
  // An older setting that is null counts as missing, so it must not replace the current setting.
  const givenSettings = Object.fromEntries(olderSettings.filter(([, value]) => value !== null));
  const settings = { ...(isMap(currentSettings) && currentSettings), ...givenSettings };
  return { ...converted, generalMapsProviderConfig: settings };
}

/**
 * Makes keys unique. Appends a number ("item", "item.1", "item.2"), or counts on if the key already ends with one
 * ("row3", "row4").
 */
class UniqueKeys {
  /** For each key that is already used: the next key to try when another node has the same key. */
  private readonly nextKeys = new Map<string, string>();

  makeKeyUnique(node: Draft): void {
    const wanted = node.key ?? node.uniqueKey;
    if (wanted === undefined) return;
    const property = Object.hasOwn(node, 'uniqueKey') ? 'uniqueKey' : 'key';
    node[property] = this.takeFreeKey(formatWithoutQuotes(wanted));
  }

  /** Returns the wanted key if it is free, or else the next free key. */
  private takeFreeKey(wanted: string): string {
    const usedKeys: string[] = [];
    let freeKey = wanted;
    let nextKey = this.nextKeys.get(freeKey);
    // Every used key has a next key, so the loop ends at the first free key.
    while (nextKey !== undefined) {
      usedKeys.push(freeKey);
      freeKey = nextKey;
      nextKey = this.nextKeys.get(freeKey);
    }
    // All keys that were tried get the same next key. Otherwise the loop would try all of them again for the next node,
    // and a page with thousands of equal keys would load very slowly.
    const keyAfterFreeKey = nextKeyAfter(freeKey);
    for (const key of [...usedKeys, freeKey]) this.nextKeys.set(key, keyAfterFreeKey);
    return freeKey;
  }
}

/**
 * Increments the number at the end of a key, or appends a number if there is none: "row3" becomes "row4", and "item"
 * becomes "item.1".
 */
function nextKeyAfter(key: string): string {
  const digits = /\d+$/.exec(key)?.[0];
  const number = Number(digits);
  if (digits === undefined || !Number.isSafeInteger(number)) return `${key}.1`;
  // `replace` changes only the first occurrence of the number, so the next key after "a1b1" is "a2b1".
  return key.replace(String(number), String(number + 1));
}
