import { menuEntries, sideMenu } from './menu';
import { node, openPageAction, type PageDocument, type PageNode } from './nodes';
import { cartButtonWithPrice } from './parts';
import type { ShopRequest } from './shopRequest';

const tabs = menuEntries.filter(({ isTab }) => isTab);

interface TabBarPageParts {
  readonly title: string | PageNode;
  /** Buttons at the end of the top bar, before the cart button. */
  readonly actions?: readonly PageNode[];
  readonly body: readonly PageNode[];
}

/** A page that the tab bar leads to. Such a page has a menu button where other pages have a back button. */
export function pageWithTabBar(
  request: ShopRequest,
  currentPath: string,
  { title, actions = [], body }: TabBarPageParts,
): PageDocument {
  return {
    type: 'page',
    appBar: node('topNavigation', { title, hideLogo: true, actions: [...actions, cartButtonWithPrice(request)] }),
    body,
    bottomBar: node('navBottomBar', {
      selectedIndex: tabs.findIndex((tab) => tab.path === currentPath),
      actions: tabs.map((tab) => openPageAction(tab.path)),
      children: tabs.map(({ title, iconName }) => node('item', { semanticLabel: title, icon: { iconName } })),
    }),
    drawer: sideMenu(request, currentPath),
  };
}
