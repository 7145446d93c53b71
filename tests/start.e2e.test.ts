/*
 * Runs one shop for all tests and opens a fresh browser context, `phone`, with one `page` before
 * each test, so stored data only passes between visits within a test. Many tests change, delay or
 * block responses through routes, visit the shop, and then visit it again to see what the app made
 * of its stored data. Between such visits they wait for `localStorage.last_first_page`, because
 * the app writes it some time after the page appears. The button found by `addCola` serves as the
 * sign that the first page is there, and a trial click on it shows that the page can also be used.
 */
import { type BrowserContext, chromium, type Page } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { signIn, startShop } from './shop';

/** Tests how the app starts: with stored data, with links, and with a network or services that fail. */
let shop: Awaited<ReturnType<typeof startShop>>;
let phone: BrowserContext;
let page: Page;

beforeAll(async () => {
  shop = await startShop();
});
// `shop` is undefined if the start failed, and the cleanup must not hide that error behind its
// own.
afterAll(() => shop?.close());
beforeEach(async () => {
  phone = await shop.phoneWithoutApp();
  page = await phone.newPage();
});
afterEach(async () => {
  // Some handlers never answer or are still waiting when a test ends. Removing them first, and
  // ignoring their errors, keeps them from failing a test once the context is closed.
  await phone.unrouteAll({ behavior: 'ignoreErrors' });
  await phone.close();
});

/**
 * Both helpers are functions because `page` is replaced before each test. For `/home` in the shop,
 * `currentPath` returns '/home', and it would include a query.
 */
const currentPath = () => page.url().slice(shop.address.length);
const addCola = () => page.getByRole('button', { name: 'Add Cola', exact: true });

test('the next start shows the stored first page until the backend responds, with hidden prices and disabled buttons', async () => {
  await page.goto(shop.address);
  // A trial click waits until the button is visible, enabled and not covered, but doesn't press
  // it.
  await addCola().click({ trial: true });
  await expect.poll(() => page.evaluate(() => localStorage.last_first_page)).toBeDefined();

  let respond = () => {};
  // On a busy machine, the app may request the page twice. Both requests wait until `respond` is called.
  const isReleased = new Promise<void>((resolve) => {
    respond = resolve;
  });
  // The request waits for `respond` and then gets the real page with another price. The stored
  // page says $4.49 and the new one $3.99, which tells the two apart.
  await page.route('**/api/shop/home**', async (route) => {
    await isReleased;
    const text = await (await route.fetch()).text();
    await route.fulfill({ contentType: 'application/json', body: text.replaceAll('4.49', '3.99') });
  });
  // Without a cached response, the app has to wait for the backend.
  await page.evaluate(() => caches.delete('file_cache'));
  await page.reload();
  await page.locator('#splash').waitFor({ state: 'detached' });
  // Matches a text that is nothing but a price with one digit before the point, such as '$4.49'.
  const price = page.getByText(/^\$\d\.\d\d$/).first();
  expect(await price.textContent()).toBe('$4.49');
  // The app hides prices with a CSS highlight, which changes how the text is drawn and not the
  // text itself. That is why `textContent` still returns $4.49. This function runs in the browser,
  // so it can't use variables of the test.
  const isHidden = () => CSS.highlights.has('hidden-number');
  await expect.poll(() => page.evaluate(isHidden)).toBe(true);
  // A disabled button never becomes clickable, so the trial click has to run into its time limit.
  await expect(addCola().click({ trial: true, timeout: 1000 })).rejects.toThrow('Timeout');

  respond();
  // This succeeds once the button is enabled, which means that the new page has replaced the
  // stored one. The two checks below therefore don't need to wait.
  await addCola().click({ trial: true });
  expect(await price.textContent()).toBe('$3.99');
  expect(await page.evaluate(isHidden)).toBe(false);
});

