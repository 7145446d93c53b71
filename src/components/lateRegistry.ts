import { ComponentRegistry, type DrawnComponent } from '../engine/nodes/registry';

type Family = Readonly<Record<string, DrawnComponent>>;

/** Each of these files loads when a page needs one of its types. Until then the app knows only their names. */
const files = import.meta.glob<Family>('./*/{firstPage,*omponents}.ts', { import: 'components' });
const names = import.meta.glob<string[]>('./*/{firstPage,*omponents}.ts', {
  eager: true,
  import: 'default',
  query: '?types',
});

/** Every component type of page documents, and nothing yet of the code that draws them. */
export function lateRegistry(): ComponentRegistry<DrawnComponent> {
  const registry = new ComponentRegistry<DrawnComponent>();
  for (const [file, load] of Object.entries(files)) registry.addLater(names[file] ?? [], load);
  return registry;
}
