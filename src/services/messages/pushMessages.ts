import { ButtonItem } from '../../engine/actions/response';
import type { PushEvent } from '../../platform/pushMessages';
import type { AppServices } from '../appServices';
import { addMediaSource } from '../links/campaign';
import { startsWithListedCampaignLink } from '../links/deepLinkSettings';
import { leadsToAppPage, openOrPostponeLink } from '../links/links';
import type { MessageContent } from './messages';

const mediaSource = 'pushNotification';

/**
 * Handles a push message. A tapped notification opens its page. A message that arrives while the app is open is shown
 * as a banner with a button for the link. Links to other websites always need this button, because browsers only open
 * them after a tap in the app.
 */
export async function handlePushMessage({ message, isTapped }: PushEvent, app: AppServices): Promise<void> {
  // Wait for the first page, because the linked page or the banner opens over it.
  await app.lifecycle.firstPageShown;
  // Wait for the deep link settings, because they tell which links lead to pages of the app.
  await app.sections.readAfterDueRefresh('deep_link');
  // Analytics events name the push message as the source of this visit, even if the shopper ignores the banner.
  app.navigation.mediaSource = mediaSource;
  const { link = '' } = message;
  const isAppPage = leadsToAppPage(link, app);
  const linkWithSource = isAppPage ? addMediaSource(link, mediaSource) : link;
  const open = () => openOrPostponeLink(linkWithSource, app);
  if (isTapped && isAppPage) return open();
  // By default, a message's button runs any action. A link from outside must not run actions, so `run` only opens it.
  app.messages.showOrPostpone(createBanner(message, app), { run: () => void open().catch(app.report) });
}

/** Creates a banner. It has a button for the link if the link leads to a page of the app or to a website. */
function createBanner({ title, body, link = '' }: PushEvent['message'], app: AppServices): MessageContent {
  const banner = { type: 'banner', style: 'info', message: body || title };
  const canOpen = leadsToAppPage(link, app) || /^https:/.test(link);
  // The attribution service opens the pages of campaigns by itself, so their links get no button.
  if (!canOpen || startsWithListedCampaignLink(link, app)) return banner;
  return { ...banner, actions: [ButtonItem.read({ key: title, label: title, action: link, type: 'navigation' })] };
}
