import type { ComponentRegistry, DrawnComponent } from '../../engine/nodes/componentRegistry';
import { type NodeDefinition, node } from '../../engine/nodes/node';
import { isMap } from '../../records/codecs';

/**
 * Returns the node that a table shows for a cell. In older documents, a cell without a known type, or of the type
 * "tableCell", is only a wrapper, so its `child` is shown. All other cells are shown as they are.
 */
export function unwrapOlderCell(cell: NodeDefinition, components: ComponentRegistry<DrawnComponent>): NodeDefinition {
  const wraps = !cell.type || cell.type === 'tableCell' || !components.has(cell.type);
  const { child } = cell.parameters;
  return wraps && isMap(child) ? node.read(child) : cell;
}