test('a reloaded page returns to its scroll position, even if that part loads later', async () => {
  await page.goto(`${shop.address}/products`);
  // This product is in the last part of the page, which loads while scrolling.
  const bread = page.getByText('Country bread');
  await addCola().waitFor();
  // The wheel acts on what is under the mouse, so the mouse must be over the page first.
  await page.mouse.move(200, 400);
  // Each call scrolls further and then looks once, without waiting. The poll repeats it until the
  // last part of the page has loaded.
  const goDown = async () => {
    await page.mouse.wheel(0, 3000);
    return bread.isVisible();
  };
  await expect.poll(goDown).toBe(true);
  await bread.scrollIntoViewIfNeeded();
  await page.reload();
  // `y` is the distance from the top of the window. As long as the product hasn't loaded, there is
  // no box, the value is undefined, and the poll tries again.
  await expect.poll(async () => (await bread.boundingBox())?.y).toBeLessThan(844);
});

test('a URL with a file extension returns the file, even if the service worker is active', async () => {
  await page.goto(shop.address);
  // The worker only handles requests of pages that it controls. Without this wait, the next
  // navigation could bypass it, and the test would show nothing about it.
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  const file = await page.goto(`${shop.address}/app_icon_192.png`);
  expect(file?.headers()['content-type']).toBe('image/png');
});

test('the browser stores the compiled code of the start scripts', async () => {
  // Only a persistent profile stores compiled code.
  const lasting = await chromium.launchPersistentContext('', { executablePath: process.env.CHROMIUM });
  // `afterEach` doesn't know this context. The callback closes it even if the test fails.
  onTestFinished(() => lasting.close());
  const first = await lasting.newPage();
  await first.goto(shop.address);
  await first.waitForFunction(() => navigator.serviceWorker.controller);

  /** Opens the app, and returns the start scripts that were not in the code cache. */
  const visit = async () => {
    // Every visit uses a new page with its own tracing session, so the results of one visit don't
    // mix with those of another.
    const next = await lasting.newPage();
    const tools = await next.context().newCDPSession(next);
    const found = new Set<string | undefined>();
    tools.on('Tracing.dataCollected', ({ value }) => {
      for (const { args } of value as { args?: { data?: { consumedCacheSize?: number; url?: string } } }[]) {
        // A script that came from the code cache has a `consumedCacheSize` in its trace event. A
        // URL with `assets/start-` adds 'start' to the set.
        if (args?.data?.consumedCacheSize) found.add(/assets\/(\w+)-/.exec(args.data.url ?? '')?.[1]);
      }
    });
    await tools.send('Tracing.start', { traceConfig: { includedCategories: ['v8', 'devtools.timeline'] } });
    await next.goto(shop.address);
    await next.getByRole('button', { name: 'Add Cola', exact: true }).waitFor();
    // The promise is created before the trace is ended, so that the event can't be missed. The
    // collected data arrives before this event, which makes `found` complete afterwards.
    const ended = new Promise((resolve) => tools.once('Tracing.tracingComplete', resolve));
    await tools.send('Tracing.end');
    await ended;
    await next.close();
    // If 'start' and 'screen' came from the cache, this returns ['opening']. An empty list means
    // that all three did.
    return ['start', 'opening', 'screen'].filter((name) => !found.has(name));
  };
  // The browser doesn't have to store compiled code at the first run of a script, so the poll
  // visits the shop until it has.
  await expect.poll(visit, { timeout: 60_000 }).toEqual([]);
});

/** Adds a theme to the response for the first page. */
async function addThemeToHomePage(theme: object) {
  // Adds the theme to the response's action and selects it by its name. `...theme` comes last, so
  // a theme with its own `tokens` replaces the red ones completely instead of extending them.
  await phone.route('**/api/shop/home**', async (route) => {
    const document = await (await route.fetch()).json();
    const tokens = { modes: { light: { qxColorBrandPrimaryBasis: '#b3261e' } } };
    const save = { themes: [{ name: 'pizzeria', tokens, ...theme }] };
    await route.fulfill({ json: { ...document, action: { ...document.action, themeName: 'pizzeria', save } } });
  });
}

