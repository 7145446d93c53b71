import { isRecent } from '../platform/isRecent';

/** The shortest time between two checks for a new version. */
const updateIntervalMs = 60 * 60 * 1000;

/**
 * Returns a function that keeps the app up to date, even if the shopper never closes the app. Call the function when
 * the shopper comes back: if a new version is installed and `mayReload` returns true, the app reloads. Otherwise the
 * function looks for a new version.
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
 * Checks whether the server has another version of the app, newer or older. `update()` alone misses a return to an
 * earlier release, because it ignores a file that is older than the one in the browser's HTTP cache. So the file is
 * fetched into that cache first.
 */
export async function updateServiceWorker(): Promise<void> {
  await fetch('/service-worker.js', { cache: 'reload' });
  await (await navigator.serviceWorker.getRegistration())?.update();
}
