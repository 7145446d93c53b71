import { createContext } from 'react';

/**
 * Which children have a limited height. "none": none, because the page around them scrolls. "all": all, because they
 * are in a box with a fixed height. "shares": only those that share the free space of a column. Texts with a limited
 * height shrink until they fit. Everything that scrolls sets the value to "none" for its content.
 */
export const HeightLimit = createContext<'none' | 'all' | 'shares'>('none');
