import type { ComponentRegistry, DrawnComponent } from '../engine/nodes/registry';
import { lateRegistry } from './lateRegistry';

/** What a shop's first page shows. */
const firstPage = import.meta.glob<Readonly<Record<string, DrawnComponent>>>('./*/firstPage.ts', {
  eager: true,
  import: 'components',
});

/** Every component type of page documents. What a shop's first page shows is there at once. */
export function createRegistry(): ComponentRegistry<DrawnComponent> {
  const registry = lateRegistry();
  for (const family of Object.values(firstPage)) registry.add(family);
  return registry;
}
