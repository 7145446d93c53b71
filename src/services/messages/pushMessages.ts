import { ButtonItem } from '../../engine/actions/response';
import type { PushEvent } from '../../platform/pushMessages';
import type { AppServices } from '../appServices';
import { addMediaSource } from '../links/campaign';
import { isCampaignLink } from '../links/deepLinkSettings';
import { leadsToAppPage, openLink } from '../links/links';

const mediaSource = 'pushNotification';

/**
 * A tapped notification opens its page. A message that comes while the app is in front is a banner with a button for
 * that; so is one that leads to another site, because browsers open those only for a tap in the app.
 */
export async function handlePushMessage({ message, isTapped }: PushEvent, app: AppServices): Promise<void> {
  const { title, body, link = '' } = message;
  const { lifecycle, navigation, messages, sections, report } = app;
  await Promise.all([lifecycle.firstPageShown, sections.readFresh('deep_link')]);
  navigation.mediaSource = mediaSource;
  const isOwn = leadsToAppPage(link, app);
  const follow = () => openLink(isOwn ? addMediaSource(link, mediaSource) : link, app);
  if (isTapped && isOwn) return follow();

  const isOpenable = !isCampaignLink(link, app) && (isOwn || /^https:/.test(link));
  const button = ButtonItem.read({ key: title, label: title, action: link, type: 'navigation' });
  const banner = { type: 'banner', style: 'info', message: body || title, actions: isOpenable ? [button] : [] };
  // Not as the buttons of pages: a link names no action of the app.
  messages.show(banner, { run: () => void follow().catch(report) });
}
