import type { ComponentRegistry, DrawnComponent } from '../../engine/nodes/componentRegistry';
import { type NodeDefinition, node } from '../../engine/nodes/node';
import { isMap } from '../../records/codecs';

/**
 * Returns the node that a table shows for a cell. In older documents, a cell without a known type or of the type
 * "tableCell" is only a wrapper: the node to show is its `child`. All other components are shown themselves.
 */
export function unwrapOlderCell(cell: NodeDefinition, components: ComponentRegistry<DrawnComponent>): NodeDefinition {
  const wraps = !cell.type || cell.type === 'tableCell' || !components.has(cell.type);
  const { child } = cell.parameters;
  return wraps && isMap(child) ? node.read(child) : cell;
}
