/*
 * Gathers the map component in an object, keyed by name.
 */
import { maps } from './maps';

export const components = { maps };
