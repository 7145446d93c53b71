import { loadingSpinner } from './loadingSpinner';

/** The spinner is shown while other code loads, so its own code has to be there from the start. */
export const components = { loadingSpinner, circularProgress: loadingSpinner };
