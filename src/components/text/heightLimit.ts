import { createContext } from 'react';

/**
 * Which children have a limited height: none on a page that scrolls, all in a box with a height, and only those that
 * share the free space in a column. Texts need to know it, because they shrink until they fit. Everything that scrolls
 * sets it to "none" for its content.
 */
export const HeightLimit = createContext<'none' | 'all' | 'shares'>('none');
