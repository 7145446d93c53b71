import { after, timeLimits } from './timeLimits';

/** A part of the app can't come: there is no network, or there has been a release since the app was opened. */
export class MissingCode extends Error {
  constructor(
    cause: unknown,
    /** Asks for it once more. Nothing does where only the newest app is sure to have all of its code. */
    readonly again: (() => Promise<unknown>) | undefined,
  ) {
    super(`A part of the app is missing: ${cause}`, { cause });
  }
}

/** The host has something else in the file's place. */
class Gone extends Error {}

/** The files of every start, as `vite.config.ts` names them. Without them there is no page that could wait for them. */
export const ofEveryStart = /^\/?assets\/(rolldown-runtime|start|opening|screen)-/;

const isKept = findOwnFile();

/**
 * From the second visit on the phone has kept all of the app, and there is nothing to wait for. Browsers look up which line
 * asks for it: outside of functions they would parse the whole file for that.
 */
async function findOwnFile(): Promise<unknown> {
  if (!globalThis.navigator?.serviceWorker?.controller) return undefined;
  return caches.match(import.meta.url, { ignoreVary: true }).catch(() => undefined);
}

/** Those that are there, and those on their way. */
const files = new Map<string, Promise<void>>();
const styles = new Map<string, Promise<void>>();

/**
 * Runs every `import()` of the built app, and is told which files that needs: `scripts/builtPage.ts` sees to it. Browsers up
 * to Chrome 150 never ask again for a file that an import could not get. So it begins when all of its files have come, and
 * finds them in the browser's cache.
 */
export async function load<T>(run: () => Promise<T>, needed: readonly string[] = []): Promise<T> {
  for (const file of needed) if (ofEveryStart.test(file) && !isStyle(file)) announce(file);
  try {
    const missing = (await isKept) ? [] : needed.filter((file) => !ofEveryStart.test(file));
    await waitedFor(Promise.all(missing.map((file) => once(files, file, get))));
    const part = run().catch((error) => {
      throw new Gone(error);
    });
    const [there] = await Promise.all([part, ...needed.filter(isStyle).map((file) => once(styles, file, wear))]);
    return there;
  } catch (error) {
    throw new MissingCode(error, error instanceof Gone ? undefined : () => load(run, needed));
  }
}

/** Tries until it has come: for what nobody taps on once more. */
export async function whenItComes<T>(get: () => Promise<T>): Promise<T> {
  for (let pause = 3000; ; pause = Math.min(2 * pause, 60_000)) {
    try {
      return await get();
    } catch (error) {
      if (!(error instanceof MissingCode && error.again)) throw error;
    }
    await Promise.race([after(pause), new Promise((resolve) => addEventListener('online', resolve, { once: true }))]);
  }
}

const late = new Set<Promise<unknown>>();
const watchers = new Set<() => void>();

/** Tells whether what it begins waits for code. What comes at once needs no sign: it would only flash. */
export function watchCode(begin: () => unknown, tell: (isLate: boolean) => void): void {
  const others = new Set(late);
  const step = begin();
  if (!(step instanceof Promise)) return;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = () => {
    clearTimeout(timer);
    timer = setTimeout(() => tell([...late].some((code) => !others.has(code))), 150);
  };
  const end = () => {
    watchers.delete(look);
    clearTimeout(timer);
    tell(false);
  };
  watchers.add(look);
  look();
  step.then(end, end);
}

async function waitedFor(code: Promise<unknown>): Promise<void> {
  const tellAll = () => {
    for (const look of watchers) look();
  };
  late.add(code);
  tellAll();
  try {
    await code;
  } finally {
    late.delete(code);
    tellAll();
  }
}

/** What has failed is not kept. */
function once(known: Map<string, Promise<void>>, file: string, begin: (file: string) => Promise<void>): Promise<void> {
  const running = known.get(file) ?? begin(file);
  known.set(file, running);
  running.catch(() => known.delete(file));
  return running;
}

/** The second try goes past the browser's cache, which may have kept what another network has answered. */
async function get(file: string): Promise<void> {
  try {
    await fetchWhole(file, 'default');
  } catch {
    await after(1000);
    await fetchWhole(file, 'reload');
  }
}

/** It ends when nothing more comes. */
async function fetchWhole(file: string, cache: RequestCache): Promise<void> {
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
    const type = isStyle(file) ? 'css' : 'javascript';
    if (!answer.ok || !answer.headers.get('content-type')?.includes(type)) throw new Gone(file);
    await answer.body?.pipeTo(new WritableStream({ write: goOn }));
  } finally {
    clearTimeout(timer);
  }
}

/** Only for what is asked for in this way browsers use the compiled code of a script that the service worker has kept. */
function announce(file: string): void {
  const href = `/${file}`;
  if (document.querySelector(`link[href="${href}"]`)) return;
  const rel = navigator.serviceWorker?.controller ? 'preload' : 'modulepreload';
  document.head.append(Object.assign(document.createElement('link'), { rel, as: 'script', crossOrigin: '', href }));
}

/** Ends when the page has the style sheet. */
function wear(file: string): Promise<void> {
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

function isStyle(file: string): boolean {
  return file.endsWith('.css');
}
