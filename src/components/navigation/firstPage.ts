/*
 * Maps component names to their implementations; `appBarAction` and `bottomBar` are second names
 * for `topNavigationAction` and `navBottomBar`, not components of their own.
 */
import { appBar } from './appBar';
import { bottomBarFlex } from './bottomBarFlex';
import { navBottomBar } from './navBottomBar';
import { topNavigation } from './topNavigation';
import { topNavigationAction } from './topNavigationAction';

export const components = {
  topNavigation,
  appBar,
  topNavigationAction,
  appBarAction: topNavigationAction,
  bottomBarFlex,
  navBottomBar,
  bottomBar: navBottomBar,
};