test('the first page appears in the shop’s theme, at the first and second visit', async () => {
  await addThemeToHomePage({});
  // The script runs in each new document before the app's own scripts, so the observer sees the
  // page from its first element on.
  await page.addInitScript(() => {
    new MutationObserver((_, watch) => {
      // The placeholder for a slow page has no theme yet, so the test waits for the page itself.
      const main = document.querySelector('#app main:has([aria-label="Add Cola"])');
      if (!main) return;
      // Notes the colour at the moment when the page appears, on the root element, where the test
      // can read it later. The observer then stops, so a theme that is applied too late can't
      // overwrite the first colour.
      document.documentElement.dataset.themeColor = getComputedStyle(main).getPropertyValue(
        '--qx-color-brand-primary-basis',
      );
      watch.disconnect();
    }).observe(document, { childList: true, subtree: true });
  });
  for (const visit of ['first', 'second']) {
    await page.goto(shop.address);
    await expect
      .poll(() => page.evaluate(() => document.documentElement.dataset.themeColor), { message: visit })
      .toContain('b3261e');
    // The second visit should start from stored data, so the first one must have written it.
    await expect.poll(() => page.evaluate(() => localStorage.last_first_page)).toBeDefined();
  }
});

const icon = '/app_icon_192.png';
/**
 * The background is the name of a theme token and not a colour. The app has to look it up: the
 * token is #b3261e, so the splash screen must be rgb(179, 38, 30).
 */
const splashPicture = {
  imagePath: icon,
  assetWidth: 96,
  assetHeight: 48,
  backgroundColor: 'qx-color-brand-primary-basis',
};
const logoOnDark = '/trelliq_zuvo/brands/es/brand_logo/zuvo_on_dark.svg';

// The expected values are the background colour, then the picture's width, height and path. In
// dark mode, #101418 gives rgb(16, 20, 24): 10 is 16, 14 is 20, and 18 is 24.
test.each<[what: string, theme: object, expectedSplash: readonly string[]]>([
  ['a picture', { styles: { splashscreen: splashPicture } }, ['rgb(179, 38, 30)', '96px', '48px', icon]],
  [
    'dark mode',
    { mode: 'dark', tokens: { modes: { dark: { qxColorNeutral10: '#101418' } } } },
    ['rgb(16, 20, 24)', '201px', '844px', logoOnDark],
  ],
])('from the second visit on, the splash screen follows the shop’s theme: %s', async (_, theme, expectedSplash) => {
  await addThemeToHomePage(theme);
  await page.goto(shop.address);
  // The next start takes the look of the splash screen from this entry, so it must exist before
  // the reload.
  await expect.poll(() => page.evaluate(() => localStorage.splash)).toBeDefined();
  // This handler doesn't answer, so the code that draws the page never arrives and the splash
  // screen stays for as long as the test needs it.
  await phone.route('**/assets/screen-*.js', () => {});
  // `commit` returns as soon as the new document begins. Waiting for the load event could take
  // forever, because a script is being held back.
  await page.reload({ waitUntil: 'commit' });
  await page.locator('#splash').waitFor();
  const shown = await page.evaluate(() => {
    const splash = document.querySelector('#splash') as Element;
    // The picture belongs to a pseudo-element, which locators can't reach, so its computed style
    // is read instead.
    const { width, height, backgroundImage } = getComputedStyle(splash, '::after');
    return [getComputedStyle(splash).backgroundColor, width, height, backgroundImage];
  });
  // The browser reports the picture as an absolute URL in quotation marks, so the shop's address
  // is put before the expected path.
  expect(shown).toEqual([...expectedSplash.slice(0, 3), `url("${shop.address}${expectedSplash[3]}")`]);
});

