import type { ComponentRegistry, DrawnComponent } from '../../engine/nodes/componentRegistry';
import { type NodeDefinition, node } from '../../engine/nodes/node';
import { isMap } from '../../records/codecs';

/**
 * Returns the node to draw for a table cell. In older documents, a cell without a known type, or of the type
 * "tableCell", only wraps its `child`, so the child is drawn instead.
 */
export function unwrapOlderCell(cell: NodeDefinition, components: ComponentRegistry<DrawnComponent>): NodeDefinition {
  const wraps = !cell.type || cell.type === 'tableCell' || !components.has(cell.type);
  const { child } = cell.parameters;
  return wraps && isMap(child) ? node.read(child) : cell;
}
