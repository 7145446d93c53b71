/*
 * Drives the app in a real browser through taps, keys and history steps, and checks what the
 * shopper sees, where the focus is and what the URL says. One server and one browser context serve
 * the whole run, while each test gets a new page that is closed afterwards. Tests that need a
 * phone without the app, or a network of their own, open a separate one and close it themselves.
 * The helpers at the end open a path, tap or await a node by its test id, and read the current
 * path.
 */
import { readdirSync, readFileSync } from 'node:fs';
import type { BrowserContext, Page, Route } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, expect, inject, test } from 'vitest';
import { startShop } from './shop';
import { startStaticHost } from './staticHost';

/** Tests the whole app with its sample backend, on a simulated phone. */
let server: Awaited<ReturnType<typeof startShop>>;
/**
 * What the app stores, and its service worker, stay in this context from one test to the next.
 * Only the page is new.
 */
let context: BrowserContext;
let page: Page;

beforeAll(async () => {
  server = await startShop();
  context = await server.phoneWithServiceWorker();
});
// If the start has failed, there is no server to close, and the question mark keeps a second error
// from hiding the first.
afterAll(() => server?.close());
beforeEach(async () => {
  page = await context.newPage();
});
// Routes that a test has set on its page end with the page. Being offline belongs to the shared
// context, so without the reset, a test that fails while offline would take the network from all
// tests after it.
afterEach(async () => {
  await page.close();
  await context.setOffline(false);
});

test('the URL without a path opens the first page', async () => {
  await page.goto(server.address);
  await page.getByText('25 minutes').waitFor();
  expect(currentPath()).toBe('/home');
});

// The close button is tapped after going forward, so it has to lead back to the list just as the
// browser's button does.
test('the browser’s back and forward buttons return to the same page and scroll position', async () => {
  await visit('/list');
  await tap('last');
  await waitForNode('drink');
  expect(currentPath()).toBe('/drink?id=tea');
  await page.goBack();
  // This looks once and doesn't wait, so the list has to be in place as soon as the step back is
  // done.
  expect(await page.getByTestId('last').isVisible()).toBe(true);
  expect(currentPath()).toBe('/list');
  await page.goForward();
  await waitForNode('drink');
  await tap('close');
  await waitForNode('last');
  expect(currentPath()).toBe('/list');
});

test('a screen reader starts at the heading of a new page, and returns to the same button after going back', async () => {
  await visit('/list');
  const opener = page.getByRole('button', { name: 'Open the last drink' });
  await opener.press('Enter');
  // The heading is only found inside a main element that has the focus, so this waits for the
  // focus as well as for the page.
  await page.locator('main:focus').getByRole('heading', { name: 'A cold drink' }).waitFor();
  expect(await page.title()).toBe('A cold drink');
  await page.goBack();
  // Both conditions must hold for the same element: it is the button that opened the page, and it
  // has the focus.
  await opener.and(page.locator(':focus')).waitFor();
  expect(await page.title()).toBe('Zuvo Delivery');
});

test('a URL opens its page on top of the first page, also after a reload', async () => {
  await visit('/drink?id=cola');
  await waitForNode('drink');
  await page.reload();
  await waitForNode('drink');
  // Nothing was opened before this page, so closing it can only show the first page if the app has
  // put that one underneath.
  await tap('close');
  await page.getByText('25 minutes').waitFor();
  expect(currentPath()).toBe('/home');
});

test('a double tap opens one page', async () => {
  await visit('/list');
  await page.getByTestId('open').getByRole('button').dblclick();
  await waitForNode('drink');
  // One step back must be enough. If the double tap had opened two pages, the other one would
  // still lie over the list.
  await page.goBack();
  await waitForNode('open');
  expect(currentPath()).toBe('/list');
});

// Covers three ways out of the tray: a step back, the Escape key, and a page opened from it. After
// the last one, a step back must return to the tray and not to the list.
test('going back closes a tray, or returns to it from a page that the tray has opened', async () => {
  await visit('/list');
  const tray = page.getByRole('dialog', { name: 'Sort by' });
  const opener = page.getByRole('button', { name: 'Sort' });
  await page.getByTestId('sort').tap();
  await tray.waitFor();
  await page.goBack();
  await tray.waitFor({ state: 'detached' });
  expect(currentPath()).toBe('/list');

  await opener.press('Enter');
  // The focus has to move into the tray first, so that Escape is pressed there and not on the
  // button behind it.
  await tray.and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Escape');
  await tray.waitFor({ state: 'detached' });
  expect(await opener.evaluate((button) => button.matches(':focus'))).toBe(true);

  await page.getByTestId('sort').tap();
  await tap('cheapest');
  await waitForNode('drink');
  await page.goBack();
  // A trial click checks that the tray is visible and not covered, but doesn't click, so nothing
  // is chosen.
  await tray.click({ trial: true });
});

