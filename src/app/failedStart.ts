import type { KeyValueStore } from '../platform/keyValueStore';
import { ownText } from '../services/texts/ownText';

/** Stands in for the whole app when it can't start or be drawn. What draws the app may be what is missing. */
export function showFailedStart(store: KeyValueStore): void {
  const page = document.createElement('main');
  page.className = 'failed-start';
  const text = document.createElement('p');
  text.textContent = ownText('offlineMessageDescription', store);
  const button = document.createElement('button');
  button.textContent = ownText('offlineRetryButton', store);
  button.onclick = () => location.reload();
  page.append(text, button);
  document.getElementById('app')?.replaceChildren(page);
}
