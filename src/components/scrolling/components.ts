import { undrawn } from '../../engine/nodes/component';
import type { Rule } from '../../engine/nodes/merge';
import { older } from '../older';
import {
  CarouselDefinition,
  CarouselLegacyProperties,
  CustomScrollViewDefinition,
  CustomScrollViewLegacyProperties,
  ExpandableSectionsDefinition,
  ExpansionTileDefinition,
  ExpansionTileLegacyProperties,
  GridItemDefinition,
  GridViewDefinition,
  GridViewLegacyProperties,
  ListViewDefinition,
  PageViewDefinition,
  PageViewLegacyProperties,
  RefreshIndicatorDefinition,
  ScrollConfigurationDefinition,
  SliverListDefinition,
  SliverRefreshIndicatorDefinition,
  SliverStackLinkedScrollDefinition,
  TopNavigationBackgroundSliverDefinition,
} from './definitions';

/** A carousel of today's slides runs only when the document says so. */
const hasOlderSlides: Rule['when'] = ({ children }) => children !== undefined;

const carousel = undrawn(CarouselDefinition, {
  older: {
    record: CarouselLegacyProperties,
    rules: {
      haveInfiniteScroll: { from: 'infiniteScroll', when: hasOlderSlides },
      haveAutoPlay: { from: 'autoPlay', when: hasOlderSlides },
    },
  },
  padding: 'no',
});

export const components = {
  listView: undrawn(ListViewDefinition),
  expansionTile: undrawn(ExpansionTileDefinition, {
    older: {
      record: ExpansionTileLegacyProperties,
      rules: {
        backgroundColor: { from: 'backgroundColor', as: older.color },
        collapsedBackgroundColor: { from: 'collapsedBackgroundColor', as: older.color },
        iconColor: { from: 'iconColor', as: older.color },
        collapsedIconColor: { from: 'collapsedIconColor', as: older.color },
        textColor: { from: 'textColor', as: older.color },
        collapsedTextColor: { from: 'collapsedTextColor', as: older.color },
        childrenPadding: { from: 'childrenPadding', as: older.space },
        tilePadding: { from: 'tilePadding', as: older.space },
      },
    },
  }),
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
  expandableSections: undrawn(ExpandableSectionsDefinition),
  pageView: undrawn(PageViewDefinition, {
    older: {
      record: PageViewLegacyProperties,
      rules: { 'styleOverrides.indicatorBottomPadding': { from: 'indicatorBottomPadding' } },
    },
    padding: 'no',
  }),
  topNavigationBackgroundSliver: undrawn(TopNavigationBackgroundSliverDefinition, { padding: 'no' }),
  sliverStackLinkedScroll: undrawn(SliverStackLinkedScrollDefinition, { padding: 'no' }),
  carousel,
  carouselSlider: carousel,
};
