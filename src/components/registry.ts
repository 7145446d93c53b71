import type { ComponentRegistry, DrawnComponent } from '../engine/nodes/registry';
import { components } from './firstPage';
import { lateRegistry } from './lateRegistry';

/** Every component type of page documents. What a shop's first page shows is there at once. */
export function createRegistry(): ComponentRegistry<DrawnComponent> {
  return lateRegistry().add(components);
}
