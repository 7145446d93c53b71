/*
 * Builds a menu of rows that lead elsewhere: to a permission change, by an `action:` URL, or to
 * another page. It stores no choice itself, and only the target of one row depends on the request.
 */
import { column, note, openPageAction, type PageDocument, verticalSpace } from './nodes';
import { listCard, listItem, topBar } from './parts';
import type { ShopRequest } from './shopRequest';

/** The page on which shoppers can change what the shop may do with their data. */
export function privacyPage({ visitor }: ShopRequest): PageDocument {
  const item = (text: string, subText: string, onPressed: object) =>
    listItem({ text, subText, trailingIcon: { iconName: 'chevron_right' }, onPressed });
  // `what` becomes the middle of the URL: `tracking` gives `action:change_tracking_permission`, so
  // each name must match an action that the app knows.
  const change = (what: string) => ({ type: 'get', url: `action:change_${what}_permission` });
  // Without a visitor, the row stays visible but opens `/account` instead of the permission
  // change.
  const channels = visitor ? change('notification_channel') : openPageAction('/account');
  return {
    type: 'page',
    appBar: topBar('Your data', []),
    body: [
      column(
        [
          listCard([
            item('Advertising', 'Whether others may know what you do here', change('tracking')),
            item('What we may learn', 'Each use of your data, one by one', change('privacy')),
            item('How we write to you', 'For those who are signed in', channels),
            item('What others have heard', 'All that has left the app', openPageAction('/others')),
          ]),
          verticalSpace(16),
          note('Your cart, your orders and your sign-in need no consent: the shop can’t work without them.'),
        ],
        { padding: 'qx-space-4' },
      ),
    ],
  };
}
