import type { DrawnComponent } from '../engine/nodes/componentRegistry';

const families = import.meta.glob<Readonly<Record<string, DrawnComponent>>>('./*/firstPage.ts', {
  eager: true,
  import: 'components',
});

/**
 * The component types that the first page of a shop needs. Their code is in one file with the code that draws pages.
 */
export const components: Readonly<Record<string, DrawnComponent>> = Object.assign({}, ...Object.values(families));
