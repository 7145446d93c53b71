import { createContext } from 'react';

/**
 * Who has to ask how high it may be: nobody where pages scroll, all in a box of limited height, and in a column there only
 * those children that have a share of it. Style sheets need not know; texts do, as they shrink until they fit. What
 * scrolls sets it to "none" for its content.
 */
export const HeightLimit = createContext<'none' | 'all' | 'shares'>('none');
