/// <reference lib="webworker" />
import { isAppPage } from './serviceWorkerPages';
import { picture } from './serviceWorkerPictures';
import { openApp, showPush } from './serviceWorkerPush';

/*
 * Keeps the app itself and the pictures that the shopper has seen, so that both are there without a network, and takes
 * messages from the shop while the app is closed.
 * What the backend answers is not its business: the app has a cache of its own for that.
 */

declare const self: ServiceWorkerGlobalScope;

/** The page names its build in this script's address, so that each build has a worker and a cache of its own. */
const appCache = `app ${self.location.search}`;
/** Every address of the app is this one file. */
const shell = '/';
/** Drawn where there is no network, so it can't wait until it is needed. */
const offlinePicture = '/trelliq_zuvo/empty_states/empty_state_connection.svg';

/** Newer browsers take files from the cache without waking the worker, which takes a cheap phone its time. */
interface InstallEvent extends ExtendableEvent {
  addRoutes?(routes: readonly object[]): Promise<void>;
}

self.addEventListener('install', (event: InstallEvent) => {
  event.addRoutes?.([
    { condition: { urlPattern: { pathname: '/assets/*' } }, source: 'cache' },
    { condition: { urlPattern: { pathname: shell }, requestMode: 'navigate' }, source: { cacheName: appCache } },
  ]);
  event.waitUntil(keepApp().then(() => self.skipWaiting()));
});

self.addEventListener('activate', (event) => {
  event.waitUntil(dropOldCaches().then(() => self.clients.claim()));
});

self.addEventListener('fetch', (event) => {
  const { request } = event;
  if (request.method !== 'GET' || !isAppPage(request.url)) return;
  // Web pages that stand in a page of the app are none of its own.
  if (request.destination === 'document') event.respondWith(keptShell(request));
  else if (isPartOfApp(request)) event.respondWith(partOfApp(request, event));
  else if (request.destination === 'image') event.respondWith(picture(request, event));
});

/** The first page tells what it had loaded before this worker was there. */
self.addEventListener('message', (event) => {
  const addresses: readonly string[] = event.data;
  const requests = addresses.map((address) => new Request(address, { mode: 'no-cors' }));
  const kept = requests.map((request) => (isPartOfApp(request) ? partOfApp : picture)(request, event));
  event.waitUntil(Promise.allSettled(kept));
});

self.addEventListener('push', (event) => event.waitUntil(showPush(event.data?.text())));

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(openApp(event.notification.data));
});

interface BuiltFile {
  readonly file: string;
  readonly css?: readonly string[];
}

/** Also the parts that no page has needed yet: without a network they could not be loaded. All of them or none. */
async function keepApp(): Promise<void> {
  const list = await fetch('/files.json');
  const built: BuiltFile[] = Object.values(await list.json());
  const files = built.flatMap(({ file, css = [] }) => [file, ...css]).filter((file) => /\.(js|css)$/.test(file));
  const cache = await caches.open(appCache);
  await cache.addAll([shell, offlinePicture, ...new Set(files.map((file) => `/${file}`))]);
}

/** The build before this one stays: pages that are still open may need more of it. */
async function dropOldCaches(): Promise<void> {
  const oldestFirst = await caches.keys();
  const apps = oldestFirst.filter((name) => name.startsWith('app ')).slice(0, -2);
  await Promise.all(apps.map((name) => caches.delete(name)));
}

/** The app starts as it is here, whatever the network does. It looks for a newer one when the first page is there. */
async function keptShell(request: Request): Promise<Response> {
  return (await caches.match(shell, { cacheName: appCache })) ?? fetch(request);
}

async function partOfApp(request: Request, event: ExtendableEvent): Promise<Response> {
  // Names in this folder change with their content, so those of the build before are still right.
  const isNamedByContent = new URL(request.url).pathname.startsWith('/assets/');
  const kept = await caches.match(request, { ...(!isNamedByContent && { cacheName: appCache }), ignoreVary: true });
  if (kept) return kept;
  const answer = await fetch(request);
  if (answer.ok) event.waitUntil(keep(request, answer.clone()));
  return answer;
}

async function keep(request: Request, answer: Response): Promise<void> {
  const app = await caches.open(appCache);
  await app.put(request, answer);
}

function isPartOfApp({ url }: Request): boolean {
  const { origin, pathname } = new URL(url);
  return origin === self.location.origin && /^\/(assets|icons|trelliq_\w+)\//.test(pathname);
}
