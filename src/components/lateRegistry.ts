import { ComponentRegistry, type DrawnComponent } from '../engine/nodes/registry';

/** Each of these files loads when a page needs one of its types. Until then the app knows only their names. */
const later = import.meta.glob<Readonly<Record<string, DrawnComponent>>>('./*/*omponents.ts', { import: 'components' });
const names = import.meta.glob<string[]>('./*/{firstPage,*omponents}.ts', {
  eager: true,
  import: 'default',
  query: '?types',
});

/** The families in which shoppers fill in or set something. */
const filledIn = /^\.\/(choices|dates|fields|quantity)\//;

/** Every component type of page documents, and nothing yet of the code that draws them. */
export function lateRegistry(): ComponentRegistry<DrawnComponent> {
  const registry = new ComponentRegistry<DrawnComponent>();
  const atOnce = Object.keys(names).filter((file) => !(file in later));
  const firstPage = () => import('./firstPage').then(({ components }) => components);
  registry.addLater(
    atOnce.flatMap((file) => names[file] ?? []),
    firstPage,
  );
  for (const [file, load] of Object.entries(later)) registry.addLater(names[file] ?? [], load, filledIn.test(file));
  return registry;
}
