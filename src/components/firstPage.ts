import type { DrawnComponent } from '../engine/nodes/componentRegistry';

const families = import.meta.glob<Readonly<Record<string, DrawnComponent>>>('./*/firstPage.ts', {
  eager: true,
  import: 'components',
});

/**
 * The component types that the first page of a shop needs. Their code is in the same bundle as the code that draws
 * pages, so that it needs no separate download.
 */
export const components: Readonly<Record<string, DrawnComponent>> = Object.assign({}, ...Object.values(families));
