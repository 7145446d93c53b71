import type { Call } from './call';
import { menu, places } from './menu';
import { node, open, type PageNode } from './nodes';
import { cartButton } from './parts';

const tabs = places.filter(({ isTab }) => isTab);

interface Parts {
  readonly title: string | PageNode;
  /** Besides the cart. */
  readonly actions?: readonly PageNode[];
  readonly body: readonly PageNode[];
}

/** A page with a tab of its own. Where other pages have a way back, it has the menu. */
export function mainPage(call: Call, address: string, { title, actions = [], body }: Parts) {
  return {
    type: 'page',
    appBar: node('topNavigation', { title, hideLogo: true, actions: [...actions, cartButton(call)] }),
    body,
    bottomBar: node('navBottomBar', {
      selectedIndex: tabs.findIndex((tab) => tab.address === address),
      actions: tabs.map((tab) => open(tab.address)),
      children: tabs.map(({ title, iconName }) => node('item', { semanticLabel: title, icon: { iconName } })),
    }),
    drawer: menu(call, address),
  };
}
