/// <reference lib="webworker" />
import type { PushEvent, PushMessage } from '../platform/pushMessages';
import { isAppPage } from './serviceWorkerPages';

/* Messages from the shop. Part of the service worker. */

declare const self: ServiceWorkerGlobalScope;

/** Whoever has the app in front reads the message there; everybody else gets a notification. */
export async function showPushInAppOrAsNotification(content = ''): Promise<void> {
  const message = parsePushMessage(content);
  if (!message) return;
  const inFront = (await appWindows()).find(({ visibilityState }) => visibilityState === 'visible');
  if (inFront) return sendToWindow(inFront, { message, isTapped: false });
  const { title, body = '' } = message;
  await self.registration.showNotification(title, { body, icon: '/app_icon_192.png', data: message });
}

/** The shopper has tapped the notification of a message. */
export async function openAppFromNotification(message: PushMessage): Promise<void> {
  const { link } = message;
  const page = link && urlInsideApp(link);
  const [open] = await appWindows();
  const window = open ?? (await self.clients.openWindow(page || '/'));
  // The app knows which other hosts are the shop's.
  if (window && link && (open || !page)) sendToWindow(window, { message, isTapped: true });
  await open?.focus();
}

/** Shops write messages in two forms. One without a title, or with anything but texts, is none. */
function parsePushMessage(content: string): PushMessage | undefined {
  try {
    const { notification, data, ...flat } = JSON.parse(content);
    const parts =
      notification || data
        ? [notification?.title, notification?.body, data?.ab_uri]
        : [flat.t, flat.a, flat.uri || flat.open_url];
    const [title, body, link] = parts.map((part) => part ?? undefined);
    const areTexts = [title, body, link].every((part) => part === undefined || typeof part === 'string');
    return title && areTexts ? { title, body, link } : undefined;
  } catch {
    return undefined;
  }
}

/** The latest one first. */
async function appWindows(): Promise<readonly WindowClient[]> {
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  return windows.filter(({ frameType, url }) => frameType === 'top-level' && isAppPage(url));
}

function sendToWindow(window: Client, event: PushEvent): void {
  window.postMessage(event);
}

/** The address at which a new window opens the link; undefined when it leads to another host. */
function urlInsideApp(link: string): string | undefined {
  const { origin } = self.location;
  const address = /^\/(?!\/)/.test(link) ? origin + link : link;
  if (!address.startsWith(`${origin}/`) || !isAppPage(address)) return undefined;
  const url = new URL(address);
  url.searchParams.set('mediaSource', 'pushNotification');
  return url.href;
}
