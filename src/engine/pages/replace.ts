import { isMap, type JsonMap } from '../../records/kinds';
import { copy } from '../../records/record';
import type { NodeReplacement } from '../actions/records';
import { NodeDefinition } from '../nodes/node';
import type { PageScaffold } from './scaffold';

/**
 * The page with the widget in place of the node that has the "nodeId" among its parameters; the same page when there is
 * none. Nodes beside it stay the same objects, so only the replaced part is drawn.
 */
export function replaceNode(page: PageScaffold, { targetNodeId, widget }: NodeReplacement): PageScaffold {
  const read = (node: unknown) => (node === widget ? NodeDefinition.read(widget) : node);
  for (const part of partsFromTheEnd) {
    const changed = put(page[part], targetNodeId, widget);
    if (changed === page[part]) continue;
    // A top bar is replaced whole, and only by another one.
    if (part === 'appBar') return topBars.has(widget.type) ? copy(page, { appBar: NodeDefinition.read(widget) }) : page;
    return copy(page, { [part]: Array.isArray(changed) ? changed.map(read) : read(changed) });
  }
  return page;
}

/** Of several nodes with the same id the last one counts. */
const partsFromTheEnd = ['floatingActionButton', 'bottomBar', 'body', 'appBar'] as const;
const topBars: ReadonlySet<unknown> = new Set(['topNavigation', 'topNavigationBackgroundSliver']);

/** `value` with the widget in it, or `value` itself when no node in it has the id. */
function put(value: unknown, id: string, widget: JsonMap): unknown {
  if (Array.isArray(value)) {
    for (let index = value.length - 1; index >= 0; index--) {
      const item = put(value[index], id, widget);
      if (item !== value[index]) return value.with(index, item);
    }
    return value;
  }
  if (!isMap(value)) return value;
  const { parameters } = value;
  // A list that follows the page's state holds its nodes under "values".
  if (!isMap(parameters)) return changedAt(value, 'values', id, widget);
  const inner = changedAt(parameters, Object.hasOwn(parameters, 'child') ? 'child' : 'children', id, widget);
  if (inner !== parameters) return { ...value, parameters: inner };
  return parameters.nodeId === id ? widget : value;
}

function changedAt(map: JsonMap, key: string, id: string, widget: JsonMap): JsonMap {
  const inner = put(map[key], id, widget);
  return inner === map[key] ? map : { ...map, [key]: inner };
}
