import { undrawn } from '../../engine/nodes/component';
import { older } from '../older';
import {
  BottomBarFlexDefinition,
  BottomBarFlexLegacyProperties,
  FlexibleSpaceBarDefinition,
  IndicatorDefinition,
  IndicatorLegacyProperties,
  IndicatorListDefinition,
  PaginationDefinition,
  SideNavDefinition,
  SliverTopNavigationDefinition,
  SliverTopNavigationLegacyProperties,
  TabsDefinition,
} from './laterDefinitions';
import { olderActions, olderBackground, olderColor } from './olderKeys';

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
  indicator: undrawn(IndicatorDefinition, {
    older: {
      record: IndicatorLegacyProperties,
      rules: {
        color: { from: 'color', as: older.color },
        'styleOverrides.diameter': { from: 'diameter', else: 8, when: (_, { size }) => !size },
      },
    },
  }),
  tabs: undrawn(TabsDefinition, { padding: 'no' }),
  pagination: undrawn(PaginationDefinition, { padding: 'no' }),
  bottomBarFlex: undrawn(BottomBarFlexDefinition, {
    older: {
      record: BottomBarFlexLegacyProperties,
      rules: {
        'styleOverrides.backgroundColor': { from: ['backgroundColor', 'backgroudColor'], as: older.color },
        'styleOverrides.borderTopColor': {
          else: 'qx-color-interface-surface-clear',
          when: ({ topBorder }) => !topBorder,
        },
        'styleOverrides.horizontalPadding': { from: 'horizontalPadding' },
        'styleOverrides.verticalPadding': { from: 'verticalPadding' },
      },
    },
    padding: 'no',
  }),
  indicatorList: undrawn(IndicatorListDefinition),
  sideNav: undrawn(SideNavDefinition, { padding: 'no' }),
};
