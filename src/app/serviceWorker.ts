/// <reference lib="webworker" />
import { renewalUrlSuffix } from '../services/session/dependencies';
import { hasFileExtension, isGalleryOrSignIn } from './serviceWorkerPages';
import { getPicture } from './serviceWorkerPictures';
import { openAppFromNotification, showPushInAppOrNotification } from './serviceWorkerPush';
import { answerTokenRenewalAndKeepResponse } from './serviceWorkerRenewals';

/*
 * The service worker:
 * - caches the app itself and the pictures that the shopper has seen, so that both are available without a network
 * - shows push messages while the app is closed
 * - passes new access tokens on to the next page if the page that has requested them was closed
 * It doesn't cache responses of the backend. The app does that itself.
 */

declare const self: ServiceWorkerGlobalScope;

/**
 * The hash of the list of the build's files. `scripts/builtFiles.ts` writes it at the top of this file, so that the
 * file is different in each build. Browsers compare the file after every start, and so notice a new version.
 */
declare const build: string;

const buildCachePrefix = 'app ';
const buildCacheName = buildCachePrefix + build;
/** The path of the HTML file that the server returns for all pages of the app. */
const appPagePath = '/';
/** Marks the cache of the build that the app last started with. Only that cache has an entry with this key. */
const lastStartMarker = '/last-start';
/** The picture on the offline page. It is cached in advance, because it can't be loaded without a network. */
const offlinePicture = '/trelliq_zuvo/empty_states/empty_state_connection.svg';

/** The message that a page sends to the service worker once the app has started. */
export interface StartMessage {
  /** The URL of the page's first script, which is different in each build. */
  readonly script: string;
  /**
   * The URLs of the pictures and fonts that the page has loaded. Some may have been loaded before the service worker
   * existed, so they aren't cached yet.
   */
  readonly seen: readonly string[];
}

/**
 * The event with `addRoutes`, which only newer browsers have. For the added routes, the browser handles requests
 * without starting the service worker. Starting it takes long on a cheap phone.
 */
interface InstallEvent extends ExtendableEvent {
  addRoutes?(routes: readonly object[]): Promise<void>;
}

self.addEventListener('install', (event: InstallEvent) => {
  event.addRoutes?.([
    { condition: { urlPattern: { pathname: '/assets/*' } }, source: 'cache' },
    // Pages are loaded directly from the cache, but only if their URL has no query, because they are cached without
    // one. URLs with a query, such as campaign links, are left to the service worker, which can still find the cached
    // page.
    {
      condition: { urlPattern: { pathname: appPagePath, search: '' }, requestMode: 'navigate' },
      source: { cacheName: buildCacheName },
    },
    // Requests for new access tokens may go to another host. Without `protocol`, the pattern would only match URLs of
    // the app's own host.
    { condition: { urlPattern: { protocol: '*', hash: renewalUrlSuffix.slice(1) } }, source: 'fetch-event' },
    // Requests that scripts send with `fetch`, such as those to the backend.
    { condition: { requestDestination: '' }, source: 'network' },
  ]);
  event.waitUntil(cacheWholeBuild().then(() => self.skipWaiting()));
  event.waitUntil(getPicture(new Request(offlinePicture), event));
});

self.addEventListener('activate', (event) => {
  event.waitUntil(deleteUnusedBuilds().then(() => self.clients.claim()));
});

self.addEventListener('fetch', (event) => {
  const { request } = event;
  if (request.url.endsWith(renewalUrlSuffix)) return answerTokenRenewalAndKeepResponse(event);
  if (request.method !== 'GET' || isGalleryOrSignIn(request.url)) return;
  // Web pages in a frame are not pages of the app. Their destination is "iframe".
  const isPage = request.destination === 'document';
  // If the shopper opens a file that isn't a page of the app, such as "/terms.pdf", the browser loads it as usual.
  if (isPage && hasFileExtension(request.url)) return;
  if (isPage) event.respondWith(getAppPage(request));
  else if (/^(image|font)$/.test(request.destination)) event.respondWith(getPicture(request, event));
  else if (request.url.startsWith(`${self.location.origin}/assets/`)) event.respondWith(getCode(request));
});

self.addEventListener('message', (event) => {
  // An empty message has no other purpose than to keep the service worker running.
  if (!event.data) return;
  const { script, seen }: StartMessage = event.data;
  const pictures = seen.map((url) => getPicture(new Request(url, { mode: 'no-cors' }), event));
  event.waitUntil(Promise.allSettled([rememberStartedBuild(script), ...pictures]));
});

