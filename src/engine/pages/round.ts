import { createContext } from 'react';

/**
 * Parts of a page that ask for their content by themselves do so once in each round. Another one begins when the page
 * has come anew, without what they had loaded.
 */
export const RoundContext = createContext(0);
