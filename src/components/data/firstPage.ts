import { pageEmptyState } from './pageEmptyState';

/**
 * The app shows this component when a page can't be loaded, for example without a connection. So the code of the
 * component must be loaded when the app starts.
 */
export const components = { pageEmptyState };
