import { isRecent } from '../platform/isRecent';

/** How often an open app checks for a new version, at most. */
const updateIntervalMs = 60 * 60 * 1000;

/**
 * Keeps the app up to date, even if the shopper never closes it. Call the returned function when the shopper comes back
 * to the app: it reloads the app if a new version is installed and `mayReload` allows that. Otherwise it looks for a
 * new version.
 */
export function createNewVersionReloader(mayReload: () => boolean): () => Promise<void> {
  const { serviceWorker } = navigator;
  let checkedAt = Date.now();
  let hasNewVersion = false;
  let isFirstWorker = !serviceWorker?.controller;
  serviceWorker?.addEventListener('controllerchange', () => {
    // The first service worker has the same version as the running app. Each later one is newer.
    if (!isFirstWorker) hasNewVersion = true;
    isFirstWorker = false;
  });
  return async () => {
    if (hasNewVersion && mayReload()) return location.reload();
    if (!serviceWorker || isRecent(checkedAt, updateIntervalMs)) return;
    checkedAt = Date.now();
    await updateServiceWorker();
  };
}

/**
 * Checks whether the server has another version of the app.
 * `update()` finds only a service worker with a later date than the browser's copy, so it would miss a return to an
 * earlier release. Fetching the file first replaces that copy.
 */
export async function updateServiceWorker(): Promise<void> {
  await fetch('/service-worker.js', { cache: 'reload' });
  await (await navigator.serviceWorker.getRegistration())?.update();
}
