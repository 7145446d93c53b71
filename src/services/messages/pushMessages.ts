import { ButtonItem } from '../../engine/actions/response';
import type { PushEvent } from '../../platform/pushMessages';
import type { AppServices } from '../appServices';
import { addMediaSource } from '../links/campaign';
import { isListedCampaignLink } from '../links/deepLinkSettings';
import { leadsToAppPage, openOrPostponeLink } from '../links/links';
import type { MessageContent } from './messages';

const mediaSource = 'pushNotification';

/**
 * Handles a push message. A tapped notification opens its page. A message that arrives while the app is open is shown
 * as a banner with a button for the link. Links to other websites always need this button, because browsers only open
 * them after a tap in the app.
 */
export async function handlePushMessage({ message, isTapped }: PushEvent, app: AppServices): Promise<void> {
  const { link = '' } = message;
  const { lifecycle, navigation, messages, sections, report } = app;
  await Promise.all([lifecycle.firstPageShown, sections.readUpToDate('deep_link')]);
  navigation.mediaSource = mediaSource;
  const isAppPage = leadsToAppPage(link, app);
  const openMessageLink = () => openOrPostponeLink(isAppPage ? addMediaSource(link, mediaSource) : link, app);
  if (isTapped && isAppPage) return openMessageLink();

  // The attribution service opens the pages of campaigns by itself, so their links get no button.
  const hasButton = !isListedCampaignLink(link, app) && (isAppPage || /^https:/.test(link));
  // The buttons of other messages run actions. A link from outside must not run any, so this button only opens the
  // link.
  messages.show(createBanner(message, hasButton), { run: () => void openMessageLink().catch(report) });
}

function createBanner({ title, body, link }: PushEvent['message'], hasButton: boolean): MessageContent {
  const banner = { type: 'banner', style: 'info', message: body || title };
  if (!hasButton) return banner;
  return { ...banner, actions: [ButtonItem.read({ key: title, label: title, action: link, type: 'navigation' })] };
}
