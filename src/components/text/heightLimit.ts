import { createContext } from 'react';

/**
 * Which children have a limited height. "none": the page around them scrolls. "all": they are in a box with a height.
 * "shares": they are in a column, where only children that share its free space are limited. Texts with a limited
 * height shrink until they fit. Everything that scrolls sets the value to "none" for its content.
 */
export const HeightLimit = createContext<'none' | 'all' | 'shares'>('none');
