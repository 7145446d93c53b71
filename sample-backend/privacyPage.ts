import type { Call } from './call';
import { column, node, note, space } from './nodes';
import { list, topBar } from './parts';

/** Where shoppers change their minds about the use of their data. */
export function privacyPage(_: Call) {
  const item = (text: string, subText: string, url: string, type = 'get') =>
    node('listItem', {
      text,
      subText,
      trailingIcon: { iconName: 'chevron_right' },
      onPressed: { type, url },
      last: true,
    });
  return {
    type: 'page',
    appBar: topBar('Your data', []),
    body: [
      column(
        [
          list([
            item('Advertising', 'Whether others may know what you do here', 'action:change_tracking_permission'),
            item('What we may learn', 'Each use of your data, one by one', 'action:change_privacy_permission'),
            item('How we write to you', 'For those who are signed in', 'action:change_notification_channel_permission'),
            item('What others have heard', 'All that has left the app', '/others', 'navigation'),
          ]),
          space(16),
          note('Your cart, your orders and your sign-in need no consent: the shop can’t work without them.'),
        ],
        { padding: 'qx-space-4' },
      ),
    ],
  };
}
