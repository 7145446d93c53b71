/*
 * Opens a page with a component whose code can't be loaded at first, once in the body and once in
 * the menu, then retries with the button in the error. The loader fails until the test sets
 * `isThere`.
 */
import { expect, test } from 'vitest';
import type { DrawnComponent } from '../engine/nodes/componentRegistry';
import { ChunkLoadError } from '../platform/loadChunk';
import { startApp } from './testing';

test.each<[what: string, place: string, page: (lost: object) => object]>([
  ['a component on a page', 'main', (lost) => ({ body: [{ type: 'column', parameters: { children: [lost] } }] })],
  ['the page’s menu', 'dialog', (drawer) => ({ body: [], drawer })],
])('%s whose code can’t be loaded shows an error in its place, and appears after a retry', async (_, place, page) => {
  // In the menu case, `rest` is `{ drawer }`; in the column case, it is empty.
  const { body, ...rest } = { body: [], ...page({ type: 'late', parameters: { text: 'Your cart' } }) };
  const home = { type: 'page', body: [{ type: 'text', parameters: { text: 'Bread' } }, ...body], ...rest };
  const app = await startApp('/home', { '/home': () => Response.json({ render: [home] }) });
  let isThere = false;
  app.components.addLazy(['late'], async () => {
    if (!isThere) throw new ChunkLoadError('No answer', async () => {});
    // Borrows the `text` component, so the parameter "Your cart" becomes visible after the retry.
    return { late: app.components.findLoaded('text') as DrawnComponent };
  });
  const find = (selector: string) => app.element.querySelector<HTMLElement>(selector);
  await expect.poll(() => find('main')?.textContent).toContain('Bread');
  // Does nothing if the page has no such button, so both cases can share this step.
  find('button[aria-haspopup=dialog]')?.click();
  // Searches afresh on each call for polling, and only inside `place`, so an error elsewhere
  // doesn't count.
  const again = () =>
    [...(find(place)?.querySelectorAll('button') ?? [])].find((button) => button.textContent === 'Reintentar');
  await expect.poll(again).toBeTruthy();
  expect(find('[role=status]')?.textContent).toContain('Revisa tu conexión de datos');
  expect(find('main')?.textContent).toContain('Bread');
  isThere = true;
  again()?.click();
  await expect.poll(() => find(place)?.textContent).toContain('Your cart');
  expect(again()).toBeUndefined();
  await app.close();
});
