import type { ComponentRegistry, DrawnComponent } from '../engine/nodes/componentRegistry';
import { components } from './firstPage';
import { createLazyRegistry } from './lazyRegistry';

/** Creates a registry of all component types. The components of a shop's first page are already loaded. */
export function createRegistryWithFirstPageLoaded(): ComponentRegistry<DrawnComponent> {
  return createLazyRegistry().add(components);
}
