import type { Call } from './call';
import { column, node, note, space } from './nodes';
import { list, topBar } from './parts';

/** Where shoppers change their minds about the use of their data. */
export function privacyPage(_: Call) {
  const item = (text: string, subText: string, action: string) =>
    node('listItem', {
      text,
      subText,
      trailingIcon: { iconName: 'chevron_right' },
      onPressed: { type: 'get', url: `action:${action}` },
      last: true,
    });
  return {
    type: 'page',
    appBar: topBar('Your data', []),
    body: [
      column(
        [
          list([
            item('Advertising', 'Whether others may know what you do here', 'change_tracking_permission'),
            item('What we may learn', 'Each use of your data, one by one', 'change_privacy_permission'),
            item('How we write to you', 'For those who are signed in', 'change_notification_channel_permission'),
          ]),
          space(16),
          note('Your cart, your orders and your sign-in need no consent: the shop can’t work without them.'),
        ],
        { padding: 'qx-space-4' },
      ),
    ],
  };
}
