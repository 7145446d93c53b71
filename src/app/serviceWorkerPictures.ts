import { assetCacheName, pictureCacheName, tileCacheName, tileUrlSuffix } from '../platform/pictureCache';

/** Caches the pictures, icons, fonts and map tiles that the shopper has seen. Part of the service worker. */

const maxAgeMs = 7 * 24 * 60 * 60 * 1000;
const maxPicturesPerCache = 300;
const storedAtHeader = 'kept-at';

/**
 * Hosts whose pictures can be displayed, but not read by scripts. These pictures aren't cached, because browsers count
 * each of them as several megabytes.
 */
const closedHosts = new Set<string>();

/**
 * Returns a picture from the cache, or fetches and caches it. If the cached picture is older than a week, fetches it
 * again, and returns the old one only if that fails. The app's own icons are returned from the cache whatever their
 * age.
 */
export async function getPicture(request: Request, event: Pick<ExtendableEvent, 'waitUntil'>): Promise<Response> {
  const cacheName = cacheNameFor(request.url);
  const pictures = await caches.open(cacheName);
  const cached = await pictures.match(request, { ignoreVary: true });
  if (cached && wasStoredRecently(cached)) return cached;
  const fetching = fetchAndStorePicture(request, pictures, event);
  if (!cached) return fetching;
  if (cacheName === assetCacheName) {
    // The app's own icons are updated in the background, so that the app never waits for them.
    event.waitUntil(fetching.catch(() => {}));
    return cached;
  }
  const response = await fetching.catch(() => undefined);
  return response && response.status < 400 ? response : cached;
}

async function fetchAndStorePicture(
  request: Request,
  pictures: Cache,
  event: Pick<ExtendableEvent, 'waitUntil'>,
): Promise<Response> {
  const response = await fetchPicture(request);
  const type = response.headers.get('content-type') ?? '';
  // The page gets the picture at once, and needn't wait until it is stored.
  if (response.status === 200 && /^(image|font)\//.test(type))
    event.waitUntil(storePicture(pictures, request, response.clone()));
  return response;
}

function cacheNameFor(url: string): string {
  const { origin, pathname } = new URL(url);
  if (url.endsWith(tileUrlSuffix)) return tileCacheName;
  return origin === location.origin && /^\/(assets|icons|trelliq_\w+)\//.test(pathname)
    ? assetCacheName
    : pictureCacheName;
}

/**
 * Requests the picture in a mode that lets scripts read it. If the host forbids that, requests it in the mode that only
 * allows displaying it.
 */
async function fetchPicture(request: Request): Promise<Response> {
  const { host } = new URL(request.url);
  if (!closedHosts.has(host)) {
    const readableRequest = new Request(request, { mode: 'cors', credentials: 'same-origin' });
    const response = await fetch(readableRequest).catch(() => undefined);
    if (response) return response;
  }
  const response = await fetch(request);
  closedHosts.add(host);
  return response;
}

async function storePicture(pictures: Cache, request: Request, response: Response): Promise<void> {
  const content = await response.blob();
  if (!(await containsPicture(content))) return;
  const headers = { 'content-type': response.headers.get('content-type') ?? '', [storedAtHeader]: String(Date.now()) };
  await pictures.put(request, new Response(content, { headers }));
  const oldestFirst = await pictures.keys();
  await Promise.all(oldestFirst.slice(0, -maxPicturesPerCache).map((key) => pictures.delete(key)));
}

/**
 * Whether the content is a picture. If a picture is missing, some hosts return an empty file or an HTML page with the
 * content type of a picture.
 */
async function containsPicture(content: Blob): Promise<boolean> {
  const start = (await content.slice(0, 100).text()).trim();
  const isTextOrEmpty = start === '' || start.startsWith('<') || start.startsWith('{');
  return !isTextOrEmpty || (await content.text()).includes('<svg');
}

/**
 * Does the same as `isRecent`. That function can't be imported, because the service worker would then load the app's
 * scripts.
 */
function wasStoredRecently({ headers }: Response): boolean {
  const age = Date.now() - Number(headers.get(storedAtHeader));
  return age >= 0 && age < maxAgeMs;
}
