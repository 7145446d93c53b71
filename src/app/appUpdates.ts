import { isRecent } from '../platform/isRecent';

/** So often an app that stays open asks for a newer one at most, in milliseconds. */
const updateIntervalMs = 60 * 60 * 1000;

/**
 * For an app that is never closed. Call the result when the shopper comes back: it asks for a newer app, and changes to
 * one that has come since, as long as nobody would notice.
 */
export function createUpdateCheck(mayReload: () => boolean): () => Promise<void> {
  const { serviceWorker } = navigator;
  let [askedAt, isOutdated] = [Date.now(), false];
  let worker = serviceWorker?.controller;
  serviceWorker?.addEventListener('controllerchange', () => {
    // The first one has kept this app.
    isOutdated ||= worker !== null;
    worker = serviceWorker.controller;
  });
  return async () => {
    if (isOutdated && mayReload()) return location.reload();
    if (!serviceWorker || isRecent(askedAt, updateIntervalMs)) return;
    askedAt = Date.now();
    await checkForAppUpdate();
  };
}

/**
 * Browsers ask only for a worker that is newer than the one they know by its date. One that the host has gone back to may be
 * older, so they have to know that one first.
 */
export async function checkForAppUpdate(): Promise<void> {
  await fetch('/service-worker.js', { cache: 'reload' });
  await (await navigator.serviceWorker.getRegistration())?.update();
}
