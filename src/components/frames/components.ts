/*
 * Gathers the four frame components in one object, keyed by their type names.
 */
import { animatedPage } from './animatedPage';
import { legacyScaffold } from './legacyScaffold';
import { modularPage } from './modularPage';
import { scaffold } from './scaffold';

export const components = { modularPage, animatedPage, scaffold, legacyScaffold };
