import type { ComponentRegistry, DrawnComponent } from '../engine/nodes/componentRegistry';
import { components } from './firstPage';
import { createLazyRegistry } from './lazyRegistry';

/** Every component type of page documents. What a shop's first page shows is there at once. */
export function createRegistryWithFirstPageLoaded(): ComponentRegistry<DrawnComponent> {
  return createLazyRegistry().add(components);
}
