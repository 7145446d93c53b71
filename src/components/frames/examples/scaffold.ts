/*
 * Sample documents for the scaffold, which `page` wraps in a page document with the frame as its
 * only node. The examples combine the same few parts (list, bar, help button and menu), so they
 * differ only in the fields of the frame that they show.
 */
import {
  column,
  type Examples,
  heading,
  node,
  note,
  openPageAction,
  type PageDocument,
  type PageNode,
} from '../../../../sample-backend/nodes';

/**
 * Twenty rows, from "Order 4711" with the key "order 0" down to "Order 4692" with the key "order
 * 19".
 */
const list = node('listView', {
  topPadding: 0,
  children: Array.from({ length: 20 }, (_, index) =>
    node('listItem', { text: `Order ${4711 - index}` }, `order ${index}`),
  ),
});

/** It fills the page, as a frame that comes as a document of its own does. */
const page = (parameters: Readonly<Record<string, unknown>>): PageDocument => ({
  type: 'page',
  physics: 'never',
  safeTop: false,
  body: [node('scaffold', parameters)],
});

const bar = node('container', {
  color: 'qx-custom-component-surface',
  padding: '16',
  child: node('button', { text: 'Order again', shrinkWrapText: false, onTap: openPageAction('/cart') }),
});

const help: PageNode = node('iconButton', {
  icon: { iconName: 'info', semanticLabel: 'Help' },
  elevation: 'elevated',
  onTap: openPageAction('/home'),
});

const menu = column([heading('Your account'), note('Orders'), note('Addresses')], {
  padding: 'qx-space-4',
});

export const about =
  'The frame of a page as a component: a body, a bar below it, a floating button and a menu at the side.';

/**
 * The last example makes its bar slightly transparent, since a body that continues behind an
 * opaque bar couldn't be seen there.
 */
export const examples: Examples = {
  'With a bar at the bottom and a floating button': page({
    body: list,
    bottomNavigationBar: bar,
    floatingActionButton: help,
  }),
  'With a menu that opens with a swipe from the side': page({ body: list, drawer: menu }),
  'With a body that continues behind the bar': page({
    body: list,
    extendBody: true,
    bottomNavigationBar: node('opacity', { opacity: 0.9, child: bar }),
    backgroundColor: 'qx-color-neutral-20',
  }),
};
