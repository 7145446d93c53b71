import { animatedPage, modularPage } from './pages';
import { legacyScaffold, scaffold } from './scaffold';

export const components = { modularPage, animatedPage, scaffold, legacyScaffold };
