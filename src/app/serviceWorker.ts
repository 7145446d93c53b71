/// <reference lib="webworker" />
import { version } from '../../package.json';
import { pictureCache } from '../platform/pictureCache';

/*
 * Keeps the app itself and the pictures that the shopper has seen, so that both are there without a network.
 * What the backend answers is not its business: the app has a cache of its own for that.
 */

declare const self: ServiceWorkerGlobalScope;

const appCache = `app ${version}`;
/** Every address of the app is this one file. */
const shell = '/';
/** Drawn where there is no network, so it can't wait until it is needed. */
const offlinePicture = '/trelliq_zuvo/empty_states/empty_state_connection.svg';
const mostPictures = 300;

self.addEventListener('install', (event) => {
  event.waitUntil(keepApp().then(() => self.skipWaiting()));
});

self.addEventListener('activate', (event) => {
  event.waitUntil(dropOlderApps().then(() => self.clients.claim()));
});

self.addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  const isOwn = origin === self.location.origin && !pathname.startsWith('/api/');
  if (request.method !== 'GET') return;
  if (request.mode === 'navigate') event.respondWith(newestShell(request));
  else if (isOwn) event.respondWith(keptFirst(appCache, request));
  else if (request.destination === 'image') event.respondWith(keptFirst(pictureCache, request));
});

interface BuiltFile {
  readonly file: string;
  readonly css?: readonly string[];
}

/** Also the parts that no page has needed yet: without a network they could not be loaded. */
async function keepApp(): Promise<void> {
  const list = await fetch('/.vite/manifest.json');
  const built: BuiltFile[] = Object.values(await list.json());
  const files = built.flatMap(({ file, css = [] }) => [file, ...css]).filter((file) => /\.(js|css)$/.test(file));
  const cache = await caches.open(appCache);
  await cache.addAll([shell, offlinePicture, ...new Set(files.map((file) => `/${file}`))]);
}

async function dropOlderApps(): Promise<void> {
  const names = await caches.keys();
  await Promise.all(
    names.filter((name) => name.startsWith('app ') && name !== appCache).map((name) => caches.delete(name)),
  );
}

async function newestShell(request: Request): Promise<Response> {
  const cache = await caches.open(appCache);
  try {
    const answer = await fetch(request);
    if (answer.ok) await cache.put(shell, answer.clone());
    return answer;
  } catch (error) {
    const kept = await cache.match(shell);
    if (kept) return kept;
    throw error;
  }
}

async function keptFirst(name: string, request: Request): Promise<Response> {
  const cache = await caches.open(name);
  const kept = await cache.match(request);
  if (kept) return kept;
  const answer = await fetch(request);
  // Pictures of other origins don't show whether they have come; the page forgets those that it can't draw.
  if (answer.ok || answer.type === 'opaque') {
    await cache.put(request, answer.clone());
    if (name === pictureCache) await dropOldest(cache);
  }
  return answer;
}

async function dropOldest(pictures: Cache): Promise<void> {
  const keys = await pictures.keys();
  await Promise.all(keys.slice(0, Math.max(0, keys.length - mostPictures)).map((key) => pictures.delete(key)));
}
