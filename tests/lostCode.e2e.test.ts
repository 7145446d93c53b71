import { expect, onTestFinished, test } from 'vitest';
import { startShop } from './shop';

/**
 * The newest and the oldest Chrome, because older versions never retry an import that has failed. `npm test` sets
 * OLDEST_CHROME if that browser can be installed.
 */
const browsers = [process.env.CHROMIUM, process.env.OLDEST_CHROME].filter(Boolean);

test.each(browsers)('a button whose code could not be loaded offline works at the next tap, in %s', async (browser) => {
  const shop = await startShop(browser);
  onTestFinished(() => shop.close());
  const page = await (await shop.phoneWithoutApp()).newPage();
  await page.addInitScript(() => {
    navigator.share = async ({ text = '' } = {}) => {
      document.title = text;
    };
    // Disables the service worker, which would download the whole app in advance.
    navigator.serviceWorker.register = () => new Promise(() => {});
    const note = () => {
      if (document.querySelector('button[aria-busy=true]')) document.documentElement.dataset.waited = 'true';
    };
    new MutationObserver(note).observe(document, { subtree: true, attributeFilter: ['aria-busy'] });
  });
  const lostImports: string[] = [];
  page.on('requestfailed', (request) => request.resourceType() === 'script' && lostImports.push(request.url()));
  const words = (text: string) => page.getByText(text, { exact: true });
  const tools = await page.context().newCDPSession(page);
  await tools.send('Network.enable');
  const lose = (...urls: string[]) => tools.send('Network.setBlockedURLs', { urls });

  await page.goto(`${shop.address}/late`);
  await words('Share').click({ trial: true });
  const start = await page.evaluate(() => performance.timeOrigin);
  await lose('*/assets/*');
  for (const name of ['Share', 'Download', 'Ask me', 'Privacy', 'Sign in', 'Where']) await words(name).tap();
  // The two parts of the page whose code is missing each show a button to try again.
  await expect.poll(() => words('Try again').count()).toBe(2);
  expect(await page.locator('html').getAttribute('data-waited')).toBe('true');
  expect(lostImports).toEqual([]);
  await lose();
  await words('Try again').last().tap();
  await page.locator('.leaflet-tile-loaded').first().waitFor();
  await page.getByTestId('code').waitFor();
  await page.goBack();

  await words('Share').tap();
  await expect.poll(() => page.title()).toBe('Cola');
  const file = page.waitForEvent('download');
  await words('Download').tap();
  await file;
  await words('Ask me').tap();
  await page.getByText('Are you sure?').waitFor();
  await words('No').tap();
  await words('Privacy').tap();
  await words('Deny').tap();
  expect(await page.evaluate(() => performance.timeOrigin)).toBe(start);
  await words('Sign in').tap();
  await page.getByRole('heading', { name: 'Welcome back' }).waitFor();
});
