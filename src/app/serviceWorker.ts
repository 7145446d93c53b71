/// <reference lib="webworker" />
import { renewalUrlSuffix } from '../services/session/dependencies';
import { hasFileExtension, isAppPage } from './serviceWorkerPages';
import { getCachedOrFetchPicture } from './serviceWorkerPictures';
import { openAppFromNotification, showPushInAppOrAsNotification } from './serviceWorkerPush';
import { renewTokensOnce } from './serviceWorkerRenewals';

/*
 * Keeps the app itself and the pictures that the shopper has seen, so that both are there without a network, and takes
 * messages from the shop while the app is closed. It also sees to it that new tokens reach the next page when the one that
 * has asked for them has gone.
 * What the backend answers is not its business: the app has a cache of its own for that.
 */

declare const self: ServiceWorkerGlobalScope;

/**
 * The hash of the list of the build's files, which `scripts/builtFiles.ts` writes at the top of this one. So the file
 * differs with each build, and browsers, which look at it after every start, find the newest app whatever the one before
 * does.
 */
declare const build: string;

const buildCachePrefix = 'app ';
const buildCacheName = buildCachePrefix + build;
/** Every address of the app is this one file. */
const appPagePath = '/';
/** Marks the build whose page has started last. */
const lastStartMarker = '/last-start';
/** Drawn where there is no network, so it can't wait until it is needed. */
const offlinePicture = '/trelliq_zuvo/empty_states/empty_state_connection.svg';

/** What a page tells when it has started. */
export interface StartMessage {
  /** Its first script, which no other build has. */
  readonly script: string;
  /** The pictures and fonts that it has loaded, maybe before this worker was there. */
  readonly seen: readonly string[];
}

/** Newer browsers go their way without waking the worker, which takes a cheap phone its time. */
interface InstallEvent extends ExtendableEvent {
  addRoutes?(routes: readonly object[]): Promise<void>;
}

self.addEventListener('install', (event: InstallEvent) => {
  event.addRoutes?.([
    { condition: { urlPattern: { pathname: '/assets/*' } }, source: 'cache' },
    // With a query, that of a campaign, it has no such address there, and the browser would look for it in the network.
    {
      condition: { urlPattern: { pathname: appPagePath, search: '' }, requestMode: 'navigate' },
      source: { cacheName: buildCacheName },
    },
    // Without a protocol it would count only for the worker's own address.
    { condition: { urlPattern: { protocol: '*', hash: renewalUrlSuffix.slice(1) } }, source: 'fetch-event' },
    // What the app asks and tells the backend.
    { condition: { requestDestination: '' }, source: 'network' },
  ]);
  event.waitUntil(cacheWholeBuild().then(() => self.skipWaiting()));
  event.waitUntil(getCachedOrFetchPicture(new Request(offlinePicture), event));
});

self.addEventListener('activate', (event) => {
  event.waitUntil(deleteUnusedBuilds().then(() => self.clients.claim()));
});

self.addEventListener('fetch', (event) => {
  const { request } = event;
  if (request.url.endsWith(renewalUrlSuffix)) return renewTokensOnce(event);
  if (request.method !== 'GET' || !isAppPage(request.url)) return;
  // Web pages that stand in a page of the app are none of its own.
  if (request.destination === 'document') {
    if (!hasFileExtension(request.url)) event.respondWith(cachedAppPageOrFetch(request));
  } else if (/^(image|font)$/.test(request.destination)) event.respondWith(getCachedOrFetchPicture(request, event));
  else if (request.url.startsWith(`${self.location.origin}/assets/`)) event.respondWith(cachedCodeOrFetch(request));
});

self.addEventListener('message', (event) => {
  // It was only to keep this worker awake.
  if (!event.data) return;
  const { script, seen }: StartMessage = event.data;
  const pictures = seen.map((address) => getCachedOrFetchPicture(new Request(address, { mode: 'no-cors' }), event));
  event.waitUntil(Promise.allSettled([markStartedBuild(script), ...pictures]));
});

self.addEventListener('push', (event) => event.waitUntil(showPushInAppOrAsNotification(event.data?.text())));

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(openAppFromNotification(event.notification.data));
});

/**
 * Also the parts that no page has needed yet: without a network they could not be loaded. All of them or none: in the
 * middle of a release a server may give files of another build, or half of one. The browser then tries again after the
 * next start.
 */
async function cacheWholeBuild(): Promise<void> {
  const cache = await caches.open(buildCacheName);
  // It is kept last.
  if (await cache.match(appPagePath)) return;
  const list: Readonly<Record<string, string>> = await (await fetchVerifiedFile('/files.json', build)).json();
  const files = Object.entries(list).map(async ([path, hash]) => [path, await fetchVerifiedFile(path, hash)] as const);
  const { [appPagePath]: page, ...code } = Object.fromEntries(await Promise.all(files));
  await Promise.all(Object.entries(code).map(([path, file]) => cache.put(path, file)));
  if (!page) return;
  const compiled = await withCompiledCode(page);
  // To the route that leads there an empty query is none, to the cache it is another address.
  await cache.put(`${appPagePath}?`, compiled.clone());
  await cache.put(appPagePath, compiled);
}

/**
 * Chrome compiles what a page preloads as a module anew at each visit. Of what it preloads as any other script, it takes
 * the compiled code that it has kept.
 */
async function withCompiledCode(page: Response): Promise<Response> {
  const html = await page.text();
  return new Response(html.replaceAll('rel="modulepreload"', 'rel="preload" as="script"'), page);
}

/** The file, when it is whole and of this build. The browser's own cache may have kept another one for good. */
async function fetchVerifiedFile(path: string, integrity: string): Promise<Response> {
  const get = async (cache: RequestCache) => {
    const answer = await fetch(path, { integrity, cache, redirect: 'error' });
    const [, ending = 'html'] = /\.(\w+)$/.exec(path) ?? [];
    const type = ending === 'js' ? 'javascript' : ending;
    if (answer.headers.get('content-type')?.includes(type)) return answer;
    throw new TypeError(`${path} has the wrong content type.`);
  };
  return get('default').catch(() => get('reload'));
}

/** Of the other builds the one that started last stays: pages that are still open may need more of it. */
async function deleteUnusedBuilds(): Promise<void> {
  const inUse = [buildCacheName, ...(await findBuildsWith(lastStartMarker))];
  const old = (await caches.keys()).filter((name) => name.startsWith(buildCachePrefix) && !inUse.includes(name));
  await Promise.all(old.map((name) => caches.delete(name)));
}

/** The page may be older than this worker. */
async function markStartedBuild(script: string): Promise<void> {
  const [started] = await findBuildsWith(script);
  if (!started) return;
  for (const name of await findBuildsWith(lastStartMarker)) await (await caches.open(name)).delete(lastStartMarker);
  await (await caches.open(started)).put(lastStartMarker, new Response());
}

async function findBuildsWith(file: string): Promise<readonly string[]> {
  const names = (await caches.keys()).filter((name) => name.startsWith(buildCachePrefix));
  const found = await Promise.all(names.map((cacheName) => caches.match(file, { cacheName })));
  return names.filter((_, index) => found[index]);
}

/** The app starts as it is here, whatever the network does. */
async function cachedAppPageOrFetch(request: Request): Promise<Response> {
  return (await caches.match(appPagePath, { cacheName: buildCacheName })) ?? fetch(request);
}

/** Names of code change with its content, so that of other builds is still right. */
async function cachedCodeOrFetch(request: Request): Promise<Response> {
  return (await caches.match(request, { ignoreVary: true })) ?? fetch(request);
}
