import { expect, test } from 'vitest';
import { itemCall } from '../engine/actions/call';
import type { DrawnComponent } from '../engine/nodes/registry';
import { MissingCode } from '../platform/code';
import { startApp } from './testing';

test('whoever waits for the code of a page that got lost reads so, and sees the page when it comes after all', async () => {
  const cart = { type: 'page', body: [{ type: 'late', parameters: { text: 'Your cart' } }] };
  const app = await startApp('/home', { '/cart': () => Response.json({ render: [cart] }) });
  await app.components.load('text');
  let come = () => {};
  let isThere = false;
  const coming = new Promise<void>((resolve) => {
    come = () => {
      isThere = true;
      resolve();
    };
  });
  app.components.addLater(['late'], async () => {
    if (!isThere) throw new MissingCode('No answer', () => coming);
    return { late: app.components.find('text') as DrawnComponent };
  });
  void app.pages.top?.run(itemCall({ action: '/cart', type: 'navigation', parameters: {} }, app.engine.states));
  await expect.poll(() => app.element.textContent).toContain('Revisa tu conexión de datos');
  come();
  await expect.poll(() => app.element.textContent).toBe('Your cart');
  await app.close();
});

test('a menu whose code can’t come leaves the page as it is; when it is gone for good the page says so', async () => {
  const home = { type: 'page', body: [{ type: 'text', parameters: { text: 'Bread' } }], drawer: { type: 'menu' } };
  const app = await startApp('/home', { '/home': () => Response.json({ render: [home] }) });
  await app.components.load('text');
  let failure = new MissingCode('No answer', () => new Promise(() => {}));
  app.components.addLater(['menu'], () => Promise.reject(failure));
  const menu = () => app.element.querySelector<HTMLElement>('button[aria-haspopup=dialog]');
  await expect.poll(menu).toBeTruthy();
  menu()?.click();
  await expect.poll(() => app.element.querySelector('[role=status]')?.textContent).toContain('Revisa tu conexión');
  await expect.poll(() => app.element.querySelector('dialog')).toBeNull();
  expect(app.element.querySelector('main')?.textContent).toBe('Bread');
  failure = new MissingCode('There has been a release', undefined);
  menu()?.click();
  await expect.poll(() => app.element.querySelector('main')?.textContent).toContain('Reintentar');
  await app.close();
});
