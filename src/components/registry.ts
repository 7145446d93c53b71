import { ComponentRegistry, type DrawnComponent } from '../engine/nodes/registry';

type Family = Readonly<Record<string, DrawnComponent>>;

/** What a shop's first page shows is in the app's first script. */
const atOnce = import.meta.glob<Family>('./*/firstPage.ts', { eager: true, import: 'components' });

/** Each of these files loads when a page needs one of its types. Until then the app knows only their names. */
const later = import.meta.glob<Family>('./*/*omponents.ts', { import: 'components' });
const names = import.meta.glob<string[]>('./*/*omponents.ts', { eager: true, import: 'default', query: '?types' });

/** Every component type of page documents. */
export function createRegistry(): ComponentRegistry<DrawnComponent> {
  const registry = new ComponentRegistry<DrawnComponent>();
  for (const family of Object.values(atOnce)) registry.add(family);
  for (const [file, load] of Object.entries(later)) registry.addLater(names[file] ?? [], load);
  return registry;
}
