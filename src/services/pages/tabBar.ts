import { isMap, type JsonMap } from '../../records/codecs';
import type { Navigation } from '../navigation/navigation';

/** A page that stands in for that of a tab keeps the way to the others. */
export function addTabBar(page: JsonMap, path: string, { bottomBar, bottomBarRoutes }: Navigation): JsonMap {
  const selectedIndex = bottomBarRoutes.indexOf(path);
  if (selectedIndex < 0 || !isMap(bottomBar?.parameters) || page.bottomBar) return page;
  return { ...page, bottomBar: { ...bottomBar, parameters: { ...bottomBar.parameters, selectedIndex } } };
}