test('a confirmation dialog can only be closed with its buttons', async () => {
  await visit('/list');
  await tap('ask');
  const question = page.getByRole('dialog');
  await question.getByText('All drinks will be gone.').waitFor();
  // Neither Escape nor the step back may close the question. The click on "Keep them" proves it,
  // because it needs the dialog to be still open.
  await page.keyboard.press('Escape');
  await page.goBack();
  await question.getByText('Keep them').click();
  await question.waitFor({ state: 'detached' });
  expect(currentPath()).toBe('/list');
  await tap('ask');
  await question.getByText('Empty it').click();
  await waitForNode('drink');
  await page.goBack();
  await waitForNode('ask');
});

test('a page that can’t be opened offline opens as soon as the network is back', async () => {
  await visit('/list');
  // On a slow machine, the network can be idle before the page has appeared.
  await waitForNode('open');
  await page.waitForLoadState('networkidle');
  await context.setOffline(true);
  await tap('open');
  await page.getByText('No internet connection').waitFor();
  await page.getByRole('button', { name: 'Try again' }).waitFor();
  // Nobody taps "Try again" here: the page has to open by itself once the network is back.
  await context.setOffline(false);
  await waitForNode('drink');
  await page.goBack();
  await waitForNode('open');
});

test('a tab keeps its scroll position', async () => {
  await visit('/home');
  // Pages in the background are inert. The locator is evaluated anew at each use, so after a
  // change of tabs it finds the section that is shown then.
  const shown = page.locator('section:not([inert])');
  const tab = (name: string) => shown.getByRole('button', { name });
  const body = shown.locator('main');
  await tab('Add Cola').waitFor();
  await body.evaluate((main) => main.scrollTo(0, 300));
  await tab('Categories').tap();
  // The home page has a link to "Beer & wine", too, so the test waits for the page of all categories.
  await shown.getByRole('heading', { name: 'Categories' }).waitFor();
  await shown.getByText('Beer & wine').tap();
  await tab('Back').tap();
  await tab('Home').tap();
  await tab('Add Cola').waitFor();
  // The same locator now finds the home page's main element again, which must still be at the 300
  // pixels set above.
  expect(await body.evaluate((main) => main.scrollTop)).toBe(300);
});

test('the tabs still work when a page fails to load, and the page loads as soon as the backend responds', async () => {
  await visit('/home');
  const shown = page.locator('section:not([inert])');
  const tab = (name: string) => shown.getByRole('button', { name });
  await tab('Add Cola').waitFor();
  // The two tabs fail in different ways: the request for categories breaks off at once, while the
  // handler for orders does nothing and leaves its request open.
  await page.route('**/api/shop/categories**', (route) => route.abort());
  await page.route('**/api/shop/orders**', () => {});
  await tab('Categories').tap();
  await shown.getByText('Please check your data connection').waitFor();
  await tab('Your orders').tap();
  await expect.poll(currentPath).toBe('/orders');
  await tab('Categories').tap();
  // Removing the route is all that happens here. The categories must then appear without another
  // tap.
  await page.unroute('**/api/shop/categories**');
  await shown.getByText('Beer & wine').waitFor();
});

test('tapping the current tab offline keeps its page', async () => {
  await visit('/home');
  const content = page.getByText('25 minutes');
  const tab = page.getByRole('button', { name: 'Home' });
  // The trial click waits until the tab can be tapped, so that the page is ready before the
  // network goes away.
  await tab.click({ trial: true });
  await context.setOffline(true);
  await tab.tap();
  await page.getByRole('status').getByText('No internet connection').waitFor();
  expect(await content.isVisible()).toBe(true);
});

test('a tap shows an error offline, and works when the network is back', async () => {
  await visit('/home');
  // Without an exact match, the name would also fit longer ones that contain "Add Cola".
  const add = page.getByRole('button', { name: 'Add Cola', exact: true });
  await add.click({ trial: true });
  await context.setOffline(true);
  await add.tap();
  await page.getByRole('status').getByText('No internet connection').waitFor();
  await context.setOffline(false);
  await add.tap();
  await page.getByRole('button', { name: '+ Cola', exact: true }).waitFor();
});

