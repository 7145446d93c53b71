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

test('a menu whose code can’t come leaves the page as it is; when it is gone for good the page says so', async () => {
  const home = { type: 'page', body: [{ type: 'text', parameters: { text: 'Bread' } }], drawer: { type: 'menu' } };
  const app = await startApp('/home', { '/home': () => Response.json({ render: [home] }) });
  await app.components.load('text');
  app.components.addLater(['menu'], () => Promise.reject(new Error('No answer')));
  const menu = () => app.element.querySelector<HTMLElement>('button[aria-haspopup=dialog]');
  await expect.poll(menu).toBeTruthy();
  menu()?.click();
  await expect.poll(() => app.element.querySelector('[role=status]')?.textContent).toContain('Revisa tu conexión');
  await expect.poll(() => app.element.querySelector('dialog')).toBeNull();
  expect(app.element.querySelector('main')?.textContent).toBe('Bread');
  menu()?.click();
  await expect.poll(() => app.element.querySelector('main')?.textContent).toContain('Reintentar');
  app.close();
});