test('a link to a private page opens after the sign-in', async () => {
  await phone.route('**/config/core', async (route) => {
    const document = await (await route.fetch()).json();
    // Makes the orders page the only private one, whatever the configuration said before.
    for (const page of document.action.save.routes) page.private = page.path === '/orders';
    await route.fulfill({ json: document });
  });
  await page.goto(`${shop.address}/orders`);
  // Without a sign-in, the link leads to the first page. The app has to remember the wanted page
  // for later.
  await addCola().click({ trial: true });
  expect(currentPath()).toBe('/home');

  await signIn(page, shop.address);
  await page.getByText('Hello, Alex').waitFor();
  // The first navigation after the sign-in opens the remembered page instead of the one that the
  // button names.
  await page.getByRole('button', { name: 'Home' }).last().tap();
  await expect.poll(currentPath).toBe('/orders');
  await page.goBack();
  await page.getByText('How may we write to you?').waitFor();
  await page.goBack();
  await addCola().click({ trial: true });
});

test.each([
  ['the home page', '/', '25 minutes'],
  ['an unknown page', '/nowhere', 'Page not found'],
])('a visit to %s sends each start request once', async (_, path, text) => {
  const requests: string[] = [];
  phone.on('request', (request) => {
    const { pathname } = new URL(request.url());
    // Reduces the URL to its last part: `/config/core` becomes 'core'. Other requests don't count.
    if (/\/(flags|core|home)$/.test(pathname)) requests.push(pathname.replace(/.*\//, ''));
  });
  for (const visit of ['first', 'second']) {
    await page.goto(shop.address + path);
    await page.getByText(text).waitFor();
    // The requests may go out in any order, so they are sorted. A repeated one would stay visible,
    // as in ['core', 'flags', 'home', 'home'].
    await expect.poll(() => requests.toSorted(), { message: visit }).toEqual(['core', 'flags', 'home']);
    // Empties the same array, because the listener keeps adding to it. The second visit is then
    // counted from zero.
    requests.length = 0;
    if (path === '/') await expect.poll(() => page.evaluate(() => localStorage.last_first_page)).toBeDefined();
  }
});

test('the app starts with the stored first page when the shop can’t be reached, even after a new configuration', async () => {
  let configurationCount = 0;
  await phone.route('**/config/core', async (route) => {
    const document = await (await route.fetch()).json();
    // Every configuration differs from the previous one by this number, so the app receives a
    // changed configuration at the second visit. The app copies the preference to `localStorage`,
    // where the test can see which configuration has arrived.
    document.action.save.preferences = {
      ...document.action.save.preferences,
      configurationCount: `${++configurationCount}`,
    };
    await route.fulfill({ json: document });
  });
  for (const visit of ['1', '2']) {
    await page.goto(shop.address);
    await addCola().click({ trial: true });
    await expect.poll(() => page.evaluate(() => localStorage.configurationCount)).toBe(visit);
    await expect.poll(() => page.evaluate(() => localStorage.last_first_page)).toBeDefined();
  }
  // From here on the backend can't be reached. The app can only show the first page if the stored
  // one has survived the change of configuration.
  await phone.route('**/api/**', (route) => route.abort());
  await page.goto(shop.address);
  await addCola().click({ trial: true });
});

test('from the second visit on, the first page is requested before the code that draws it', async () => {
  const order = async () => {
    await page.goto(shop.address);
    await addCola().click({ trial: true });
    // The browser lists these entries by the time at which each request began, so their order is
    // that of the requests.
    const names = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name));
    await expect.poll(() => page.evaluate(() => localStorage.last_first_page)).toBeDefined();
    // Keeps two kinds of requests and shortens them: a name with `screen-` and `.js` becomes
    // 'screen'. For other names the result is an empty list, which `flatMap` drops.
    return names.flatMap((name) => /shop\/home|screen-[^.]*\.js/.exec(name)?.[0].replace(/-.*/, '') ?? []);
  };
  expect(await order()).toEqual(['screen', 'shop/home']);
  // The second call finds the page that the first call waited for in the storage, so these two
  // lines can't change places.
  expect(await order()).toEqual(['shop/home', 'screen']);
});

