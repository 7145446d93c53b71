import { createContext } from 'react';

/**
 * Increases whenever a new document replaces the page. Parts of a page that load their own content do so once for each
 * value, because a new document doesn't contain what they had loaded before.
 */
export const PageVersionContext = createContext(0);