test('after one visit, the app starts offline', async () => {
  const network = await startStaticHost(server.address);
  const phone = await server.phoneWithoutApp();
  const shop = await phone.newPage();
  await shop.goto(network.address);
  await shop.getByText('25 minutes').waitFor();
  // Filling the cache goes on after the page is visible, so the test polls for the picture before
  // it cuts the network. The query is ignored because only the path of the picture is known here.
  const keepsPicture = () =>
    shop.evaluate(async () => Boolean(await caches.match('/api/pictures/cola.svg', { ignoreSearch: true })));
  await expect.poll(keepsPicture, { timeout: 30_000 }).toBe(true);

  network.answers = false;
  // By default a reload waits for the load event, which may be late without a network. Here it is
  // enough that the new document has begun, as the poll below waits for the rest.
  await shop.reload({ waitUntil: 'commit' });
  const picture = shop.locator('img[src*="cola.svg"]').first();
  // The natural width is 0 until the picture itself has been loaded, so a mere image element
  // doesn't pass.
  const width = () => picture.evaluate((image) => (image as HTMLImageElement).naturalWidth);
  await expect.poll(width, { timeout: 30_000 }).toBeGreaterThan(0);
  await phone.close();
  network.close();
});

test.each(['error', 'page', 'broken'])(
  'after the faulty response "%s", the shopper can try again or go back',
  async (fault) => {
    await visit(`/drink?answer=${fault}`);
    await page.getByRole('button', { name: 'Try again' }).waitFor();
    await page.goBack();
    await page.getByText('25 minutes').waitFor();
  },
);

// Each answer takes the place of the first page's content. Two of them lead back to the same page
// and one asks for a reload, so the app has to end such a loop and offer a button.
test.each<[name: string, answer: Parameters<Route['fulfill']>[0]]>([
  ['always has status 401', { status: 401, contentType: 'text/plain' }],
  ['always asks for a reload', { json: { action: { reload: true } } }],
  ['redirects to itself', { json: { action: { goTo: '/home' } } }],
  ['redirects to itself with another URL', { json: { action: { goTo: '/home?again=true' } } }],
  ['only contains a message', { json: { action: { message: 'Closed today' } } }],
])('a first page that %s can be loaded again', async (_, answer) => {
  const phone = await server.phoneWithoutApp();
  const first = await phone.newPage();
  await first.route('**/api/shop/home**', (route) => route.fulfill(answer));
  await first.goto(server.address);
  const retry = first.getByRole('button', { name: 'Try again' });
  await retry.waitFor();
  await first.unroute('**/api/shop/home**');
  // Either the button or the content may be on the screen after the route is gone, and for a
  // moment both. Taking the first match avoids the error that Playwright raises for a click on
  // several elements.
  const content = first.getByText('25 minutes');
  // The app may have reloaded the page by itself.
  await retry.or(content).first().click();
  await content.waitFor();
  await phone.close();
});

test('the first start can be repeated with one tap when the backend could not be reached', async () => {
  const phone = await server.phoneWithoutApp();
  const first = await phone.newPage();
  await first.route('**/api/**', (route) => route.abort());
  await first.goto(server.address);
  // No request to the backend gets through, so the test accepts the button in English or in
  // Spanish.
  const retry = first.getByRole('button', { name: /try again|reintentar/i });
  await retry.waitFor();
  await first.unroute('**/api/**');
  const content = first.getByText('25 minutes');
  await retry.or(content).first().click();
  await content.waitFor();
  await phone.close();
});

test('the shopper can leave a page that never loads', async () => {
  await visit('/list');
  await tap('wait');
  // The page never finishes loading, so the URL is the only sign that the tap has opened it.
  await expect.poll(currentPath).toBe('/drink?answer=never');
  await page.goBack();
  await waitForNode('open');
});

test('after status 401, the app signs the shopper out and reloads the first page', async () => {
  await visit('/drink?answer=signedOut');
  const address = page.getByText('25 minutes');
  await address.waitFor();
  expect(currentPath()).toBe('/home');
  // This setting makes the app believe that somebody is signed in.
  await page.evaluate(() => localStorage.setItem('pending_refresh_token', 'false'));
  // The wait begins before the tap, because a response that arrives earlier than the wait would be
  // missed.
  const configuration = page.waitForResponse('**/config/core');
  await page.route('**/api/cart/**', (route) => route.fulfill({ status: 401, contentType: 'text/plain' }));
  const add = page.getByRole('button', { name: 'Add Ground coffee', exact: true });
  // This handle stays with the present button element, while the locator finds whichever button is
  // there. Once the handle's element is no longer in the document, the page has been built anew.
  const before = await add.elementHandle();
  await add.tap();
  await configuration;
  await page.getByText('You have been signed out.').waitFor();
  await page.getByRole('button', { name: 'Dismiss' }).tap();
  await expect.poll(() => before?.evaluate(({ isConnected }) => isConnected)).toBe(false);
  await add.click({ trial: true });
  expect(await address.isVisible()).toBe(true);
});

