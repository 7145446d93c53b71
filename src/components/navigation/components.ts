import { undrawn } from '../../engine/nodes/component';
import { bottomBarFlex } from './bottomBarFlex';
import { indicator, indicatorList } from './indicators';
import {
  FlexibleSpaceBarDefinition,
  SliverTopNavigationDefinition,
  SliverTopNavigationLegacyProperties,
} from './laterDefinitions';
import { olderActions, olderBackground, olderColor } from './olderKeys';
import { pagination } from './pagination';
import { sideNav } from './sideNav';
import { tabs } from './tabs';

const sliverTopNavigation = undrawn(SliverTopNavigationDefinition, {
  older: {
    record: SliverTopNavigationLegacyProperties,
    rules: {
      actions: olderActions,
      'styleOverrides.backgroundColor': olderBackground,
      'styleOverrides.backButtonIconColor': olderColor,
      'styleOverrides.titleColor': olderColor,
    },
  },
});

export const components = {
  flexibleSpaceBar: undrawn(FlexibleSpaceBarDefinition),
  sliverTopNavigation,
  sliverAppBar: sliverTopNavigation,
  indicator,
  indicatorList,
  tabs,
  pagination,
  bottomBarFlex,
  sideNav,
};
