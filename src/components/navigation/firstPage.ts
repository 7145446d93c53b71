import { navBottomBar } from './navBottomBar';
import { appBar, topNavigation } from './topNavigation';
import { topNavigationAction } from './topNavigationAction';

export const components = {
  topNavigation,
  appBar,
  topNavigationAction,
  appBarAction: topNavigationAction,
  navBottomBar,
  bottomBar: navBottomBar,
};
