import { isMap, type JsonMap } from '../../records/codecs';
import { copyWith } from '../../records/record';
import { actionTypes, type NodeReplacement } from '../actions/records';
import { NodeDefinition } from '../nodes/node';
import { changeFilledTemplateCopies, getFilledTemplateCopiesOrNone, type StoredTemplate } from '../nodes/templates';
import type { PageScaffold } from './pageScaffold';

/**
 * Replaces the node whose `nodeId` is `replacement.targetNodeId`, wherever it is in the page, and returns the new page.
 * If no node has this id, returns the same page. All other nodes stay the same objects, so only the replaced part is
 * drawn again.
 */
export function replaceNode(
  page: PageScaffold,
  replacement: NodeReplacement,
  templates: readonly StoredTemplate[],
): PageScaffold {
  const { widget } = replacement;
  // A page stores its outermost nodes as `NodeDefinition`, and the nodes inside them as plain JSON. If an outermost
  // node is replaced, the new node must be a `NodeDefinition`, too.
  const definition = NodeDefinition.read(widget);
  const toDefinition = (node: unknown) => (node === widget ? definition : node);
  for (const property of propertiesFromTheEnd) {
    const changed = replaceIn(page[property], replacement, templates);
    if (changed === page[property]) continue;
    // If the new node isn't a top bar, it can't replace the top bar of the page, so nothing changes.
    if (property === 'appBar' && changed === widget && !topBars.has(widget.type)) return page;
    return copyWith(page, { [property]: Array.isArray(changed) ? changed.map(toDefinition) : toDefinition(changed) });
  }
  return page;
}

/**
 * Returns the node with this id, which is `part` itself or inside it. If several nodes have the id, returns the one
 * that `replaceNode` would replace.
 */
export function findNodeById(part: unknown, id: string, templates: readonly StoredTemplate[]): JsonMap | undefined {
  if (Array.isArray(part)) return findInList(part, id, templates);
  if (!isMap(part)) return undefined;
  const inProperties = findInProperties(part, id, templates);
  if (inProperties) return inProperties;
  // If a node has a `template`, copies of the template are drawn. The document doesn't contain these copies, so they
  // are searched separately.
  const inTemplateCopies = findInList(getFilledTemplateCopiesOrNone(templates, part), id, templates);
  if (inTemplateCopies) return inTemplateCopies;
  return isNodeWithId(part, id) ? part : undefined;
}

/**
 * Finds a node inside `map`. If several properties contain a node with this id, returns the one in the last property.
 */
function findInProperties(map: JsonMap, id: string, templates: readonly StoredTemplate[]): JsonMap | undefined {
  let found: JsonMap | undefined;
  for (const key in map) {
    const inner = map[key];
    if (mayContainDrawnNodes(key, inner)) found = findNodeById(inner, id, templates) ?? found;
  }
  return found;
}

function findInList(list: readonly unknown[], id: string, templates: readonly StoredTemplate[]): JsonMap | undefined {
  for (let index = list.length - 1; index >= 0; index--) {
    const found = findNodeById(list[index], id, templates);
    if (found) return found;
  }
  return undefined;
}

/**
 * The properties of a page that contain nodes, in search order. The search runs from the end of the page to the start,
 * because if several nodes have the same id, only the last one is replaced.
 */
const propertiesFromTheEnd = ['floatingActionButton', 'bottomBar', 'body', 'appBar', 'drawer', 'loadMoreType'] as const;
const topBars: ReadonlySet<unknown> = new Set(['topNavigation', 'topNavigationBackgroundSliver']);

/**
 * Replaces the last node within `part` that has the id given in `replacement`. Returns the same object if there is no
 * such node.
 */
function replaceIn<V>(part: V, replacement: NodeReplacement, templates: readonly StoredTemplate[]): V {
  if (typeof part !== 'object' || part === null) return part;
  return (
    Array.isArray(part)
      ? replaceInList(part, replacement, templates)
      : replaceInMap(part as JsonMap, replacement, templates)
  ) as V;
}

function replaceInList(
  list: readonly unknown[],
  replacement: NodeReplacement,
  templates: readonly StoredTemplate[],
): readonly unknown[] {
  for (let index = list.length - 1; index >= 0; index--) {
    const item = replaceIn(list[index], replacement, templates);
    if (item !== list[index]) return list.with(index, item);
  }
  return list;
}

/**
 * Replaces one node that has the id `targetNodeId`. Looks for the node first in the properties of `map`, then in the
 * copies of the template that `map` uses. If several copies contain the node, it is replaced in each of them. If the
 * node is in neither place, checks `map` itself.
 */
function replaceInMap(map: JsonMap, replacement: NodeReplacement, templates: readonly StoredTemplate[]): JsonMap {
  const withChangedProperty = replaceInProperties(map, replacement, templates);
  if (withChangedProperty !== map) return withChangedProperty;
  const withChangedCopies = changeFilledTemplateCopies(templates, map, (copy) =>
    replaceIn(copy, replacement, templates),
  );
  if (withChangedCopies !== map) return withChangedCopies;
  return isNodeWithId(map, replacement.targetNodeId) ? replacement.widget : map;
}

/**
 * Replaces the node in `map` that has the id given in `replacement`. If several properties contain such a node, only
 * the last of these properties is changed.
 */
function replaceInProperties(
  map: JsonMap,
  replacement: NodeReplacement,
  templates: readonly StoredTemplate[],
): JsonMap {
  let lastChange: JsonMap | undefined;
  // Don't use `Object.keys` here. It would create an array for each of the thousands of objects on a page, which takes
  // longer than all other work in this function.
  for (const key in map) {
    const inner = map[key];
    const changedInner = mayContainDrawnNodes(key, inner) ? replaceIn(inner, replacement, templates) : inner;
    if (changedInner !== inner) lastChange = { [key]: changedInner };
  }
  return lastChange ? { ...map, ...lastChange } : map;
}

/**
 * Whether a property of a document may contain nodes that are on the screen. False for nodes that an action adds later.
 * Also false for `template`, because only copies of the template are drawn, and these are searched separately.
 */
function mayContainDrawnNodes(property: string, value: unknown): boolean {
  return typeof value === 'object' && property !== 'template' && !nodesOfActions.has(property);
}

function isNodeWithId(part: JsonMap, id: string): boolean {
  return isMap(part.parameters) && hasNodeId(part.parameters, id) && !isActionDocument(part);
}

/** Documents may contain a number where a text is expected, so an id can be a number, too. */
function hasNodeId({ nodeId }: JsonMap, id: string): boolean {
  return nodeId === id || (typeof nodeId === 'number' && String(nodeId) === id);
}

const nodesOfActions: ReadonlySet<string> = new Set(['partialUpdates', 'partialUpdatesFallback']);
/** Type names that are used both for an action and for a component. */
const sharedTypes: ReadonlySet<unknown> = new Set(['search', 'productProvider']);
const typesOfActionsOnly: ReadonlySet<unknown> = new Set(actionTypes.filter((type) => !sharedTypes.has(type)));

/**
 * Whether an object in a document is an action. An action has its `url` next to `parameters`, a component has it inside
 * `parameters`.
 */
function isActionDocument({ type, url }: JsonMap): boolean {
  return url !== undefined || typesOfActionsOnly.has(type);
}
