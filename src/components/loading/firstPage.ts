import { loadingSpinner } from './loadingSpinner';

/** It is shown while a page is late, so it must not come late itself. */
export const components = { loadingSpinner, circularProgress: loadingSpinner };
