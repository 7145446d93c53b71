import { isMap, type JsonMap } from '../../records/codecs';
import { copyWith } from '../../records/record';
import { actionTypes, type NodeReplacement } from '../actions/records';
import { NodeDefinition } from '../nodes/node';
import { changeTemplateCopies, type StoredTemplate } from '../nodes/templates';
import type { PageScaffold } from './pageScaffold';

/**
 * Replaces the node whose parameters contain this `nodeId`, wherever it is in the page, and returns the new page. If no
 * node has this id, returns the same page. All other nodes stay the same objects, so only the replaced part is drawn
 * again.
 */
export function replaceNode(
  page: PageScaffold,
  { targetNodeId, widget }: NodeReplacement,
  templates: readonly StoredTemplate[],
): PageScaffold {
  const definition = NodeDefinition.read(widget);
  const toDefinition = (node: unknown) => (node === widget ? definition : node);
  const replaceIn = createNodeReplacer(() => widget, targetNodeId, templates);
  for (const property of propertiesFromTheEnd) {
    const changed = replaceIn(page[property]);
    if (changed === page[property]) continue;
    // A top bar can only be replaced by another top bar.
    if (property === 'appBar' && changed === widget && !topBars.has(widget.type)) return page;
    return copyWith(page, { [property]: Array.isArray(changed) ? changed.map(toDefinition) : toDefinition(changed) });
  }
  return page;
}

/**
 * Returns the node with this id. It may be `part` itself or inside it. If several nodes have the id, this is the one that
 * `replaceNode` would replace, because both use the same search.
 */
export function findNodeById(part: JsonMap, id: string, templates: readonly StoredTemplate[]): JsonMap | undefined {
  let found: JsonMap | undefined;
  const replaceIn = createNodeReplacer(
    (node) => {
      found = node;
      // Returning another object marks the node as replaced, so that earlier nodes with the same id are skipped.
      return {};
    },
    id,
    templates,
  );
  replaceIn(part);
  return found;
}

/**
 * If several nodes have the same id, the last one is replaced, so the page is searched from its end. In copies of a
 * template, the node in each copy is replaced.
 */
const propertiesFromTheEnd = ['floatingActionButton', 'bottomBar', 'body', 'appBar', 'drawer', 'loadMoreType'] as const;
const topBars: ReadonlySet<unknown> = new Set(['topNavigation', 'topNavigationBackgroundSliver']);

/**
 * Creates a function that searches a value for the node with this id, and replaces this node. If there is no such node,
 * the function returns the value unchanged.
 */
function createNodeReplacer(change: (node: JsonMap) => JsonMap, id: string, templates: readonly StoredTemplate[]) {
  const replaceInList = (list: readonly unknown[]) => {
    for (let index = list.length - 1; index >= 0; index--) {
      const item = replaceIn(list[index]);
      if (item !== list[index]) return list.with(index, item);
    }
    return list;
  };
  const replaceInMap = (map: JsonMap) => {
    let changed = isMap(map.template) ? changeTemplateCopies(templates, map, replaceIn) : map;
    // Pages have thousands of objects. `Object.keys` would create an array for each of them, which takes longer than
    // all other work here.
    for (const key in map) {
      const inner = map[key];
      // Nodes that an action will put into the page aren't on it yet. The content of `template` is only drawn as part
      // of its copies, which were changed above.
      if (typeof inner !== 'object' || key === 'template' || nodesOfActions.has(key)) continue;
      const changedInner = replaceIn(inner);
      if (changedInner !== inner) changed = { ...map, [key]: changedInner };
    }
    if (changed !== map) return changed;
    const isWantedNode = isMap(map.parameters) && hasNodeId(map.parameters, id) && !isActionDocument(map);
    return isWantedNode ? change(map) : map;
  };
  const replaceIn = <V>(value: V): V => {
    if (typeof value !== 'object' || value === null) return value;
    return (Array.isArray(value) ? replaceInList(value) : replaceInMap(value as JsonMap)) as V;
  };
  return replaceIn;
}

/** Documents may write any text as a number, so an id may be a number, too. */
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
export function isActionDocument({ type, url }: JsonMap): boolean {
  return url !== undefined || typesOfActionsOnly.has(type);
}
