import type { DrawnComponent } from '../engine/nodes/componentRegistry';

const families = import.meta.glob<Readonly<Record<string, DrawnComponent>>>('./*/firstPage.ts', {
  eager: true,
  import: 'components',
});

/**
 * The component types that the first page of a shop needs. They are in the same bundle as the code that draws pages, so
 * they need no download of their own.
 */
export const components: Readonly<Record<string, DrawnComponent>> = Object.assign({}, ...Object.values(families));
