/** Whether the phone has a network at all; the backend may be out of reach all the same. */
export function isOnline(): boolean {
  return navigator.onLine;
}

/** Whether this is the browser's word for a request for which nothing has come back. */
export function isNetworkError(error: unknown): boolean {
  return error instanceof TypeError || (error instanceof DOMException && error.name === 'TimeoutError');
}

/** Only the newest app is sure to have all of its code. */
export function reloadAppWhenOnline(): void {
  // The browser would put a page of its own in the app's place, unless the phone has kept the app.
  if (navigator.onLine || navigator.serviceWorker?.controller) location.reload();
  else addEventListener('online', () => location.reload(), { once: true });
}

/** All that has had no answer asks once more, as when the phone finds its network again. */
export function retryFailedRequests(): void {
  dispatchEvent(new Event('online'));
}
