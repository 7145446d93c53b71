import { undrawn } from '../../engine/nodes/component';
import type { Older } from '../../engine/nodes/merge';
import { isMap } from '../../records/kinds';
import { prepared } from '../../records/record';
import { older } from '../older';
import {
  BottomBarFlexDefinition,
  BottomBarFlexLegacyProperties,
  FlexibleSpaceBarDefinition,
  IndicatorDefinition,
  IndicatorLegacyProperties,
  IndicatorListDefinition,
  NavBottomBarDefinition,
  PaginationDefinition,
  SideNavDefinition,
  SliverTopNavigationDefinition,
  SliverTopNavigationLegacyProperties,
  TabsDefinition,
  TopNavigationActionDefinition,
  TopNavigationActionLegacyProperties,
  TopNavigationDefinition,
  TopNavigationLegacyProperties,
} from './definitions';

const color = { from: 'color', as: older.color, wins: true };
const backgroundColor = { from: 'backgroundColor', as: older.color, wins: true };

const sliverTopNavigation = undrawn(SliverTopNavigationDefinition, {
  older: {
    record: SliverTopNavigationLegacyProperties,
    rules: {
      actions: { from: 'action', as: older.list },
      'styleOverrides.backgroundColor': backgroundColor,
      'styleOverrides.backButtonIconColor': color,
      'styleOverrides.titleColor': color,
    },
  },
});

const olderTopNavigation: Older = {
  record: TopNavigationLegacyProperties,
  rules: {
    actions: { from: 'action', as: older.list },
    'styleOverrides.backgroundColor': {
      ...backgroundColor,
      first: [['overrideElevation', 'qx-color-interface-surface-clear']],
    },
    'styleOverrides.backButtonIconColor': color,
    'styleOverrides.titleColor': color,
  },
};

/** An "appBar" is a top navigation that never stands out from the page. */
const AppBarDefinition = prepared(TopNavigationDefinition, (bar) => ({
  ...bar,
  styleOverrides: { ...(isMap(bar.styleOverrides) ? bar.styleOverrides : undefined), hasElevation: false },
}));

const topNavigationAction = undrawn(TopNavigationActionDefinition, {
  older: {
    record: TopNavigationActionLegacyProperties,
    rules: {
      onPressed: { from: 'action' },
      'styleOverrides.iconColor': color,
      'styleOverrides.iconColorBeingPressed': color,
      'styleOverrides.iconColorNotBeingPressed': color,
      'styleOverrides.backgroundColor': backgroundColor,
      'styleOverrides.backgroundColorBeingPressed': backgroundColor,
      'styleOverrides.backgroundColorNotBeingPressed': backgroundColor,
    },
  },
});

const navBottomBar = undrawn(NavBottomBarDefinition, { padding: 'no' });

export const components = {
  flexibleSpaceBar: undrawn(FlexibleSpaceBarDefinition),
  sliverTopNavigation,
  sliverAppBar: sliverTopNavigation,
  topNavigation: undrawn(TopNavigationDefinition, { older: olderTopNavigation, padding: 'no' }),
  appBar: undrawn(AppBarDefinition, { older: olderTopNavigation, padding: 'no' }),
  topNavigationAction,
  appBarAction: topNavigationAction,
  indicator: undrawn(IndicatorDefinition, {
    older: {
      record: IndicatorLegacyProperties,
      rules: {
        color: { from: 'color', as: older.color },
        'styleOverrides.diameter': { from: 'diameter', else: 8, when: (_, { size }) => !size },
      },
    },
  }),
  navBottomBar,
  bottomBar: navBottomBar,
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
