import { ownText } from '../platform/texts/ownText';

/**
 * Stands in for the app when it can't start, and for a page whose code can't come. What draws pages may be what is
 * missing.
 */
export function failedStart(tryAgain = reload): HTMLElement {
  const page = document.createElement('main');
  page.className = 'failed-start';
  const text = document.createElement('p');
  text.textContent = whyCodeIsMissing(tryAgain !== reload);
  const button = document.createElement('button');
  button.textContent = ownText('offlineRetryButton');
  button.onclick = () => tryAgain();
  page.append(text, button);
  return page;
}

/** `mayCome`: it got lost on the way, and is asked for again. */
export function whyCodeIsMissing(mayCome: boolean): string {
  if (!navigator.onLine) return ownText('offlineMessageTitle');
  return ownText(mayCome ? 'offlineMessageDescription' : 'refusedMessage');
}

/** Only the newest app is sure to have all of its code. */
function reload(): void {
  // The browser would put a page of its own in the app's place, unless the phone has kept the app.
  if (navigator.onLine || navigator.serviceWorker?.controller) location.reload();
  else addEventListener('online', () => location.reload(), { once: true });
}
