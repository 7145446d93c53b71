/*
 * Gathers the scrolling components into one object. Each key is the imported name itself, and
 * sample documents use the same strings as node types, so renaming an import here also renames its
 * key.
 */
import { customScrollView } from './customScrollView';
import { gridItem } from './gridItem';
import { gridView } from './gridView';
import { listView } from './listView';
import { refreshIndicator } from './refreshIndicator';
import { scrollConfiguration } from './scrollConfiguration';
import { sliverList } from './sliverList';
import { sliverRefreshIndicator } from './sliverRefreshIndicator';
import { sliverStackLinkedScroll } from './sliverStackLinkedScroll';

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
