import { undrawn } from '../../engine/nodes/component';
import { older } from '../older';
import {
  CustomScrollViewDefinition,
  CustomScrollViewLegacyProperties,
  GridItemDefinition,
  GridViewDefinition,
  GridViewLegacyProperties,
  ListViewDefinition,
  RefreshIndicatorDefinition,
  ScrollConfigurationDefinition,
  SliverListDefinition,
  SliverRefreshIndicatorDefinition,
  SliverStackLinkedScrollDefinition,
  TopNavigationBackgroundSliverDefinition,
} from './definitions';

export const components = {
  listView: undrawn(ListViewDefinition),
  refreshIndicator: undrawn(RefreshIndicatorDefinition, { padding: 'no' }),
  sliverRefreshIndicator: undrawn(SliverRefreshIndicatorDefinition, { padding: 'no' }),
  scrollConfiguration: undrawn(ScrollConfigurationDefinition, { padding: 'no' }),
  customScrollView: undrawn(CustomScrollViewDefinition, {
    older: {
      record: CustomScrollViewLegacyProperties,
      onlyWith: ['slivers'],
      rules: { children: { from: 'slivers' }, shrink: { from: 'shrinkWrap', wins: true } },
    },
  }),
  sliverList: undrawn(SliverListDefinition, { padding: 'no' }),
  gridView: undrawn(GridViewDefinition, {
    older: {
      record: GridViewLegacyProperties,
      rules: {
        topPadding: { from: 'topPadding', as: older.space },
        bottomPadding: { from: 'bottomPadding', as: older.space },
        horizontalPadding: { from: 'horizontalPadding', as: older.space },
        isInteractive: { from: 'interactive' },
        isShrinked: { from: 'shrink' },
        'stylesOverrides.crossAxisSpacing': { from: 'crossAxisSpacing' },
        'stylesOverrides.mainAxisSpacing': { from: 'mainAxisSpacing' },
        'stylesOverrides.physics': { from: 'physics' },
      },
      style: 'if absent',
    },
  }),
  gridItem: undrawn(GridItemDefinition, { padding: 'no' }),
  topNavigationBackgroundSliver: undrawn(TopNavigationBackgroundSliverDefinition, { padding: 'no' }),
  sliverStackLinkedScroll: undrawn(SliverStackLinkedScrollDefinition, { padding: 'no' }),
};
