import { reloadAppWhenOnline } from '../platform/connectivity';
import { appText } from '../platform/texts/appText';

/** Stands in for the app when it can't start, and for a page that can't be drawn. What draws pages may be what is missing. */
export function createErrorPage(): HTMLElement {
  const page = document.createElement('main');
  page.className = 'failed-start';
  const text = document.createElement('p');
  text.textContent = describeMissingCode(false);
  const button = document.createElement('button');
  button.textContent = appText('offlineRetryButton');
  button.onclick = reloadAppWhenOnline;
  page.append(text, button);
  return page;
}

/** `isRetrying`: it got lost on the way, and is asked for again. */
export function describeMissingCode(isRetrying: boolean): string {
  if (!navigator.onLine) return appText('offlineMessageTitle');
  return appText(isRetrying ? 'offlineMessageDescription' : 'refusedMessage');
}
