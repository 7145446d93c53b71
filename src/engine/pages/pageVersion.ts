import { createContext } from 'react';

/**
 * Increases whenever a new document replaces the page. Parts of the page that load their own content then load it
 * again, because the new document doesn't contain it.
 */
export const PageVersionContext = createContext(0);
