/*
 * Collects the two components that open and close on a tap.
 */
import { expandableSections } from './expandableSections';
import { expansionTile } from './expansionTile';

export const components = { expandableSections, expansionTile };
