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

/**
 * An error that only a reload of the app can solve: the server no longer has the file, or the browser can't repeat an
 * `import()` that has failed.
 */
class ReloadNeededError extends Error {}

/**
 * Matches the files that are always loaded at startup. `vite.config.ts` defines the chunks "start", "opening" and
 * "screen".
 */
export const startFilePattern = /^\/?assets\/(rolldown-runtime|start|opening|screen)-/;

const isCachedByServiceWorker = findOwnScriptInServiceWorkerCache();

/**
 * Looks for this script in the cache of the service worker. If the script is there, all other files are there, too, and
 * the app needn't fetch them before an import. This code must stay in a function: if top-level code makes a request,
 * Chrome parses the whole script again to find the line that made the request.
 */
async function findOwnScriptInServiceWorkerCache(): Promise<unknown> {
  if (!globalThis.navigator?.serviceWorker?.controller) return undefined;
  return caches.match(import.meta.url, { ignoreVary: true }).catch(() => undefined);
}

/** Requests that are running or have succeeded, by file. */
const fileRequests = new Map<string, Promise<void>>();
const styleRequests = new Map<string, Promise<void>>();

/**
 * Loads a part of the app's code. In the built app, each `import()` runs through this function, because
 * `scripts/builtPage.ts` inserts a call. In Chrome up to version 150, an `import()` that has failed can't be repeated.
 * So all needed files are fetched first, and the `import()` finds them in the browser's cache.
 */
export async function loadChunk<T>(importChunk: () => Promise<T>, neededFiles: readonly string[] = []): Promise<T> {
  try {
    await fetchFiles(neededFiles);
    const [chunk] = await Promise.all([importOnce(importChunk), ...addStyleSheets(neededFiles)]);
    return chunk;
  } catch (error) {
    const canRetry = !(error instanceof ReloadNeededError);
    throw new ChunkLoadError(error, canRetry ? () => loadChunk(importChunk, neededFiles) : undefined);
  }
}

/** Imports a chunk. If that fails, only a reload of the app helps, because the browser may not repeat the import. */
function importOnce<T>(importChunk: () => Promise<T>): Promise<T> {
  return importChunk().catch((error) => {
    throw new ReloadNeededError(error);
  });
}

function addStyleSheets(files: readonly string[]): readonly Promise<void>[] {
  return files.filter(isStyleSheet).map((file) => findOrStartRequest(styleRequests, file, addStyleSheet));
}

/**
 * Fetches files into the browser's cache, unless the service worker has them. Starts to load the startup files, but
 * doesn't wait for them, so that the first page appears sooner. Waiting wouldn't help if one of them failed, because
 * the app can't offer a retry before the first page is shown.
 */
async function fetchFiles(files: readonly string[]): Promise<void> {
  for (const file of files) if (startFilePattern.test(file) && !isStyleSheet(file)) preloadScript(file);
  if (await isCachedByServiceWorker) return;
  const laterFiles = files.filter((file) => !startFilePattern.test(file));
  await addLoadingChunk(Promise.all(laterFiles.map((file) => findOrStartRequest(fileRequests, file, fetchWithRetry))));
}

/** The first retry waits for `firstRetryPauseMs`. Each further pause is twice as long, up to `maxRetryPauseMs`. */
const firstRetryPauseMs = 3000;
const maxRetryPauseMs = 60_000;

/**
 * Loads code in the background, and retries as long as the download fails. Any other error is thrown at once. Use this
 * for code that isn't loaded by a tap: after a failed tap, the shopper can simply tap again. If the first attempt is
 * already running, pass it as `firstAttempt`.
 */
export async function retryWhileCodeFailsToLoad<T>(load: () => Promise<T>, firstAttempt = load()): Promise<T> {
  let attempt = firstAttempt;
  let pauseMs = firstRetryPauseMs;
  while (true) {
    try {
      return await attempt;
    } catch (error) {
      if (!(error instanceof ChunkLoadError && error.retry)) throw error;
    }
    await waitUntilOnlineOrTimeout(pauseMs);
    pauseMs = Math.min(2 * pauseMs, maxRetryPauseMs);
    attempt = load();
  }
}

