/** Whether the phone has a network connection. The backend may be unreachable all the same. */
export function isOnline(): boolean {
  return navigator.onLine;
}

/**
 * Whether a request has probably failed because no response arrived. Browsers report a missing response as a
 * `TypeError`, like many mistakes in the code.
 */
export function mayBeNetworkError(error: unknown): boolean {
  return error instanceof TypeError || (error instanceof DOMException && error.name === 'TimeoutError');
}

/** Reloads the app, to get the latest release. If a reload needs the network, waits until the phone is online. */
export function reloadAppOnceItCanLoad(): void {
  // Without a network and without a service worker, a reload would show the browser's error page.
  if (navigator.onLine || navigator.serviceWorker?.controller) location.reload();
  else addEventListener('online', () => location.reload(), { once: true });
}

/**
 * Makes the app retry all failed requests now. Failed requests wait for the browser's "online" event, so this function
 * dispatches that event.
 */
export function dispatchOnlineEventToRetryRequests(): void {
  dispatchEvent(new Event('online'));
}
