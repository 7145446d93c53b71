import { createContext } from 'react';

/**
 * Parts of a page that ask for their content by themselves do so once in each round. Another one begins when the page
 * has come anew, without what they had loaded, and when a part had no answer and the network may be back.
 */
export const RoundContext = createContext(0);
