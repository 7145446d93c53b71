import { delay, timeLimits } from './timeLimits';

/** A part of the app can't come: there is no network, or there has been a release since the app was opened. */
export class ChunkLoadError extends Error {
  constructor(
    cause: unknown,
    /** Asks for it once more. Nothing does where only the newest app is sure to have all of its code. */
    readonly retry: (() => Promise<unknown>) | undefined,
  ) {
    super(`A part of the app is missing: ${cause}`, { cause });
  }
}

/** The host has something else in the file's place. */
class MissingFileError extends Error {}

/** The files of every start, as `vite.config.ts` names them. Without them there is no page that could wait for them. */
export const startFilePattern = /^\/?assets\/(rolldown-runtime|start|opening|screen)-/;

const isCachedByServiceWorker = findOwnFile();

/**
 * From the second visit on the phone has kept all of the app, and there is nothing to wait for. Browsers look up which line
 * asks for it: outside of functions they would parse the whole file for that.
 */
async function findOwnFile(): Promise<unknown> {
  if (!globalThis.navigator?.serviceWorker?.controller) return undefined;
  return caches.match(import.meta.url, { ignoreVary: true }).catch(() => undefined);
}

/** Those that are there, and those on their way. */
const scriptRequests = new Map<string, Promise<void>>();
const styleRequests = new Map<string, Promise<void>>();

/**
 * Runs every `import()` of the built app, and is told which files that needs: `scripts/builtPage.ts` sees to it. Browsers up
 * to Chrome 150 never ask again for a file that an import could not get. So it begins when all of its files have come, and
 * finds them in the browser's cache.
 */
export async function loadChunk<T>(importChunk: () => Promise<T>, neededFiles: readonly string[] = []): Promise<T> {
  for (const file of neededFiles) if (startFilePattern.test(file) && !isStyleSheet(file)) preload(file);
  try {
    const missing = (await isCachedByServiceWorker) ? [] : neededFiles.filter((file) => !startFilePattern.test(file));
    await trackLoading(Promise.all(missing.map((file) => shareRequest(scriptRequests, file, fetchWithRetry))));
    const part = importChunk().catch((error) => {
      throw new MissingFileError(error);
    });
    const [there] = await Promise.all([
      part,
      ...neededFiles.filter(isStyleSheet).map((file) => shareRequest(styleRequests, file, addStyleSheet)),
    ]);
    return there;
  } catch (error) {
    throw new ChunkLoadError(
      error,
      error instanceof MissingFileError ? undefined : () => loadChunk(importChunk, neededFiles),
    );
  }
}

/** Tries until it has come: for what nobody taps on once more. */
export async function retryUntilLoaded<T>(load: () => Promise<T>): Promise<T> {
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
const loadingListeners = new Set<() => void>();

/** Tells whether what it begins waits for code. What comes at once needs no sign: it would only flash. */
export function watchChunkLoading(run: () => unknown, onChange: (isLate: boolean) => void): void {
  const others = new Set(loadingChunks);
  const step = run();
  if (!(step instanceof Promise)) return;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = () => {
    clearTimeout(timer);
    timer = setTimeout(() => onChange([...loadingChunks].some((code) => !others.has(code))), 150);
  };
  const end = () => {
    loadingListeners.delete(look);
    clearTimeout(timer);
    onChange(false);
  };
  loadingListeners.add(look);
  look();
  step.then(end, end);
}

async function trackLoading(code: Promise<unknown>): Promise<void> {
  const tellAll = () => {
    for (const look of loadingListeners) look();
  };
  loadingChunks.add(code);
  tellAll();
  try {
    await code;
  } finally {
    loadingChunks.delete(code);
    tellAll();
  }
}

/** What has failed is not kept. */
function shareRequest(
  known: Map<string, Promise<void>>,
  file: string,
  begin: (file: string) => Promise<void>,
): Promise<void> {
  const running = known.get(file) ?? begin(file);
  known.set(file, running);
  running.catch(() => known.delete(file));
  return running;
}

/** The second try goes past the browser's cache, which may have kept what another network has answered. */
async function fetchWithRetry(file: string): Promise<void> {
  try {
    await fetchCompletely(file, 'default');
  } catch {
    await delay(1000);
    await fetchCompletely(file, 'reload');
  }
}

/** It ends when nothing more comes. */
async function fetchCompletely(file: string, cache: RequestCache): Promise<void> {
  const limit = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const goOn = () => {
    clearTimeout(timer);
    timer = setTimeout(() => limit.abort(), timeLimits.code);
  };
  goOn();
  try {
    const answer = await fetch(`/${file}`, { cache, signal: limit.signal });
    if (answer.status >= 500) throw new Error(`The response has the status ${answer.status}.`);
    const type = isStyleSheet(file) ? 'css' : 'javascript';
    if (!answer.ok || !answer.headers.get('content-type')?.includes(type)) throw new MissingFileError(file);
    await answer.body?.pipeTo(new WritableStream({ write: goOn }));
  } finally {
    clearTimeout(timer);
  }
}

/** Only for what is asked for in this way browsers use the compiled code of a script that the service worker has kept. */
function preload(file: string): void {
  const href = `/${file}`;
  if (document.querySelector(`link[href="${href}"]`)) return;
  const rel = navigator.serviceWorker?.controller ? 'preload' : 'modulepreload';
  document.head.append(Object.assign(document.createElement('link'), { rel, as: 'script', crossOrigin: '', href }));
}

/** Ends when the page has the style sheet. */
function addStyleSheet(file: string): Promise<void> {
  const href = `/${file}`;
  // Some are there from the beginning.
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
