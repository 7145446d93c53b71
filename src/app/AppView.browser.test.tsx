import { expect, test, vi } from 'vitest';
import { itemCall } from '../engine/actions/call';
import type { DrawnComponent } from '../engine/nodes/registry';
import { startApp } from './testing';

test('whoever waits long for the code of a page reads so, and sees the page when it comes after all', async () => {
  const cart = { type: 'page', body: [{ type: 'late', parameters: { text: 'Your cart' } }] };
  const app = await startApp('/home', { '/cart': () => Response.json({ render: [cart] }) });
  await app.components.load('text');
  let come = () => {};
  const load = vi.fn(async () => {
    await new Promise<void>((resolve) => {
      come = resolve;
    });
    return { late: app.components.find('text') as DrawnComponent };
  });
  app.components.addLater(['late'], load);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  void app.pages.top?.run(itemCall({ action: '/cart', type: 'navigation', parameters: {} }, app.engine.states));
  await expect.poll(() => load).toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(20_000);
  await expect.poll(() => app.element.textContent).toContain('Revisa tu conexión de datos');
  come();
  await expect.poll(() => app.element.textContent).toBe('Your cart');
  vi.useRealTimers();
  app.close();
});