/** Resolves when the phone reports that it is online again, but at the latest after `timeoutMs`. */
async function waitUntilOnlineOrTimeout(timeoutMs: number): Promise<void> {
  const waiting = new AbortController();
  const { signal } = waiting;
  await Promise.race([delay(timeoutMs), new Promise((resolve) => addEventListener('online', resolve, { signal }))]);
  // Removes the listener.
  waiting.abort();
}

const loadingChunks = new Set<Promise<unknown>>();
/** Functions to call when `loadingChunks` has changed and then stayed the same for `reportDelayMs`. */
const loadingListeners = new Set<() => void>();
/** A code chunk that loads faster than this isn't reported, because the loading indicator would only flash. */
const reportDelayMs = 150;
let reportTimer: ReturnType<typeof setTimeout> | undefined;

/**
 * Runs an asynchronous function for a control with a loading indicator. `onChange` gets true while the function waits
 * for a code chunk, and false when the chunk has loaded or the function has ended.
 *
 * An `import()` doesn't tell who has called it, so all chunks that begin to load after the start of the function count
 * as its own. If another part of the app loads code at the same time, the indicator may turn a little longer, but never
 * longer than the function runs.
 */
export function watchChunkLoading(run: () => unknown, onChange: (isLoading: boolean) => void): void {
  const earlierChunks = new Set(loadingChunks);
  const result = run();
  if (!(result instanceof Promise)) return;
  const report = () => onChange([...loadingChunks].some((chunk) => !earlierChunks.has(chunk)));
  // `run` may have begun to load a chunk already. This listener still hears of it, because listeners are only called
  // after `reportDelayMs`.
  loadingListeners.add(report);
  const stop = () => {
    loadingListeners.delete(report);
    onChange(false);
  };
  // Actions report their own errors, so a failure only ends the loading here.
  result.then(stop, stop);
}

/** Lists the chunk in `loadingChunks` until it has loaded. */
async function addLoadingChunk(chunk: Promise<unknown>): Promise<void> {
  loadingChunks.add(chunk);
  notifyListenersLater();
  try {
    await chunk;
  } finally {
    loadingChunks.delete(chunk);
    notifyListenersLater();
  }
}

function notifyListenersLater(): void {
  clearTimeout(reportTimer);
  reportTimer = setTimeout(() => {
    for (const listener of loadingListeners) listener();
  }, reportDelayMs);
}

/** Returns the request for this file, or starts one. A failed request is removed, so that it can be repeated. */
function findOrStartRequest(
  requests: Map<string, Promise<void>>,
  file: string,
  startRequest: (file: string) => Promise<void>,
): Promise<void> {
  const request = requests.get(file) ?? startRequest(file);
  requests.set(file, request);
  request.catch(() => requests.delete(file));
  return request;
}

/**
 * Fetches a file, and tries a second time if that fails. The second attempt ignores the browser's cache, which may
 * contain the login page of a public network instead of the file.
 */
async function fetchWithRetry(file: string): Promise<void> {
  try {
    await fetchCompletely(file, 'default');
  } catch {
    await delay(1000);
    await fetchCompletely(file, 'reload');
  }
}

/** Fetches a whole file, so that the import finds it in the browser's cache. Fails when no data arrives for a while. */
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
    // After an error of the server, a later attempt may succeed. Other wrong responses mean that the file is gone.
    if (response.status >= 500) throw new Error(`The response has the status ${response.status}.`);
    const type = isStyleSheet(file) ? 'css' : 'javascript';
    if (!response.ok || !response.headers.get('content-type')?.includes(type)) throw new ReloadNeededError(file);
    // The browser only caches the file if its content is read to the end.
    await response.body?.pipeTo(new WritableStream({ write: restartTimer }));
  } finally {
    clearTimeout(timer);
  }
}

/**
 * Starts loading a script. If the service worker has the script, use `rel="preload"`: browsers don't reuse the compiled
 * code of a script that was loaded with `modulepreload`.
 */
function preloadScript(file: string): void {
  const href = `/${file}`;
  if (document.querySelector(`link[href="${href}"]`)) return;
  const rel = navigator.serviceWorker?.controller ? 'preload' : 'modulepreload';
  document.head.append(Object.assign(document.createElement('link'), { rel, as: 'script', crossOrigin: '', href }));
}

/** Adds the style sheet to the page. Resolves when it has loaded. */
function addStyleSheet(file: string): Promise<void> {
  const href = `/${file}`;
  // Some style sheets are already linked in `index.html`.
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
