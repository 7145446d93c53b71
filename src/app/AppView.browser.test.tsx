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

test('a menu whose code can’t come without a network leaves the page as it is, and opens later', async () => {
  const home = { type: 'page', body: [{ type: 'text', parameters: { text: 'Bread' } }], drawer: { type: 'menu' } };
  const app = await startApp('/home', { '/home': () => Response.json({ render: [home] }) });
  await app.components.load('text');
  const text = app.components.find('text') as DrawnComponent;
  const load = vi.fn().mockRejectedValueOnce(new Error('No network')).mockResolvedValue({ menu: text });
  app.components.addLater(['menu'], load);
  const menu = () => app.element.querySelector<HTMLElement>('button[aria-haspopup=dialog]');
  await expect.poll(menu).toBeTruthy();
  const offline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  menu()?.click();
  await expect.poll(() => app.element.querySelector('[role=status]')?.textContent).toContain('conexión');
  expect(app.element.querySelector('main')?.textContent).toBe('Bread');
  await expect.poll(() => app.element.querySelector('dialog')).toBeNull();
  offline.mockRestore();
  menu()?.click();
  await expect.poll(() => app.element.querySelector('dialog')).toBeTruthy();
  app.close();
});
