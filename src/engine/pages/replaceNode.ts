import { isMap, type JsonMap } from '../../records/codecs';
import { copyWith } from '../../records/record';
import { actionTypes, type NodeReplacement } from '../actions/records';
import { NodeDefinition } from '../nodes/node';
import { changeTemplateCopies, type StoredTemplate } from '../nodes/templates';
import type { PageScaffold } from './pageScaffold';

/**
 * Returns the page with another widget in place of the node whose parameters contain this "nodeId", whatever property
 * contains that node. Returns the same page if there is none. All other nodes stay the same objects, so only the
 * replaced part is drawn again.
 */
export function replaceNode(
  page: PageScaffold,
  { targetNodeId, widget }: NodeReplacement,
  templates: readonly StoredTemplate[],
): PageScaffold {
  const replacement = NodeDefinition.read(widget);
  const read = (node: unknown) => (node === widget ? replacement : node);
  const put = createNodeReplacer(() => widget, targetNodeId, templates);
  for (const part of partsFromTheEnd) {
    const changed = put(page[part]);
    if (changed === page[part]) continue;
    // A top bar can only be replaced by another top bar.
    if (part === 'appBar' && changed === widget && !topBars.has(widget.type)) return page;
    return copyWith(page, { [part]: Array.isArray(changed) ? changed.map(read) : read(changed) });
  }
  return page;
}

/** Returns the node with this id. It may be `part` itself or inside it. */
export function findNodeById(part: JsonMap, id: string, templates: readonly StoredTemplate[]): JsonMap | undefined {
  let found: JsonMap | undefined;
  const take = (node: JsonMap) => {
    found = node;
    return {};
  };
  createNodeReplacer(take, id, templates)(part);
  return found;
}

/**
 * If several nodes have the same id, the last one is replaced, so the page is searched from its end. In copies of a
 * template, the node in each copy is replaced.
 */
const partsFromTheEnd = ['floatingActionButton', 'bottomBar', 'body', 'appBar', 'drawer', 'loadMoreType'] as const;
const topBars: ReadonlySet<unknown> = new Set(['topNavigation', 'topNavigationBackgroundSliver']);

/**
 * Creates a function that replaces the node with this id inside a value. The function returns the same value if there
 * is no such node.
 */
function createNodeReplacer(change: (node: JsonMap) => JsonMap, id: string, templates: readonly StoredTemplate[]) {
  return function put<V>(value: V): V {
    if (typeof value !== 'object' || value === null) return value;
    if (Array.isArray(value)) {
      for (let index = value.length - 1; index >= 0; index--) {
        const item = put(value[index]);
        if (item !== value[index]) return value.with(index, item) as V;
      }
      return value;
    }
    const map = value as JsonMap;
    let changed = isMap(map.template) ? changeTemplateCopies(templates, map, put) : map;
    // Pages have thousands of objects. `Object.keys` would create an array for each of them, which takes longer than
    // all other work here.
    for (const key in map) {
      const inner = map[key];
      // Nodes that an action will put into the page aren't on it yet. The content of `template` is only drawn as part
      // of its copies, which were changed above.
      if (typeof inner !== 'object' || key === 'template' || actionUpdates.has(key)) continue;
      const made = put(inner);
      if (made !== inner) changed = { ...map, [key]: made };
    }
    if (changed !== map) return changed as V;
    return (isMap(map.parameters) && isNamed(map.parameters, id) && !isActionDocument(map) ? change(map) : map) as V;
  };
}

/** Ids may be written as numbers, like all texts in documents. */
function isNamed({ nodeId }: JsonMap, id: string): boolean {
  return nodeId === id || (typeof nodeId === 'number' && String(nodeId) === id);
}

const actionUpdates: ReadonlySet<string> = new Set(['partialUpdates', 'partialUpdatesFallback']);
/** Types that are the name of an action and of a component. */
const components: ReadonlySet<unknown> = new Set(['search', 'productProvider']);
const actions: ReadonlySet<unknown> = new Set(actionTypes.filter((type) => !components.has(type)));

/**
 * Whether an object in a document is an action. Only actions have a `url` beside their `parameters`; that of a
 * component is inside them.
 */
export function isActionDocument({ type, url }: JsonMap): boolean {
  return url !== undefined || actions.has(type);
}
