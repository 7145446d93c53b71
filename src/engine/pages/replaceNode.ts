import { isMap, type JsonMap } from '../../records/codecs';
import { copyWith } from '../../records/record';
import { actionTypes, type NodeReplacement } from '../actions/records';
import { NodeDefinition } from '../nodes/node';
import { changeTemplateCopies, type StoredTemplate } from '../nodes/templates';
import type { PageScaffold } from './pageScaffold';

/**
 * The page with the widget in place of the node that has the "nodeId" among its parameters, whatever property holds that
 * node; the same page when there is none. Nodes beside it stay the same objects, so only the replaced part is drawn.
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
    // A top bar gives way only to another one.
    if (part === 'appBar' && changed === widget && !topBars.has(widget.type)) return page;
    return copyWith(page, { [part]: Array.isArray(changed) ? changed.map(read) : read(changed) });
  }
  return page;
}

/** The node in it that has this id, or the part itself. */
export function findNodeById(part: JsonMap, id: string, templates: readonly StoredTemplate[]): JsonMap | undefined {
  let found: JsonMap | undefined;
  const take = (node: JsonMap) => {
    found = node;
    return {};
  };
  createNodeReplacer(take, id, templates)(part);
  return found;
}

/** Of several nodes with the same id the last one counts; in the copies of a template, that of each. */
const partsFromTheEnd = ['floatingActionButton', 'bottomBar', 'body', 'appBar', 'drawer', 'loadMoreType'] as const;
const topBars: ReadonlySet<unknown> = new Set(['topNavigation', 'topNavigationBackgroundSliver']);

/** Gives a value with another node in the place of the one that has the id, or the value itself when none has it. */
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
    // Pages have thousands of maps, and a list of keys for each would take longer than all the rest.
    for (const key in map) {
      const inner = map[key];
      // What an action will put into the page is not there yet, and what fills a template shows in its copies.
      if (typeof inner !== 'object' || key === 'template' || actionUpdates.has(key)) continue;
      const made = put(inner);
      if (made !== inner) changed = { ...map, [key]: made };
    }
    if (changed !== map) return changed as V;
    return (isMap(map.parameters) && isNamed(map.parameters, id) && !isActionDocument(map) ? change(map) : map) as V;
  };
}

/** A number counts as its text, as in every text of a document. */
function isNamed({ nodeId }: JsonMap, id: string): boolean {
  return nodeId === id || (typeof nodeId === 'number' && String(nodeId) === id);
}

const actionUpdates: ReadonlySet<string> = new Set(['partialUpdates', 'partialUpdatesFallback']);
/** These names are those of components, too. */
const components: ReadonlySet<unknown> = new Set(['search', 'productProvider']);
const actions: ReadonlySet<unknown> = new Set(actionTypes.filter((type) => !components.has(type)));

/** Only an action has its address beside its parameters. */
export function isActionDocument({ type, url }: JsonMap): boolean {
  return url !== undefined || actions.has(type);
}
