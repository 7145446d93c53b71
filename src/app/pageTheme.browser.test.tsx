import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { AppParts } from '../services/actions/handler';
import type { ThemeReference } from '../services/navigation/navigation';
import { testApp } from '../services/testing';
import { usePageTheme } from './pageTheme';
// The page loads it when it needs it; here it must not take its time.
import '../design/themeDocument';

let root: Root;
let element: HTMLElement;
beforeEach(() => {
  element = document.createElement('div');
  root = createRoot(element);
});
afterEach(() => root.unmount());

function Worn({ app, theme }: { app: AppParts; theme?: Partial<ThemeReference> | undefined }) {
  const { name, mode } = usePageTheme(app, theme);
  return `${name}, ${mode}`;
}

const sale = new Map([['sale', { name: 'Sale', mode: 'dark' }]]);

test.each<[Partial<ThemeReference> | undefined, string]>([
  [undefined, 'Pavo V1, light'],
  [{ name: 'pavov1', mode: 'dark' }, 'Pavo V1, dark'],
  [{ mode: 'Dark' }, 'Pavo V1, light'],
  // A stored theme keeps its own mode.
  [{ name: 'sale', mode: 'light' }, 'Sale, dark'],
])('a page that asks for %j wears %s', async (theme, worn) => {
  const app = await testApp();
  await app.device.documents.themes.put(sale);
  root.render(<Worn app={app} theme={theme} />);
  await expect.poll(() => element.textContent).toBe(worn);
  expect(app.asked()).toEqual([]);
});

test('a theme that is missing is looked up once more when the app has loaded its resources', async () => {
  const app = await testApp();
  const answer = app.network.request.getMockImplementation();
  app.network.request.mockImplementation(async (call) => {
    await app.device.documents.themes.put(sale);
    return answer?.(call) as never;
  });
  root.render(<Worn app={app} theme={{ name: 'sale' }} />);
  await expect.poll(() => element.textContent).toBe('Sale, dark');
});

test('a theme that can’t be read is reported, and the app’s own one stays', async () => {
  const app = await testApp();
  await app.device.documents.themes.put(new Map([['sale', { name: 'Sale', mode: 'Dark' }]]));
  root.render(<Worn app={app} theme={{ name: 'sale' }} />);
  await expect.poll(() => app.report).toHaveBeenCalledOnce();
  expect(element.textContent).toBe('Pavo V1, light');
});
