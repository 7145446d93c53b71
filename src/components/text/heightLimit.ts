import { createContext } from 'react';

/**
 * The components in this part of the page that have a limited height:
 *
 * - "none": no component, because the page scrolls. Every scrolling component sets this value for its content.
 * - "all": all components, because they are in a box with a fixed height.
 * - "shares": only the components that share the free space of a column.
 *
 * Texts with a limited height shrink until they fit.
 */
export const HeightLimit = createContext<'none' | 'all' | 'shares'>('none');
