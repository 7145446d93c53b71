import { customScrollView } from './customScrollView';
import { gridItem, gridView } from './gridView';
import { sliverStackLinkedScroll } from './sliverStackLinkedScroll';
import { listView, sliverList } from './listView';
import { refreshIndicator, sliverRefreshIndicator } from './refresh';
import { scrollConfiguration } from './scrollConfiguration';

export const components = {
  listView,
  refreshIndicator,
  sliverRefreshIndicator,
  scrollConfiguration,
  customScrollView,
  sliverList,
  gridView,
  gridItem,
  sliverStackLinkedScroll,
};
