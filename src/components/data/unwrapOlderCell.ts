import type { ComponentRegistry, DrawnComponent } from '../../engine/nodes/componentRegistry';
import { type NodeDefinition, node } from '../../engine/nodes/node';
import { isMap } from '../../records/codecs';

/**
 * The node that a table shows for a cell. Older tables wrap it: the cell is a "tableCell", or of a type that nobody
 * knows, and has the node to show as its "child". The child of any other component is that component's own.
 */
export function unwrapOlderCell(cell: NodeDefinition, components: ComponentRegistry<DrawnComponent>): NodeDefinition {
  const wraps = !cell.type || cell.type === 'tableCell' || !components.has(cell.type);
  const { child } = cell.parameters;
  return wraps && isMap(child) ? node.read(child) : cell;
}
