/*
 * Collects the navigation components in one object, keyed by name. `sliverTopNavigation` stands
 * under two keys, so looking up `sliverAppBar` gives the very same component.
 */
import { flexibleSpaceBar } from './flexibleSpaceBar';
import { indicator } from './indicator';
import { indicatorList } from './indicatorList';
import { pagination } from './pagination';
import { sideNav } from './sideNav';
import { sliverTopNavigation } from './sliverTopNavigation';
import { tabs } from './tabs';
import { topNavigationBackgroundSliver } from './topNavigationBackgroundSliver';

export const components = {
  flexibleSpaceBar,
  sliverTopNavigation,
  sliverAppBar: sliverTopNavigation,
  topNavigationBackgroundSliver,
  indicator,
  indicatorList,
  tabs,
  pagination,
  sideNav,
};
