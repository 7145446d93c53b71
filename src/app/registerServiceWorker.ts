import { startFilePattern } from '../platform/loadChunk';
import { checkForAppUpdate } from './appUpdates';
import type { StartMessage } from './serviceWorker';

/** Lets the app start without a network from now on, and as its newest version. */
export async function registerServiceWorker(): Promise<void> {
  const { serviceWorker } = navigator;
  if (import.meta.env.DEV) {
    // The built app may have run at the same address, and would hand out its old code.
    for (const registration of await serviceWorker.getRegistrations()) await registration.unregister();
    return;
  }
  // Without it the next start only takes longer.
  serviceWorker.addEventListener('controllerchange', () => compileStartScripts().catch(() => {}), { once: true });
  keepServiceWorkerAwake();
  await serviceWorker.register('/service-worker.js');
  // Without a network there is nothing to find.
  checkForAppUpdate().catch(() => {});
  const { active } = await serviceWorker.ready;
  const loaded = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  const pictures = loaded.filter(({ initiatorType }) => initiatorType === 'img' || initiatorType === 'css');
  const { src = '' } = document.querySelector<HTMLScriptElement>('script[src]') ?? {};
  active?.postMessage({ script: src, seen: pictures.map(({ name }) => name) } satisfies StartMessage);
}

/** A worker that nobody needs for 30 seconds falls asleep. In milliseconds. */
const wakeIntervalMs = 20_000;

/**
 * Older browsers ask the worker about each request, and one that the shopper sets off just before the page closes is lost
 * when the worker has to wake up for it. Newer ones lead it past the worker.
 */
function keepServiceWorkerAwake(): void {
  if ('workerRouterEvaluationStart' in PerformanceResourceTiming.prototype) return;
  const greet = () => {
    if (!document.hidden) navigator.serviceWorker.controller?.postMessage(undefined);
  };
  setInterval(greet, wakeIntervalMs);
  document.addEventListener('visibilitychange', greet);
}

/** So long a cheap phone may take to compile them, in milliseconds. */
const compileTimeoutMs = 10_000;

/**
 * Browsers keep compiled code from a script's second run on, and that run pays for it. A worker has it while nobody
 * waits, so that the next start doesn't.
 */
async function compileStartScripts(): Promise<void> {
  const list = await fetch('/files.json');
  const scripts = Object.keys(await list.json()).filter((file) => startFilePattern.test(file) && file.endsWith('.js'));
  // Away from a screen they end early.
  const code = scripts.map((script) => `import('${location.origin}${script}').catch(() => {});`).join('\n');
  const address = URL.createObjectURL(new Blob([code], { type: 'text/javascript' }));
  const worker = new Worker(address, { type: 'module' });
  setTimeout(() => {
    worker.terminate();
    URL.revokeObjectURL(address);
  }, compileTimeoutMs);
}
