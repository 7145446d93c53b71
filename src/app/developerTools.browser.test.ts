/*
 * Opens a recorded response in the developer tools, edits it first into invalid and then into
 * valid JSON, and checks what appears on the screen. Afterwards it steers the app through a
 * `BroadcastChannel`.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startApp } from './testing';

const home = (text: string) => ({ render: [{ type: 'page', body: [{ type: 'text', parameters: { text } }] }] });

// The developer pages use components that no other test has loaded before.
const timeout = 180_000;

test('developers can inspect a response and change the page on the screen', { timeout }, async () => {
  vi.stubEnv('VITE_DEVELOPER_TOOLS', 'true');
  const app = await startApp('/', { '/home': () => Response.json(home('Today’s offers')) });
  await page.getByText('Tools').click();
  await page.getByRole('button', { name: 'Requests' }).click();
  await page.getByText('GET: /api/home').click();
  await page.getByText('Edit UI').click();
  const editor = page.getByRole('textbox').last();
  const text = JSON.stringify(home('Today’s offers'), null, 2);
  await expect.element(editor).toHaveValue(text);
  const apply = page.getByRole('button', { name: 'Apply UI' }).last();
  // The added quote ends the string early and leaves a second quote open, as in "Today’s
  // offers",". Parsing therefore fails.
  await editor.fill(text.replace('offers', 'offers",'));
  await apply.click();
  await expect.element(page.getByText('SyntaxError')).toBeVisible();
  await editor.fill(text.replace('offers', 'bargains'));
  await apply.click();
  await expect.element(page.getByText('Today’s bargains')).toBeVisible();

  const others = new BroadcastChannel('developer');
  // A message of an unknown form comes first. If it broke the listener, the navigation sent after
  // it would never arrive.
  others.postMessage('nonsense');
  others.postMessage({ type: 'navigation', action: '/cart' });
  await expect.poll(() => app.navigation.currentPage?.path).toBe('/cart');
  await others.close();
  await app.close();
});
