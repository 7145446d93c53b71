import { pageEmptyState } from './pageEmptyState';

/** It is shown when a page can't come, so it must not have to be loaded itself. */
export const components = { pageEmptyState };
