/** The content of a push message, after the service worker has parsed it. */
export interface PushMessage {
  readonly title: string;
  readonly body?: string | undefined;
  readonly link?: string | undefined;
}

/** The message that the service worker sends to the app when a push message has arrived, or was tapped. */
export interface PushEvent {
  readonly message: PushMessage;
  /** Whether the shopper has tapped the notification. Otherwise the message arrived while the app was open. */
  readonly isTapped: boolean;
}

export function onPushMessageFromServiceWorker(handleEvent: (event: PushEvent) => void): void {
  // `serviceWorker` is undefined over plain http.
  navigator.serviceWorker?.addEventListener('message', ({ data }) => handleEvent(data));
}
