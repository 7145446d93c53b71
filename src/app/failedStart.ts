import { startAnew } from '../platform/connectivity';
import { ownText } from '../platform/texts/ownText';

/** Stands in for the app when it can't start, and for a page that can't be drawn. What draws pages may be what is missing. */
export function failedStart(): HTMLElement {
  const page = document.createElement('main');
  page.className = 'failed-start';
  const text = document.createElement('p');
  text.textContent = whyCodeIsMissing(false);
  const button = document.createElement('button');
  button.textContent = ownText('offlineRetryButton');
  button.onclick = startAnew;
  page.append(text, button);
  return page;
}

/** `mayCome`: it got lost on the way, and is asked for again. */
export function whyCodeIsMissing(mayCome: boolean): string {
  if (!navigator.onLine) return ownText('offlineMessageTitle');
  return ownText(mayCome ? 'offlineMessageDescription' : 'refusedMessage');
}
