/** A message from the shop, as the service worker has read it. */
export interface PushMessage {
  readonly title: string;
  readonly body?: string | undefined;
  readonly link?: string | undefined;
}

/** What the service worker tells the app. */
export interface PushEvent {
  readonly message: PushMessage;
  /** The shopper has tapped its notification. Otherwise it comes while the app is in front. */
  readonly isTapped: boolean;
}

export function onPushMessage(handleEvent: (event: PushEvent) => void): void {
  // Over plain http there is no service worker.
  navigator.serviceWorker?.addEventListener('message', ({ data }) => handleEvent(data));
}
