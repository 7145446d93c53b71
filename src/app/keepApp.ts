import { hash } from '../records/values';

/** Lets the app start without a network from now on. */
export async function keepApp(): Promise<void> {
  const { serviceWorker } = navigator;
  if (import.meta.env.DEV) {
    // The built app may have run at the same address, and would hand out its old code.
    for (const registration of await serviceWorker.getRegistrations()) await registration.unregister();
    return;
  }
  const isFirstVisit = !serviceWorker.controller;
  // The newest app's page names its files. Each build has a worker of its own, which the browser knows by its address.
  const newest = await fetch('/', { cache: 'no-cache' });
  if (!newest.ok) return;
  const build = hash(await newest.text()).toString(36);
  await serviceWorker.register(`/service-worker.js?${build}`, { type: 'module' });
  if (!isFirstVisit) return;
  const { active } = await serviceWorker.ready;
  const loaded = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  const pictures = loaded.filter(({ initiatorType }) => initiatorType === 'img' || initiatorType === 'css');
  active?.postMessage(pictures.map(({ name }) => name));
}
