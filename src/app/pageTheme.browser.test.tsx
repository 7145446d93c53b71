/*
 * Checks which theme a page is drawn in, first through a small component that prints the result of
 * `usePageTheme`, and then in a whole app through a CSS variable. The tests put theme documents
 * into the device's storage and wait until the page shows them. The theme module keeps parsed and
 * missing themes for as long as it is loaded, so the tests share them, and a theme name that was
 * once reported missing isn't searched for in the configuration again.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { AppServices } from '../services/appServices';
import type { ThemeReference } from '../services/navigation/navigation';
import { testApp } from '../services/testing';
import { usePageTheme } from './pageTheme';
import { startApp } from './testing';
// Pages load this module when they need it. It is imported here, so that the tests don't have to wait for it.
import '../design/themeDocument';

let root: Root;
let element: HTMLElement;
beforeEach(() => {
  element = document.createElement('div');
  root = createRoot(element);
});
// Unmounting also ends the subscription to the stored themes, so that a later test doesn't update
// this page.
afterEach(() => root.unmount());

function ThemeName({ app, theme }: { app: AppServices; theme?: Partial<ThemeReference> | undefined }) {
  const { name, mode } = usePageTheme(app, theme);
  return `${name}, ${mode}`;
}

const sale = new Map([['sale', { name: 'Sale', mode: 'dark' }]]);

// Modes are compared exactly. "Dark" isn't a known name, so the page falls back to the light mode
// of the browser.
test.each<[Partial<ThemeReference> | undefined, string]>([
  [undefined, 'Pavo V1, light'],
  [{ name: 'pavov1', mode: 'dark' }, 'Pavo V1, dark'],
  [{ mode: 'Dark' }, 'Pavo V1, light'],
  // A stored theme keeps its own mode.
  [{ name: 'sale', mode: 'light' }, 'Sale, dark'],
])('a page with the theme %j is drawn in %s', async (theme, expected) => {
  const app = await testApp();
  await app.device.documents.themes.put(sale);
  root.render(<ThemeName app={app} theme={theme} />);
  await expect.poll(() => element.textContent).toBe(expected);
  // Built-in and stored themes are found without loading the configuration again.
  expect(app.backendRequests()).toEqual([]);
});

test('a missing theme is found after the app has loaded its configuration again', async () => {
  const app = await testApp();
  // Must be read before it is replaced. Afterwards, the mock would return the new function, which
  // would call itself.
  const answer = app.network.request.getMockImplementation();
  app.network.request.mockImplementation(async (call) => {
    await app.device.documents.themes.put(sale);
    return answer?.(call) as never;
  });
  root.render(<ThemeName app={app} theme={{ name: 'sale' }} />);
  await expect.poll(() => element.textContent).toBe('Sale, dark');
});

test('an open page changes when the backend changes its theme', async () => {
  const app = await testApp();
  const { themes } = app.device.documents;
  await themes.put(sale);
  root.render(<ThemeName app={app} theme={{ name: 'sale' }} />);
  await expect.poll(() => element.textContent).toBe('Sale, dark');
  // The document differs from the one parsed before, so it is read again. An equal document would
  // return the same theme object, and nothing would be drawn again.
  await themes.put(new Map([['sale', { name: 'Sale', mode: 'light' }]]));
  await expect.poll(() => element.textContent).toBe('Sale, light');
});

// In the first row the theme is stored, but its mode "Dark" makes it unreadable. In the second,
// "sail" isn't stored, so the configuration is loaded again before the error is reported.
test.each([
  ['can’t be read', 'sale'],
  ['the backend has not sent', 'sail'],
])('a theme that %s is reported, and the page keeps the built-in theme', async (_, name) => {
  const app = await testApp();
  await app.device.documents.themes.put(new Map([['sale', { name: 'Sale', mode: 'Dark' }]]));
  root.render(<ThemeName app={app} theme={{ name }} />);
  await expect.poll(() => app.report).toHaveBeenCalledOnce();
  expect(element.textContent).toBe('Pavo V1, light');
});

test('a new page opens in the current theme, and drops it when its response names no theme', async () => {
  let answer = (_: Response) => {};
  // The response for the product page, which the test sends later.
  const product = new Promise<Response>((resolve) => {
    // The executor runs at once, so `answer` already resolves the product's response when the app
    // starts.
    answer = resolve;
  });
  const home = { render: [{ type: 'page', body: [] }], action: { themeName: 'purple' } };
  const app = await startApp('/', {
    '/home': () => Response.json(home),
    '/product': () => product,
  });
  const purple = { name: 'purple', tokens: { modes: { light: { qxColorNeutral0: '#800080' } } } };
  // The home page may have looked for the theme in vain by now. Its subscription to the stored
  // themes then loads it.
  await app.device.documents.themes.put(new Map([['purple', purple]]));
  const backgroundOfTopPage = () => {
    // The last section belongs to the page on top.
    const layers = app.element.querySelectorAll('section');
    return getComputedStyle(layers[layers.length - 1] as Element).getPropertyValue('--qx-color-neutral-0');
  };
  await expect.poll(backgroundOfTopPage).toContain('800080');

  // Collects each distinct background while the page opens. The observer runs after every batch of
  // changes and before the browser paints, so even a short flash of another theme would add a
  // second entry.
  const backgrounds = new Set<string>();
  const watch = new MutationObserver(() => backgrounds.add(backgroundOfTopPage()));
  watch.observe(app.element, { childList: true, subtree: true, attributes: true });
  app.navigation.openPageUnlessJustOpened({ path: '/product', address: '/product', parameters: {} });
  await expect.poll(() => app.element.querySelectorAll('section').length).toBe(2);
  await expect.poll(() => app.element.querySelector('[data-state="entering"]')).toBeNull();
  // The product's response is still pending, so this is the theme that the new page has taken over
  // from the home page.
  expect([...backgrounds]).toEqual([backgroundOfTopPage()]);
  expect(backgroundOfTopPage()).toContain('800080');

  // This response has no `themeName`, unlike the one for the home page, so the page has to give up
  // purple.
  answer(Response.json({ render: [{ type: 'page', body: [] }] }));
  await expect.poll(backgroundOfTopPage).not.toContain('800080');
  watch.disconnect();
  await app.close();
});
