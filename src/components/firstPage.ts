import type { DrawnComponent } from '../engine/nodes/componentRegistry';

const families = import.meta.glob<Readonly<Record<string, DrawnComponent>>>('./*/firstPage.ts', {
  eager: true,
  import: 'components',
});

/** What a shop's first page shows. It comes in one file with the code that draws pages. */
export const components: Readonly<Record<string, DrawnComponent>> = Object.assign({}, ...Object.values(families));
