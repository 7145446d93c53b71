import { ComponentRegistry, type DrawnComponent } from '../engine/nodes/componentRegistry';

/**
 * Maps each file that lists component types to a function that loads the code of these types. The function is called
 * when a page first needs one of them.
 */
const lazyLoaders = import.meta.glob<Readonly<Record<string, DrawnComponent>>>('./*/*omponents.ts', {
  import: 'components',
});
/**
 * The names of all component types, grouped by the file that lists them. Only the names are imported here. The code of
 * the components is loaded later.
 */
const typeNames = import.meta.glob<string[]>('./*/{firstPage,*omponents}.ts', {
  eager: true,
  import: 'default',
  query: '?types',
});

/**
 * Matches the folders of input components. The app must know which components are inputs before their code has loaded,
 * because a form can't be sent until all its inputs have loaded.
 */
const inputFolders = /^\.\/(choices|dates|fields|quantity)\//;

/** Creates a registry of all component types. It knows their names, but has not loaded any of their code yet. */
export function createLazyRegistry(): ComponentRegistry<DrawnComponent> {
  const registry = new ComponentRegistry<DrawnComponent>();
  // The components of the first page are in one bundle. None of them is an input, so `addLazy` is called without
  // `areInputs`.
  const firstPageFiles = Object.keys(typeNames).filter((file) => !(file in lazyLoaders));
  const firstPageTypes = firstPageFiles.flatMap((file) => typeNames[file] ?? []);
  registry.addLazy(firstPageTypes, () => import('./firstPage').then(({ components }) => components));
  for (const [file, load] of Object.entries(lazyLoaders)) {
    const areInputs = inputFolders.test(file);
    registry.addLazy(typeNames[file] ?? [], load, areInputs);
  }
  return registry;
}
