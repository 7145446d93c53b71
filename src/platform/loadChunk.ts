import { delay, timeLimits } from './timeLimits';

/** A part of the app's code could not be loaded: there is no network, or the files were deleted by a new release. */
export class ChunkLoadError extends Error {
  constructor(
    cause: unknown,
    /** Tries to load the code again. Undefined if a retry can't help, because only a reload gets the latest release. */
    readonly retry: (() => Promise<unknown>) | undefined,
  ) {
    super(`A part of the app is missing: ${cause}`, { cause });
  }
}

/** Only a reload can help: the server no longer has the file, or the browser can't repeat an import that has failed. */
class ReloadNeededError extends Error {}

/** Files that every start of the app loads, by their names in `vite.config.ts`. */
export const startFilePattern = /^\/?assets\/(rolldown-runtime|start|opening|screen)-/;

const isCachedByServiceWorker = findOwnFile();

/**
 * From the second visit on, the service worker has cached all files, so there is no need to fetch them before the
 * import. Keep this in a function: if top-level code makes a request, Chrome parses the whole file again to find the
 * line that made the request.
 */
async function findOwnFile(): Promise<unknown> {
  if (!globalThis.navigator?.serviceWorker?.controller) return undefined;
  return caches.match(import.meta.url, { ignoreVary: true }).catch(() => undefined);
}

/** Requests that are running or have succeeded, by file. */
const fileRequests = new Map<string, Promise<void>>();
const styleRequests = new Map<string, Promise<void>>();

/**
 * Runs each `import()` of the built app; `scripts/builtPage.ts` inserts the call. In Chrome up to version 150, an
 * import that failed can't be repeated. So all needed files are fetched first, and the import finds them in the
 * browser's cache.
 */
export async function loadChunk<T>(importChunk: () => Promise<T>, neededFiles: readonly string[] = []): Promise<T> {
  const startFiles = neededFiles.filter((file) => startFilePattern.test(file));
  for (const file of startFiles) if (!isStyleSheet(file)) preload(file);
  try {
    await fetchUnlessCached(neededFiles.filter((file) => !startFiles.includes(file)));
    const importing = importChunk().catch((error) => {
      throw new ReloadNeededError(error);
    });
    const styleSheets = neededFiles.filter(isStyleSheet);
    const addingStyles = styleSheets.map((file) => shareRequest(styleRequests, file, addStyleSheet));
    const [chunk] = await Promise.all([importing, ...addingStyles]);
    return chunk;
  } catch (error) {
    const canRetry = !(error instanceof ReloadNeededError);
    throw new ChunkLoadError(error, canRetry ? () => loadChunk(importChunk, neededFiles) : undefined);
  }
}

/** Fetches files into the browser's cache, unless the service worker has them. */
async function fetchUnlessCached(files: readonly string[]): Promise<void> {
  if (await isCachedByServiceWorker) return;
  await trackLoading(Promise.all(files.map((file) => shareRequest(fileRequests, file, fetchWithRetry))));
}

/**
 * Loads code in the background, and retries until it succeeds. Use this for code that isn't loaded by a tap: after a
 * failed tap, the shopper can simply tap again.
 */
export async function retryUntilCodeLoaded<T>(load: () => Promise<T>): Promise<T> {
  for (let pause = 3000; ; pause = Math.min(2 * pause, 60_000)) {
    try {
      return await load();
    } catch (error) {
      if (!(error instanceof ChunkLoadError && error.retry)) throw error;
    }
    await Promise.race([delay(pause), new Promise((resolve) => addEventListener('online', resolve, { once: true }))]);
  }
}

const loadingChunks = new Set<Promise<unknown>>();
/** Called when a chunk begins or ends to load. */
const loadingListeners = new Set<() => void>();

/** Shorter waits for code are not reported, because a loading indicator would only flash. */
const lateAfterMs = 150;

/**
 * Runs a function, and tells `onChange` whether the function is waiting for a code chunk to load. At the end, `onChange`
 * always gets false, even if nothing was late.
 */
export function watchChunkLoading(run: () => unknown, onChange: (isLate: boolean) => void): void {
  // Chunks that were already loading belong to other functions.
  const otherChunks = new Set(loadingChunks);
  const result = run();
  if (!(result instanceof Promise)) return;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const reportLater = () => {
    clearTimeout(timer);
    timer = setTimeout(() => onChange([...loadingChunks].some((chunk) => !otherChunks.has(chunk))), lateAfterMs);
  };
  const stop = () => {
    loadingListeners.delete(reportLater);
    clearTimeout(timer);
    onChange(false);
  };
  loadingListeners.add(reportLater);
  reportLater();
  result.then(stop, stop);
}

/** Lists the chunk in `loadingChunks` until it has loaded. */
async function trackLoading(chunk: Promise<unknown>): Promise<void> {
  const notifyListeners = () => {
    for (const listener of loadingListeners) listener();
  };
  loadingChunks.add(chunk);
  notifyListeners();
  try {
    await chunk;
  } finally {
    loadingChunks.delete(chunk);
    notifyListeners();
  }
}

/** Returns the earlier request for this file, or starts one. A failed request is forgotten, so that it can be repeated. */
function shareRequest(
  requests: Map<string, Promise<void>>,
  file: string,
  startRequest: (file: string) => Promise<void>,
): Promise<void> {
  const request = requests.get(file) ?? startRequest(file);
  requests.set(file, request);
  request.catch(() => requests.delete(file));
  return request;
}

/** The second attempt bypasses the browser's cache, which may contain the login page of a public network. */
async function fetchWithRetry(file: string): Promise<void> {
  try {
    await fetchCompletely(file, 'default');
  } catch {
    await delay(1000);
    await fetchCompletely(file, 'reload');
  }
}

/** Fetches a whole file. Fails when no data arrives for a while. */
async function fetchCompletely(file: string, cache: RequestCache): Promise<void> {
  const timeout = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const restartTimer = () => {
    clearTimeout(timer);
    timer = setTimeout(() => timeout.abort(), timeLimits.code);
  };
  restartTimer();
  try {
    const response = await fetch(`/${file}`, { cache, signal: timeout.signal });
    if (response.status >= 500) throw new Error(`The response has the status ${response.status}.`);
    const type = isStyleSheet(file) ? 'css' : 'javascript';
    if (!response.ok || !response.headers.get('content-type')?.includes(type)) throw new ReloadNeededError(file);
    await response.body?.pipeTo(new WritableStream({ write: restartTimer }));
  } finally {
    clearTimeout(timer);
  }
}

/** The service worker stores compiled code, but browsers only use it for scripts that are requested by a `<link>`. */
function preload(file: string): void {
  const href = `/${file}`;
  if (document.querySelector(`link[href="${href}"]`)) return;
  const rel = navigator.serviceWorker?.controller ? 'preload' : 'modulepreload';
  document.head.append(Object.assign(document.createElement('link'), { rel, as: 'script', crossOrigin: '', href }));
}

/** Adds the style sheet to the page. Resolves when it has loaded. */
function addStyleSheet(file: string): Promise<void> {
  const href = `/${file}`;
  // `index.html` links to some style sheets itself.
  if (document.querySelector(`link[href="${href}"]`)) return Promise.resolve();
  const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href });
  document.head.append(link);
  return new Promise((resolve, reject) => {
    link.onload = () => resolve();
    link.onerror = () => {
      link.remove();
      reject(new Error(`${file} could not be loaded.`));
    };
  });
}

function isStyleSheet(file: string): boolean {
  return file.endsWith('.css');
}
