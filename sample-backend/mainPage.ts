import { menuEntries, sideMenu } from './menu';
import { node, open, type PageNode } from './nodes';
import { cartButton } from './parts';
import type { ShopRequest } from './shopRequest';

const tabs = menuEntries.filter(({ isTab }) => isTab);

interface MainPageParts {
  readonly title: string | PageNode;
  /** Buttons at the end of the top bar, before the cart button. */
  readonly actions?: readonly PageNode[];
  readonly body: readonly PageNode[];
}

/** A page that the tab bar leads to. It has a menu button where other pages have a back button. */
export function mainPage(request: ShopRequest, path: string, { title, actions = [], body }: MainPageParts) {
  return {
    type: 'page',
    appBar: node('topNavigation', { title, hideLogo: true, actions: [...actions, cartButton(request)] }),
    body,
    bottomBar: node('navBottomBar', {
      selectedIndex: tabs.findIndex((tab) => tab.path === path),
      actions: tabs.map((tab) => open(tab.path)),
      children: tabs.map(({ title, iconName }) => node('item', { semanticLabel: title, icon: { iconName } })),
    }),
    drawer: sideMenu(request, path),
  };
}
