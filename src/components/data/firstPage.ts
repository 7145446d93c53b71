import { pageEmptyState } from './pageEmptyState';

/** The app shows this component when a page can't be loaded, so its code must be there from the start. */
export const components = { pageEmptyState };