self.addEventListener('push', (event) => event.waitUntil(showPushInAppOrNotification(event.data?.text())));

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(openAppFromNotification(event.notification.data));
});

/**
 * Stores all files of this build, so that the app works without a network. Stores nothing if one file is missing or
 * belongs to another build, which can happen while a server is being updated. The browser tries again after the next
 * start.
 */
async function cacheWholeBuild(): Promise<void> {
  const cache = await caches.open(buildCacheName);
  // The HTML file is stored last, so the build is complete if this file is there.
  if (await cache.match(appPagePath)) return;
  const { [appPagePath]: page, ...otherFiles } = await fetchWholeBuild();
  await Promise.all(Object.entries(otherFiles).map(([path, file]) => cache.put(path, file)));
  if (page) await cacheAppPage(page, cache);
}

/** Fetches all files of this build. Returns the responses by path. */
async function fetchWholeBuild(): Promise<Readonly<Record<string, Response>>> {
  const fileList = await fetchVerifiedFile('/files.json', build);
  const hashes: Readonly<Record<string, string>> = await fileList.json();
  const fetching = Object.entries(hashes).map(
    async ([path, hash]) => [path, await fetchVerifiedFile(path, hash)] as const,
  );
  return Object.fromEntries(await Promise.all(fetching));
}

/**
 * Stores the HTML file. Replaces `modulepreload` with `preload`, because Chrome keeps the compiled code only of scripts
 * that were loaded with `preload`.
 */
async function cacheAppPage(page: Response, cache: Cache): Promise<void> {
  const html = (await page.text()).replaceAll('rel="modulepreload"', 'rel="preload" as="script"');
  // Browsers look up the URL with an empty query ("/?") separately, so the page is stored under both URLs.
  for (const path of [`${appPagePath}?`, appPagePath]) await cache.put(path, new Response(html, page));
}

/**
 * Fetches a file and checks that it is complete and belongs to this build. If the browser's HTTP cache has another
 * version, the file is loaded from the server.
 */
async function fetchVerifiedFile(path: string, integrity: string): Promise<Response> {
  // The app's HTML file has the path "/".
  const [, extension = 'html'] = /\.(\w+)$/.exec(path) ?? [];
  const type = extension === 'js' ? 'javascript' : extension;
  const fetchAndCheckType = async (cache: RequestCache) => {
    const response = await fetch(path, { integrity, cache, redirect: 'error' });
    if (response.headers.get('content-type')?.includes(type)) return response;
    throw new TypeError(`${path} has the wrong content type.`);
  };
  return fetchAndCheckType('default').catch(() => fetchAndCheckType('reload'));
}

/**
 * Deletes the files of older builds, except the build with which the app was last opened: pages that are still open may
 * need more of its files.
 */
async function deleteUnusedBuilds(): Promise<void> {
  const inUse = [buildCacheName, ...(await findBuildCachesWithFile(lastStartMarker))];
  const unused = (await caches.keys()).filter((name) => name.startsWith(buildCachePrefix) && !inUse.includes(name));
  await Promise.all(unused.map((name) => caches.delete(name)));
}

/**
 * Remembers which build was started last, so that its files aren't deleted. That build may be older than this service
 * worker.
 */
async function rememberStartedBuild(script: string): Promise<void> {
  const [started] = await findBuildCachesWithFile(script);
  if (!started) return;
  for (const name of await findBuildCachesWithFile(lastStartMarker))
    await (await caches.open(name)).delete(lastStartMarker);
  await (await caches.open(started)).put(lastStartMarker, new Response());
}

async function findBuildCachesWithFile(file: string): Promise<readonly string[]> {
  const names = (await caches.keys()).filter((name) => name.startsWith(buildCachePrefix));
  const matches = await Promise.all(names.map((cacheName) => caches.match(file, { cacheName })));
  return names.filter((_, index) => matches[index]);
}

/** Returns the app's HTML file from the cache, so that the app starts without waiting for the network. */
async function getAppPage(request: Request): Promise<Response> {
  return (await caches.match(appPagePath, { cacheName: buildCacheName })) ?? fetch(request);
}

/**
 * Returns a script or style sheet from the cache of any build. File names contain a hash of the content, so a file with
 * the same name always has the same content.
 */
async function getCode(request: Request): Promise<Response> {
  return (await caches.match(request, { ignoreVary: true })) ?? fetch(request);
}
