import { isMap, type JsonMap } from '../../records/codecs';
import type { Navigation } from '../navigation/navigation';

/**
 * Adds the bottom bar to a page that replaces the page of a tab, such as a placeholder or an error page. Without the
 * bar, the shopper couldn't open the other tabs.
 */
export function addTabBar(page: JsonMap, path: string, { bottomBar, bottomBarRoutes }: Navigation): JsonMap {
  const selectedIndex = bottomBarRoutes.indexOf(path);
  if (selectedIndex < 0 || !isMap(bottomBar?.parameters) || page.bottomBar) return page;
  return { ...page, bottomBar: { ...bottomBar, parameters: { ...bottomBar.parameters, selectedIndex } } };
}
