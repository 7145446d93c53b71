/*
 * Makes the page view component available under its own name in a map.
 */
import { pageView } from './pageView';

export const components = { pageView };
