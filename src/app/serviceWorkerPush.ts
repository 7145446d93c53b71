/// <reference lib="webworker" />
import type { PushEvent, PushMessage } from '../platform/pushMessages';
import { isGalleryOrSignIn } from './serviceWorkerPages';

/** Handles push messages from the shop. Part of the service worker. */

declare const self: ServiceWorkerGlobalScope;

/** Shows a push message in the app if the app is visible, and otherwise as a notification. */
export async function showPushInAppOrNotification(content = ''): Promise<void> {
  const message = parsePushMessage(content);
  if (!message) return;
  const inFront = (await findOpenAppWindows()).find(({ visibilityState }) => visibilityState === 'visible');
  if (inFront) return sendToWindow(inFront, { message, isTapped: false });
  const { title, body = '' } = message;
  await self.registration.showNotification(title, { body, icon: '/app_icon_192.png', data: message });
}

/** Opens the app, and the link of the message, after the shopper has tapped a notification. */
export async function openAppFromNotification(message: PushMessage): Promise<void> {
  const { link } = message;
  const [openWindow] = await findOpenAppWindows();
  if (openWindow) {
    if (link) sendToWindow(openWindow, { message, isTapped: true });
    await openWindow.focus();
    return;
  }
  const linkedPage = link && createAppUrl(link);
  const newWindow = await self.clients.openWindow(linkedPage || '/');
  // Links to other hosts are opened by the app, because it knows which hosts belong to the shop.
  if (newWindow && link && !linkedPage) sendToWindow(newWindow, { message, isTapped: true });
}

/** Returns undefined if the message can't be read, has no title, or contains a value that is not a text. */
function parsePushMessage(content: string): PushMessage | undefined {
  try {
    const [title, body, link] = readTitleBodyAndLink(content).map(toTextOrThrow);
    return title ? { title, body, link } : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Reads a push message in one of the two formats that shops use: {"notification": {"title", "body"}, "data":
 * {"ab_uri"}} or {"t", "a", "uri"}.
 */
function readTitleBodyAndLink(content: string): readonly unknown[] {
  const { notification, data, t: title, a: body, uri, open_url: olderUri } = JSON.parse(content);
  if (notification || data) return [notification?.title, notification?.body, data?.ab_uri];
  return [title, body, uri || olderUri];
}

/**
 * Reads an optional text of a push message. Returns undefined for null and for an empty text, because shops may send
 * either when they have no text.
 */
function toTextOrThrow(value: unknown): string | undefined {
  const text = value ?? '';
  if (typeof text !== 'string') throw new TypeError('A value of the push message is not a text.');
  return text || undefined;
}

/** Returns the open windows of the app, beginning with the one that was used last. */
async function findOpenAppWindows(): Promise<readonly WindowClient[]> {
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  return windows.filter(({ frameType, url }) => frameType === 'top-level' && !isGalleryOrSignIn(url));
}

function sendToWindow(window: Client, event: PushEvent): void {
  window.postMessage(event);
}

/** Returns the URL to open in a new window for this link, or undefined if the link leads out of the app. */
function createAppUrl(link: string): string | undefined {
  const { origin } = self.location;
  const address = /^\/(?!\/)/.test(link) ? origin + link : link;
  if (!address.startsWith(`${origin}/`) || isGalleryOrSignIn(address)) return undefined;
  const url = new URL(address);
  url.searchParams.set('mediaSource', 'pushNotification');
  return url.href;
}
