import { ownText } from '../platform/texts/ownText';

/**
 * Stands in for the app when it can't start, and for a page whose code can't come. What draws pages may be what is
 * missing.
 */
export function failedStart(tryAgain = reload): HTMLElement {
  const page = document.createElement('main');
  page.className = 'failed-start';
  const text = document.createElement('p');
  // Browsers don't say why code has not come.
  text.textContent = ownText(navigator.onLine ? 'refusedMessage' : 'offlineMessageTitle');
  const button = document.createElement('button');
  button.textContent = ownText('offlineRetryButton');
  button.onclick = () => tryAgain();
  page.append(text, button);
  return page;
}

/** Only the newest app is sure to have all of its code. */
function reload(): void {
  // The browser would put a page of its own in the app's place, unless the phone has kept the app.
  if (navigator.onLine || navigator.serviceWorker?.controller) location.reload();
  else addEventListener('online', () => location.reload(), { once: true });
}
