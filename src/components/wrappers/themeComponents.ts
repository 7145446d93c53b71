/*
 * Makes the `theme` component available in a map under its name.
 */
import { theme } from './theme';

export const components = { theme };
