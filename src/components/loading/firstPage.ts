import { loadingSpinner } from './loadingSpinner';

/** The spinner is shown while other code loads, so its own code must be loaded when the app starts. */
export const components = { loadingSpinner, circularProgress: loadingSpinner };