test('the stored first page is visible while an expired token is renewed', async () => {
  await signIn(page, shop.address);
  await page.getByText('Hello, Alex').waitFor();
  // Opens the first page again after the sign-in, so that it is stored before the token seems to
  // expire.
  await page.goto(shop.address);
  await addCola().click({ trial: true });
  await expect.poll(() => page.evaluate(() => localStorage.last_first_page)).toBeDefined();
  // Makes the phone believe that its clock is a day behind that of the authorization server, so that the token counts
  // as expired.
  await page.evaluate(() => localStorage.setItem('clock_ahead', '-86400'));
  // The renewal gets no response, which holds the app in the state that the test wants to see.
  await phone.route('**/v2.0/token', () => {});
  const requests: string[] = [];
  // `exec` returns null for other URLs, and the empty list then adds nothing.
  phone.on('request', (request) => requests.push(...(/shop\/home$|token$/.exec(request.url()) ?? [])));
  await page.reload();
  // The request for the first page isn't in the list, because it has to wait for the new token.
  // Meanwhile, the stored copy must be visible.
  await expect.poll(() => requests).toEqual(['token']);
  await page.locator('[data-cached-copy]').waitFor();
});

test('an app whose code can’t be loaded starts after one tap, as soon as there is a network', async () => {
  // Disables the service worker, which would repair the app by itself.
  await page.addInitScript(() => {
    navigator.serviceWorker.register = () => new Promise(() => {});
  });
  // Without this script, the app can't draw its pages and shows a button to try again.
  await page.route('**/assets/screen-*.js', (route) => route.abort());
  await page.goto(shop.address);
  const retry = page.getByRole('button', { name: 'Try again' });
  await retry.click({ trial: true });
  await page.unroute('**/assets/screen-*.js');
  const starts: string[] = [];
  page.on('request', (request) => request.isNavigationRequest() && starts.push(request.url()));
  await phone.setOffline(true);
  await retry.tap();
  // The tap came while the phone was offline. The start has to follow by itself once the network
  // is back, without another tap.
  await phone.setOffline(false);
  await addCola().click({ trial: true });
  // The listener was added after the first visit, so the tap and the return of the network may
  // lead to just one navigation together.
  expect(starts).toHaveLength(1);
});

test.each(['/?utm_campaign=summer', '/?'])('offline, the link %s opens the app', async (link) => {
  await page.goto(shop.address);
  // Resolves when a service worker is active. Without one, nothing could open the app offline.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await phone.setOffline(true);
  await page.goto(shop.address + link);
  // If the page isn't in the cache for a URL with a campaign, the app shows a message instead.
  await page.getByText('No internet connection').or(addCola()).first().waitFor();
});

test('the app starts and can sign in on a phone whose storage is full', async () => {
  const tools = await phone.newCDPSession(page);
  // This limit covers storage such as caches and databases. `localStorage` has a limit of its own,
  // so the loop below fills it separately.
  await tools.send('Storage.overrideQuotaForOrigin', { origin: shop.address, quotaSize: 1 });
  // A picture has the shop's origin and thus its storage, but doesn't start the app, which would
  // otherwise store its data first.
  await page.goto(`${shop.address}/app_icon_192.png`);
  await page.evaluate(() => {
    // Stores each size that still fits, from large to small. With space for 5.2 million
    // characters, 8 million fail, 4 million fit, 2 million fail, 1 million fit, and the smaller
    // sizes fill nearly all of the rest.
    for (let size = 8_000_000; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`persistent:${size}`, 'x'.repeat(size));
      } catch {
        // The storage has no space for a text of this size. The next one is half as long.
      }
    }
  });
  await page.goto(shop.address);
  await page.getByText('25 minutes').waitFor();
  await signIn(page, shop.address);
  await page.getByText('Hello, Alex').waitFor();
});

