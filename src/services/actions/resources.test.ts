/*
 * Checks, on a fake clock, that a steady stream of reloads postpones the offline page instead of
 * requesting it once per reload.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { emptyResult } from '../../engine/actions/response';
import { testApp } from '../testing';
import { refreshRoutes } from './resources';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

test('loads the offline page only once when every response names a new version', async () => {
  const app = await testApp();
  app.device.store.write('offline_resource', '/offer');
  const { request } = app.network;
  // The configuration is left out, since its own response would otherwise ask for yet another
  // load.
  request.mockImplementation(async ({ url }) => {
    if (url !== 'backend:configuration') void refreshRoutes(app);
    return emptyResult;
  });
  const askedForPage = () => app.backendRequests().filter(({ url }) => url === 'backend:/offer').length;
  for (let seconds = 0; seconds < 20; seconds++) {
    await vi.advanceTimersByTimeAsync(1000);
    await request({ url: 'backend:/cart', method: 'get', parameters: {}, skipCache: true });
  }
  expect(askedForPage()).toBe(0);
  // The last load's 5-second delay ends within these 6 seconds. The offline page's response starts
  // another load, whose delay ends later.
  await vi.advanceTimersByTimeAsync(6000);
  expect(askedForPage()).toBe(1);
});
