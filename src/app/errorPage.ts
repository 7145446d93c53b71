import { reloadAppOnceItCanLoad } from '../platform/connectivity';
import { appText } from '../platform/texts/appText';

/**
 * Creates the page that is shown when the app can't start, or when a page can't be drawn. It uses neither React nor
 * components, because their code may be what is missing.
 */
export function createErrorPageWithReloadButton(): HTMLElement {
  const page = document.createElement('main');
  page.className = 'failed-start';
  const text = document.createElement('p');
  text.textContent = getOfflineOrLoadingFailureText(false);
  const button = document.createElement('button');
  button.textContent = appText('offlineRetryButton');
  button.onclick = reloadAppOnceItCanLoad;
  page.append(text, button);
  return page;
}

/**
 * Returns a text which explains that a part of the app is missing. `isRetrying` is true if the app is trying again to
 * download that part.
 */
export function getOfflineOrLoadingFailureText(isRetrying: boolean): string {
  if (!navigator.onLine) return appText('offlineMessageTitle');
  return appText(isRetrying ? 'offlineMessageDescription' : 'refusedMessage');
}
