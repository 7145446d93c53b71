import { ComponentRegistry, type DrawnComponent } from '../engine/nodes/componentRegistry';

/** Each of these files loads when a page needs one of its types. Until then the app knows only their names. */
const lazyFamilies = import.meta.glob<Readonly<Record<string, DrawnComponent>>>('./*/*omponents.ts', {
  import: 'components',
});
const typeNames = import.meta.glob<string[]>('./*/{firstPage,*omponents}.ts', {
  eager: true,
  import: 'default',
  query: '?types',
});

/** The families in which shoppers fill in or set something. */
const inputFamilies = /^\.\/(choices|dates|fields|quantity)\//;

/** Every component type of page documents, and nothing yet of the code that draws them. */
export function createLazyRegistry(): ComponentRegistry<DrawnComponent> {
  const registry = new ComponentRegistry<DrawnComponent>();
  const firstPageFamilies = Object.keys(typeNames).filter((file) => !(file in lazyFamilies));
  const loadFirstPage = () => import('./firstPage').then(({ components }) => components);
  registry.addLazy(
    firstPageFamilies.flatMap((file) => typeNames[file] ?? []),
    loadFirstPage,
  );
  for (const [file, load] of Object.entries(lazyFamilies))
    registry.addLazy(typeNames[file] ?? [], load, inputFamilies.test(file));
  return registry;
}
