import { component } from '../../engine/nodes/component';
import { isMap } from '../../records/kinds';
import { prepared } from '../../records/record';
import { TopNavigationDefinition } from './definitions';
import { drawTopNavigation, olderBar } from './topNavigation';

/** An "appBar" is a top navigation that never stands out from the page. */
const AppBarDefinition = prepared(TopNavigationDefinition, (bar) => ({
  ...bar,
  styleOverrides: { ...(isMap(bar.styleOverrides) ? bar.styleOverrides : undefined), hasElevation: false },
}));

export const appBar = component(AppBarDefinition, drawTopNavigation, { older: olderBar, padding: 'no' });