// A path of the app gets an answer although it isn't a file, but a missing script or icon must be
// reported as missing.
test.each([
  ['/drink', 200],
  ['/assets/gone.js', 404],
  ['/icons/MaterialIcons/no_such_icon.svg', 404],
])('the server responds to %s with status %i', async (address, status) => {
  expect((await fetch(server.address + address)).status).toBe(status);
});

test('a link with a script does nothing', async () => {
  await visit('/list');
  await tap('script');
  await tap('open');
  await waitForNode('drink');
  expect(await page.title()).toBe('A cold drink');
  // The context is shared, so the count of one also relies on each earlier test having closed its
  // page.
  expect(context.pages()).toHaveLength(1);
});

test('the content security policy blocks foreign scripts', async () => {
  await visit('/list');
  await waitForNode('open');
  // Tries a script written into the page and one from another host. The listener is in place
  // before both are added, and it resolves only for the foreign address, as the inline script
  // causes a violation of its own. An inline script would run as soon as it is added, so the flag
  // can be read right after the wait.
  const results = await page.evaluate(async () => {
    const written = Object.assign(document.createElement('script'), { textContent: 'window.isThere = true' });
    const fetched = Object.assign(document.createElement('script'), { src: 'https://elsewhere.example/a.js' });
    const refused = new Promise((resolve) => {
      document.addEventListener('securitypolicyviolation', ({ blockedURI }) => {
        if (blockedURI === fetched.src) resolve(blockedURI);
      });
    });
    document.body.append(written, fetched);
    return [await refused, 'isThere' in window];
  });
  expect(results).toEqual(['https://elsewhere.example/a.js', false]);
});

test('the gallery finds a page by name, and shows which request the button in its example would send', async () => {
  await page.goto(`${server.address}/gallery`);
  await page.getByRole('searchbox').fill('basics page');
  await page.getByRole('link', { name: 'Page', exact: true }).last().tap();
  await page.frameLocator('iframe').getByRole('button', { name: 'Track it' }).tap();
  await page.getByRole('status').getByText('"/track"').waitFor();
  await page.goBack();
  await page.getByRole('searchbox').waitFor();
  expect(currentPath()).toBe('/gallery');
  await visit('/gallery/sideNav');
  await page.frameLocator('iframe').first().getByRole('button', { name: 'Menu' }).waitFor();
});

test('the gallery finds a word inside a chapter, and scrolls to it', async () => {
  await page.goto(`${server.address}/gallery`);
  await page.getByRole('searchbox').fill('number keyboard');
  await page.getByRole('link', { name: /^Forms .*number keyboard/ }).tap();
  // The target is the element that the URL's fragment points to, so the link must have led to the
  // very place with these words.
  const place = page.locator(':target').filter({ hasText: 'number keyboard' });
  // Scrolling takes time, so this polls until the top of the element lies above the lower edge of
  // the window.
  await expect.poll(() => place.evaluate((element) => element.getBoundingClientRect().top < innerHeight)).toBe(true);
});

test('examples of actions work in the gallery', async () => {
  await visit('/gallery/action:action_confirmation');
  const app = page.frameLocator('iframe').first();
  await app.getByRole('button', { name: 'Empty the cart' }).tap();
  await app.getByRole('dialog').getByText('Keep it').waitFor();
});

test('the production build doesn’t contain the developer tools', () => {
  const folder = `${inject('app')}/assets`;
  const scripts = readdirSync(folder).filter((file) => file.endsWith('.js'));
  // "Environment url" serves as the mark of the developer tools. If that text changes there, it
  // has to change here, or the test finds nothing and passes.
  const tools = scripts.filter((file) => readFileSync(`${folder}/${file}`, 'utf8').includes('Environment url'));
  // The count guards against an empty or wrong folder, in which no script could contain the tools.
  expect([scripts.length > 20, tools]).toEqual([true, []]);
});

async function visit(address: string): Promise<void> {
  await page.goto(server.address + address);
}

/**
 * The test id belongs to the node around the button, so the tap goes to the button inside. There
 * must be exactly one, or Playwright refuses.
 */
async function tap(key: string): Promise<void> {
  await page.getByTestId(key).getByRole('button').tap();
}

/** Waits until the node is visible and can be tapped. */
async function waitForNode(key: string): Promise<void> {
  await page.getByTestId(key).click({ trial: true });
}

/** The path and query of the page's URL. */
function currentPath(): string {
  return page.url().slice(server.address.length);
}
