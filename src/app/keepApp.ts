import { hash } from '../records/values';

/** Lets the app start without a network from now on. */
export async function keepApp(): Promise<void> {
  const { serviceWorker } = navigator;
  if (import.meta.env.DEV) {
    // The built app may have run at the same address, and would hand out its old code.
    for (const registration of await serviceWorker.getRegistrations()) await registration.unregister();
    return;
  }
  const { controller } = serviceWorker;
  // The newest app's page names its files. Each build has a worker of its own, which the browser knows by its address.
  const newest = await fetch('/', { cache: 'no-cache' });
  if (!newest.ok) return;
  const build = hash(await newest.text()).toString(36);
  const address = `/service-worker.js?${build}`;
  if (controller?.scriptURL.endsWith(address)) return;
  // Without it the next start only takes longer.
  serviceWorker.addEventListener('controllerchange', () => compileStart().catch(() => {}), { once: true });
  await serviceWorker.register(address, { type: 'module' });
  if (controller) return;
  const { active } = await serviceWorker.ready;
  const loaded = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  const pictures = loaded.filter(({ initiatorType }) => initiatorType === 'img' || initiatorType === 'css');
  active?.postMessage(pictures.map(({ name }) => name));
}

/** The scripts of every start, as `vite.config.ts` names them. */
const first = /^assets\/(connection|opening|screen)-.*\.js$/;
/** So long a cheap phone may take to compile them, in milliseconds. */
const enough = 10_000;

/**
 * Browsers keep compiled code from a script's second run on, and that run pays for it. A worker has it while nobody
 * waits, so that the next start doesn't.
 */
async function compileStart(): Promise<void> {
  const list = await fetch('/files.json');
  const files: readonly { file: string }[] = Object.values(await list.json());
  const scripts = files.filter(({ file }) => first.test(file)).map(({ file }) => `${location.origin}/${file}`);
  // Away from a screen they end early.
  const code = scripts.map((script) => `import('${script}').catch(() => {});`).join('\n');
  const address = URL.createObjectURL(new Blob([code], { type: 'text/javascript' }));
  const worker = new Worker(address, { type: 'module' });
  setTimeout(() => {
    worker.terminate();
    URL.revokeObjectURL(address);
  }, enough);
}
