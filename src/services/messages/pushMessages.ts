import { ButtonItem } from '../../engine/actions/response';
import type { PushEvent } from '../../platform/pushMessages';
import { withMediaSource } from '../links/campaign';
import { isDeferred } from '../links/deepLinkSettings';
import { isOwnLink, receiveLink } from '../links/links';
import type { AppParts } from '../parts';

const mediaSource = 'pushNotification';

/**
 * A tapped notification opens its page. A message that comes while the app is in front is a banner with a button for
 * that; so is one that leads to another site, because browsers open those only for a tap in the app.
 */
export async function takePush({ message, isTapped }: PushEvent, app: AppParts): Promise<void> {
  const { title, body, link = '' } = message;
  const { life, navigation, messages, sections, report } = app;
  await Promise.all([life.calm, sections.read('deep_link')]);
  navigation.mediaSource = mediaSource;
  const isOwn = isOwnLink(link, app);
  const follow = () => receiveLink(isOwn ? withMediaSource(link, mediaSource) : link, app);
  if (isTapped && isOwn) return follow();

  const isOpenable = !isDeferred(link, app) && (isOwn || /^https:/.test(link));
  const button = ButtonItem.read({ key: title, label: title, action: link, type: 'navigation' });
  const banner = { type: 'banner', style: 'info', message: body || title, actions: isOpenable ? [button] : [] };
  // Not as the buttons of pages: a link names no action of the app.
  messages.show(banner, { run: () => void follow().catch(report) });
}