/** Waits until the phone has stored the settings of the feature flag service. */
const waitForStoredSettings = () =>
  expect.poll(() => page.evaluate(() => localStorage['persistent:sections'])).toBe('US');

test('signing in still works when the flag service no longer sends the settings for it', async () => {
  await page.goto(shop.address);
  // The settings for signing in must be stored before the route below removes them from the
  // response.
  await waitForStoredSettings();
  await phone.route('**/api/flags', async (route) => {
    // Takes `auth` out and passes on all other settings, so the sign-in depends on what the phone
    // has stored.
    const { auth, ...others } = await (await route.fetch()).json();
    await route.fulfill({ json: others });
  });
  await signIn(page, shop.address);
  await page.getByText('Hello, Alex').waitFor();
});

test('a country’s own configuration is loaded after the default one at the first visit, and alone afterwards', async () => {
  const countryConfigurationUrl = 'https://newer.example/config/core';
  await phone.route('**/api/flags', async (route) => {
    const config_url = { variables: { config_url: { config_url: countryConfigurationUrl } } };
    await route.fulfill({ json: { ...(await (await route.fetch()).json()), config_url } });
  });
  const requests: string[] = [];
  // The pattern matches both addresses, so `requests` shows the order in which the app asks for
  // the two configurations.
  await phone.route('**/config/core', async (route) => {
    const url = route.request().url();
    requests.push(url);
    // No server stands behind the country's address. It gets the shop's configuration instead,
    // from the URL of the first request, which is why the default one has to be requested first.
    const response = await route.fetch({ url: url === countryConfigurationUrl ? requests[0] : url });
    // The country's configuration has another origin, so the browser needs these headers to let
    // the app read it.
    const headers = { 'access-control-allow-origin': '*', 'access-control-allow-headers': '*' };
    await route.fulfill({ json: await response.json(), headers });
  });
  await page.goto(shop.address);
  await waitForStoredSettings();
  await expect.poll(() => requests).toEqual([expect.stringContaining(shop.address), countryConfigurationUrl]);
  await page.reload();
  // Skips the two requests of the first visit. The stored address must now lead straight to the
  // country's configuration.
  await expect.poll(() => requests.slice(2)).toEqual([countryConfigurationUrl]);
});

test('a sign-in without a response ends with an error, and the next one works', async () => {
  await phone.route('**/v2.0/token', () => {});
  await signIn(page, shop.address);
  // The limit for other token requests is much longer.
  await page.getByText('Please check your data connection and try again').waitFor({ timeout: 50_000 });
  // Lets token requests reach the shop again, so the second attempt isn't held back like the
  // first.
  await phone.unroute('**/v2.0/token');
  await signIn(page, shop.address);
  await page.getByText('Hello, Alex').waitFor();
});

test('a shopper who has signed in stays on the page when the request for the address fails', async () => {
  const requests: string[] = [];
  await phone.route('**/config/core', async (route) => {
    const document = await (await route.fetch()).json();
    const { save } = document.action;
    // The new route is a copy of the first one, so it has the other properties that the app needs.
    // `onboardingValidationRoute` then makes the app request this page after the sign-in.
    const processedUrl = `${shop.address}/api/address`;
    save.onboardingValidationRoute = '/address';
    save.routes.push({ ...save.routes[0], path: '/address', processedUrl });
    await route.fulfill({ json: document });
  });
  // Notes the request but doesn't answer it, so it stays open until it is given up. `void`
  // discards the number that `push` returns.
  await phone.route('**/api/address**', (route) => void requests.push(route.request().url()));
  await signIn(page, shop.address);
  await phone.waitForEvent('requestfailed', (request) => request.url().includes('/api/address'));
  await page.getByText('Hello, Alex').waitFor();
  // The failed request must neither lead the shopper away from the account page nor, as the next
  // check shows, have been repeated by then.
  expect(page.url()).toBe(`${shop.address}/account`);
  expect(requests).toHaveLength(1);
});
