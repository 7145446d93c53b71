import { isMap, type JsonMap } from '../../records/kinds';
import { copy } from '../../records/record';
import { actionTypes, type NodeReplacement } from '../actions/records';
import { NodeDefinition } from '../nodes/node';
import type { PageScaffold } from './scaffold';

/**
 * The page with the widget in place of the node that has the "nodeId" among its parameters, whatever property holds that
 * node; the same page when there is none. Nodes beside it stay the same objects, so only the replaced part is drawn.
 */
export function replaceNode(page: PageScaffold, { targetNodeId, widget }: NodeReplacement): PageScaffold {
  const replacement = NodeDefinition.read(widget);
  const read = (node: unknown) => (node === widget ? replacement : node);
  for (const part of partsFromTheEnd) {
    const changed = put(page[part], targetNodeId, widget);
    if (changed === page[part]) continue;
    // A top bar is replaced whole, and only by another one.
    if (part === 'appBar') return topBars.has(widget.type) ? copy(page, { appBar: replacement }) : page;
    return copy(page, { [part]: Array.isArray(changed) ? changed.map(read) : read(changed) });
  }
  return page;
}

/** Of several nodes with the same id the last one counts. */
const partsFromTheEnd = ['floatingActionButton', 'bottomBar', 'body', 'appBar', 'drawer', 'loadMoreType'] as const;
const topBars: ReadonlySet<unknown> = new Set(['topNavigation', 'topNavigationBackgroundSliver']);

/** `value` with the widget in it, or `value` itself when no node in it has the id. */
function put(value: unknown, id: string, widget: JsonMap): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) {
    for (let index = value.length - 1; index >= 0; index--) {
      const item = put(value[index], id, widget);
      if (item !== value[index]) return value.with(index, item);
    }
    return value;
  }
  const map = value as JsonMap;
  let changed = map;
  // Pages have thousands of maps, and a list of keys for each would take longer than all the rest.
  for (const key in map) {
    const inner = map[key];
    // What an action will put into the page is not there yet.
    if (typeof inner !== 'object' || actionUpdates.has(key)) continue;
    const made = put(inner, id, widget);
    if (made !== inner) changed = { ...map, [key]: made };
  }
  if (changed !== map) return changed;
  return isMap(map.parameters) && map.parameters.nodeId === id && !isAction(map) ? widget : map;
}

const actionUpdates: ReadonlySet<string> = new Set(['partialUpdates', 'partialUpdatesFallback']);
/** These names are those of components, too. */
const components: ReadonlySet<unknown> = new Set(['search', 'productProvider']);
const actions: ReadonlySet<unknown> = new Set(actionTypes.filter((type) => !components.has(type)));

/** Only an action has its address beside its parameters. */
function isAction({ type, url }: JsonMap): boolean {
  return url !== undefined || actions.has(type);
}
