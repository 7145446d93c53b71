/*
 * Gathers the card and the divider into one object.
 */
import { card } from './card';
import { divider } from './Divider';

export const components = { card, divider };
