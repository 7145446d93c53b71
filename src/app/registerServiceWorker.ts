import { startFilePattern } from '../platform/loadChunk';
import { updateServiceWorker } from './appUpdates';
import type { StartMessage } from './serviceWorker';

/**
 * Removes the service workers of built apps that have run at the URL of this development server before. These service
 * workers would return the code of old builds.
 */
export async function unregisterServiceWorkers(): Promise<void> {
  for (const registration of await navigator.serviceWorker.getRegistrations()) await registration.unregister();
}

/**
 * Registers the service worker, so that the app can start without a network and updates itself. When a new service
 * worker has taken over, the scripts for the next start are compiled in advance.
 */
export async function enableOfflineStartAndUpdates(): Promise<void> {
  const { serviceWorker } = navigator;
  // If the scripts can't be compiled in advance, the next start is only slower, so the error is ignored.
  const precompile = () => precompileStartScripts().catch(() => {});
  serviceWorker.addEventListener('controllerchange', precompile, { once: true });
  // Older browsers would lose a request that is sent just before the page closes.
  keepServiceWorkerAwake();
  await serviceWorker.register('/service-worker.js');
  // Without a network, the check for a new version fails. It is repeated at the next start.
  updateServiceWorker().catch(() => {});
  // The message tells the service worker which build has started, so that the files of this build aren't deleted.
  const { active } = await serviceWorker.ready;
  active?.postMessage(createStartMessage());
}

/**
 * Creates the message that tells the service worker which build has started and which pictures to cache. The service
 * worker then keeps the files of this build.
 */
function createStartMessage(): StartMessage {
  const { src = '' } = document.querySelector<HTMLScriptElement>('script[src]') ?? {};
  const loadedFiles = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  const pictures = loadedFiles.filter(({ initiatorType }) => initiatorType === 'img' || initiatorType === 'css');
  return { script: src, seen: pictures.map(({ name }) => name) };
}

/**
 * How often a page sends a message to the service worker. Browsers stop a service worker that has had nothing to do for
 * 30 seconds.
 */
const wakeIntervalMs = 20_000;

/**
 * Keeps the service worker running in older browsers, which send every request through it. If the service worker had to
 * start first, a request just before the page closes would be lost. Newer browsers send these requests directly.
 */
function keepServiceWorkerAwake(): void {
  if ('workerRouterEvaluationStart' in PerformanceResourceTiming.prototype) return;
  const sendMessage = () => {
    if (!document.hidden) navigator.serviceWorker.controller?.postMessage(undefined);
  };
  setInterval(sendMessage, wakeIntervalMs);
  document.addEventListener('visibilitychange', sendMessage);
}

/** How long to wait for the scripts to compile. This takes several seconds on a cheap phone. */
const compileTimeoutMs = 10_000;

/**
 * Runs the app's first scripts in a worker, so that the browser caches their compiled code. Browsers only cache the
 * code when a script runs for the second time. Without the worker, the browser would have to compile the scripts again
 * during the shopper's second visit.
 */
async function precompileStartScripts(): Promise<void> {
  const response = await fetch('/files.json');
  const files = Object.keys(await response.json());
  const scripts = files.filter((file) => startFilePattern.test(file) && file.endsWith('.js'));
  // The scripts may fail in the worker, because it has no document.
  const code = scripts.map((script) => `import('${location.origin}${script}').catch(() => {});`).join('\n');
  const url = URL.createObjectURL(new Blob([code], { type: 'text/javascript' }));
  const worker = new Worker(url, { type: 'module' });
  setTimeout(() => {
    worker.terminate();
    URL.revokeObjectURL(url);
  }, compileTimeoutMs);
}
