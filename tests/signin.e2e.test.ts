/*
 * Drives simulated phones through the app and checks what becomes of a shopper's session:
 * restarts, expired tokens, several tabs, half-filled forms and foreign accounts. One shop from
 * `startShop` serves all tests, while `newPhone` gives a test its own browser context and a list
 * that fills up as token responses arrive. The backend runs in the test process, so faking `Date`
 * here moves its clock, while the browser keeps the real time. Failures are simulated with routes
 * that refuse, abort or hold back requests. Listeners, waits and routes therefore have to be in
 * place before the step that triggers the request.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page, type Route } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { fillInAddress, openSignIn, signIn, startShop, submitSignInForm } from './shop';

/** Tests signing in and out, with a real authorization server. */
let shop: Awaited<ReturnType<typeof startShop>>;
/**
 * Asks for nothing but `close`, so that a whole browser fits in here as well as a context.
 */
const openContexts: { close(): Promise<void> }[] = [];
/**
 * Needed by the tests that launch Chromium themselves instead of using the browser of the shop.
 */
const executablePath = process.env.CHROMIUM;

// Runs once, so accounts and carts in the backend outlast a single test. Only the phones start
// afresh.
beforeAll(async () => {
  shop = await startShop();
});
// `shop` is still undefined here if `startShop` has failed. The optional call keeps that first
// error from being followed by a second one.
afterAll(() => shop?.close());
afterEach(async () => {
  // `splice(0)` empties the list while returning its contents, so the next test doesn't try to
  // close the same contexts again.
  for (const context of openContexts.splice(0)) await context.close();
});

/** Opens a new phone and records the tokens that it receives. */
async function newPhone(make = shop.phoneWithServiceWorker) {
  // The default for `make` is looked up at the time of the call, when `beforeAll` has already set
  // `shop`.
  const context: BrowserContext = await make();
  openContexts.push(context);
  const receivedTokens: { access_token: string; refresh_token: string; id_token: string }[] = [];
  // Registered before the page is created, so that the first token response can't slip by.
  context.on('response', async (response) => {
    // Responses that pass through the service worker appear twice. Only the request of the service worker itself
    // counts.
    const isGiven = response.url().endsWith('/v2.0/token') && response.ok() && !response.fromServiceWorker();
    // The body is read asynchronously, so an entry can appear slightly later than the response.
    // Callers get this same array and read it after the page has shown the result.
    if (isGiven) receivedTokens.push(await response.json());
  });
  return { context, receivedTokens, page: await context.newPage() };
}

/**
 * Fails with a timeout if the greeting doesn't come, so it serves as an assertion too.
 */
const waitForAccount = (page: Page) => page.getByText('Hello, Alex').waitFor();
const waitForSignInInvitation = (page: Page) => page.getByText('Your orders, on every phone').waitFor();

test('submitting the sign-in form offline shows an error and keeps what was typed', async () => {
  const { page, context } = await newPhone();
  await openSignIn(page, shop.address);
  // The form has to be loaded before the connection goes away.
  await context.setOffline(true);
  await submitSignInForm(page);
  await page.getByRole('alert').getByText('There is no internet connection.').waitFor();
  await context.setOffline(false);
  // Nothing is filled in again here. The sign-in can succeed only if email and password are still
  // in the form.
  await page.getByRole('button', { name: 'Sign in' }).tap();
  await waitForAccount(page);
});

test('a shopper stays signed in after the browser restarts, and signing out deletes all personal data', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'phone-'));
  // Both starts use the same profile folder, which makes the second one a restart of the same
  // phone. This browser doesn't come from `openBrowser`, so its taps have no reaction delay.
  const start = () => newPhone(() => chromium.launchPersistentContext(folder, { hasTouch: true, executablePath }));
  const first = await start();
  const visibleTexts: string[] = [];
  // Collects request addresses and console output from before the sign-in on, including the failed
  // attempt with the wrong password.
  first.context.on('request', (request) => visibleTexts.push(request.url()));
  first.page.on('console', (message) => visibleTexts.push(message.text()));
  await openSignIn(first.page, shop.address);
  await submitSignInForm(first.page, undefined, 'wrong');
  await first.page.getByRole('alert').waitFor();
  await submitSignInForm(first.page);
  await waitForAccount(first.page);
  const [tokens] = first.receivedTokens;
  const secrets = [tokens?.access_token ?? '', tokens?.refresh_token ?? '', tokens?.id_token ?? ''];
  // A token that hasn't arrived is shorter than 20 characters and is reported too. Otherwise the
  // test could pass without having had anything to search for.
  expect(secrets.filter((secret) => secret.length < 20 || visibleTexts.join().includes(secret))).toEqual([]);
  expect(secrets.filter((secret) => first.page.url().includes(secret))).toEqual([]);
  // Playwright sends the source of the function to the page, so `readStoredTexts` can't use
  // variables or imports of this file.
  const texts = await first.page.evaluate(readStoredTexts);
  expect(secrets.filter((secret) => texts.includes(secret))).toEqual([]);
  // Two browsers can't share a profile folder at the same time, so the first has to be closed
  // before the second starts.
  await first.context.close();

  const next = await start();
  await next.page.goto(`${shop.address}/account`);
  await waitForAccount(next.page);
  await next.page.getByRole('button', { name: 'Sign out' }).tap();
  // This text is on the home page, which follows the sign-out. Reading the storage before it
  // appears could be too early.
  await next.page.getByText('25 minutes').waitFor();
  expect(await next.page.evaluate(countSecrets)).toBe(0);
  expect(await next.page.evaluate(readStoredTexts)).not.toMatch(/alex|x-address-id|pending_refresh_token/i);
  await next.page.goto(`${shop.address}/account`);
  await waitForSignInInvitation(next.page);
  // The authorization server has no session left either, so it asks for the password again.
  await next.page.goto(createAuthorizationUrl());
  await next.page.getByRole('heading', { name: 'Welcome back' }).waitFor();
  // Closed here and not left to `afterEach`, because the folder that the browser is using is
  // deleted next.
  await next.context.close();
  rmSync(folder, { recursive: true });
});

test('a shopper is still signed in after two days', async () => {
  const { page } = await newPhone();
  await signIn(page, shop.address);
  await waitForAccount(page);
  const day = 24 * 60 * 60 * 1000;
  // Only `Date` is faked. Real timers have to go on, because polling, timeouts and the server
  // depend on them.
  vi.useFakeTimers({ now: Date.now() + 2 * day, toFake: ['Date'] });
  try {
    // Starts waiting before the reload, because the response could otherwise arrive unnoticed.
    const renewal = page.waitForResponse((response) => response.url().endsWith('/v2.0/token'));
    await page.reload();
    expect((await renewal).status()).toBe(200);
    await waitForAccount(page);
  } finally {
    // Without this, the tests that follow would run with a clock that is two days ahead.
    vi.useRealTimers();
  }
});

test.each<[how: string, leave: (page: Page) => Promise<unknown>]>([
  ['reloads the page', (page) => page.reload()],
  ['closes the page', (page) => page.close()],
])(
  'a shopper who %s while the tokens are renewed stays signed in, although each refresh token works only once',
  async (_, leave) => {
    const { context, page } = await newPhone();
    await signIn(page, shop.address);
    await waitForAccount(page);
    // The controller is null until a service worker controls the page. Waiting for it makes sure
    // that the reload below passes through the worker.
    await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated');
    vi.useFakeTimers({ now: Date.now() + 2 * 60 * 60 * 1000, toFake: ['Date'] });
    try {
      // The page closes before the new tokens arrive.
      const renewals: Route[] = [];
      // The route is stored but neither continued nor answered, so the renewal hangs until the
      // test lets it go.
      await context.route('**/v2.0/token*', (route) => void renewals.push(route));
      await page.reload();
      // The page may leave only when the renewal is under way, as that is the moment under test.
      await expect.poll(() => renewals.length).toBe(1);
      await leave(page);
      await renewals[0]?.continue();
      // A closed page can't be used again, so that case goes on in a new page of the same context,
      // with the same storage.
      const next = page.isClosed() ? await context.newPage() : page;
      await next.goto(`${shop.address}/account`);
      await waitForAccount(next);
      // A second renewal would mean that the result of the first was lost and the used refresh
      // token was sent again.
      expect(renewals).toHaveLength(1);
    } finally {
      vi.useRealTimers();
    }
  },
);

/** Returns two tabs of a signed-in shopper: the account page, and a checkout that is ready to order. */
async function openAccountAndCheckout() {
  const { context, receivedTokens, page } = await newPhone();
  await signIn(page, shop.address);
  await waitForAccount(page);
  const checkout = await context.newPage();
  await checkout.goto(`${shop.address}/product?id=red_wine`);
  // The cart may already contain a bottle, if an earlier attempt of this test has failed.
  await checkout
    .getByRole('button', { name: /^(Add to cart:|\+) Red wine/ })
    .last()
    .tap();
  // The price on the button shows that the cart has been updated. Going to the checkout earlier
  // could interrupt the request that adds the bottle.
  await checkout.getByRole('button', { name: 'Open the cart' }).getByText('$').waitFor();
  await checkout.goto(`${shop.address}/checkout`);
  await fillInAddress(checkout);
  // Returned without being tapped, so that the caller decides when the order is sent.
  const order = checkout.getByRole('button', { name: 'Place order' });
  return { context, receivedTokens, page, checkout, order };
}

test('when the session ends, each tab says so, and after signing in the checkout still has everything that was filled in', async () => {
  const { context, receivedTokens, page, checkout, order } = await openAccountAndCheckout();
  const old = receivedTokens.at(-1)?.access_token;
  let isOver = false;
  // The lookahead leaves out the identity service: `/api/cart` matches, `/api/identity/zuvo`
  // doesn't. Signing in again therefore still works.
  await context.route(/\/api\/(?!identity)/, (route) => {
    const request = route.request();
    // The session ends when the shopper chooses to pay in cash. From this request on, the shop refuses the old token.
    isOver ||= request.postData()?.includes('cash') === true;
    // `isOver` stays true until the end of the test. Requests succeed again after the new sign-in
    // because they carry another token than `old`.
    const isRefused = isOver && request.headers()['x-token'] === old;
    return isRefused ? route.fulfill({ status: 401, json: {} }) : route.continue();
  });
  // Refuses the renewal as well. A 401 alone wouldn't end the session, because the app would get a
  // new token and try again.
  await context.route('**/v2.0/token', (route) => route.fulfill({ status: 400, json: { error: 'invalid_grant' } }));
  await checkout.getByText('Cash at the door').tap();
  for (const tab of [page, checkout]) await tab.getByText('You have been signed out').waitFor();
  // The reload discards what the page holds in memory, so the dialog and the form data have to
  // come from storage.
  await checkout.reload();
  await context.unroute('**/v2.0/token');
  await checkout.getByRole('dialog').getByRole('button', { name: 'Sign in' }).tap();
  await submitSignInForm(checkout);
  await order.tap();
  const thanks = checkout.getByRole('main').filter({ hasText: 'Thank you!' });
  // The `s` flag lets the dot match line breaks, as address and payment may be on different lines.
  await expect.poll(() => thanks.innerText()).toMatch(/7 Mill Lane.*Cash at the door/s);
});

/**
 * Fills in a form, and lets the session end when the shopper adds a second pizza. Each page then shows a dialog until
 * the shopper answers it.
 */
async function loseSessionInForm() {
  const { context, page } = await newPhone();
  await signIn(page, shop.address);
  await waitForAccount(page);
  const form = {
    words: page.getByLabel('Words on the box'),
    code: page.getByLabel('Code of the door'),
    cheese: page.getByRole('checkbox', { name: 'Extra cheese' }),
    thick: page.getByRole('radio', { name: 'Thick' }),
    note: page.getByLabel('For the driver'),
    pizzas: page.getByRole('spinbutton', { name: 'Pizzas' }),
  };
  // Returns the values in a fixed order: words, code, cheese, price, crust, pizzas, count.
  // `emptyForm` and the other expected arrays have to keep to it.
  const readForm = async () => {
    await form.words.waitFor();
    const price = await page.getByTestId('price').innerText();
    return [
      await form.words.inputValue(),
      await form.code.inputValue(),
      await form.cheese.isChecked(),
      price,
      await form.thick.isChecked(),
      await form.pizzas.inputValue(),
      await page.getByTestId('count').innerText(),
    ];
  };
  /** Opens the tray with the note, and returns its text. If `words` is set, it types them first. */
  const note = async (words?: string) => {
    await page.getByTestId('delivery').tap();
    if (words) await form.note.fill(words);
    const value = await form.note.inputValue();
    // Going back closes the tray. The wait after it keeps the next step from meeting a tray that
    // is still open.
    await page.goBack();
    await form.note.waitFor({ state: 'detached' });
    return value;
  };
  await page.goto(`${shop.address}/pizza`);
  await form.words.fill('For Zoë');
  await form.code.fill('4711');
  for (const choice of ['Extra cheese', 'Thick']) await page.getByText(choice).tap();
  await note('Ring twice');
  // Extra cheese and the thick crust together raise the price from 9, as in `emptyForm`, to 10.5.
  expect(await readForm()).toEqual(['For Zoë', '4711', true, '10.5', true, '1', '1']);
  const refusal = { status: 400, json: { error: 'invalid_grant' } };
  await context.route('**/v2.0/token', (route) => route.fulfill(refusal));
  await context.route('**/api/pizzas', (route) => route.fulfill({ status: 401, json: {} }));
  await page.getByRole('button', { name: '+ Pizzas' }).tap();
  await page.getByText('You have been signed out').waitFor();
  await context.unroute('**/v2.0/token');
  // Playwright asks the route that was added last first, so this one overrides the 401 above
  // without removing it.
  await context.route('**/api/pizzas', (route) => route.fulfill({ json: {} }));
  expect(await page.evaluate(readStoredTexts)).not.toContain('4711');
  return {
    page,
    readForm,
    note,
    // Limited to the dialog, because the page behind it can have a button with the same name.
    pressInDialog: (name: string) => page.getByRole('dialog').getByRole('button', { name }).tap(),
  };
}

/**
 * The values of an untouched form, in the order of `readForm`.
 */
const emptyForm = ['', '', false, '9', false, '1', '1'];

test('signing in again restores the form once, without its secret fields', async () => {
  const { page, readForm, note, pressInDialog } = await loseSessionInForm();
  await pressInDialog('Sign in');
  const countRequest = page.waitForRequest('**/api/pizzas');
  await submitSignInForm(page);
  // The quantity is 2 because the tap that met the end of the session isn't lost. The code of the
  // door stays empty, as it was never stored.
  await expect.poll(readForm).toEqual(['For Zoë', '', true, '10.5', true, '2', '2']);
  expect((await countRequest).postData()).toContain('quantity=2');
  const sent = page.waitForRequest('**/api/pizza');
  await page.getByRole('button', { name: 'Next' }).tap();
  expect((await sent).postData()).toMatch(/price=10.5.*cheese=true.*crust=thick.*note=Ring/);
  expect(await note()).toBe('Ring twice');
  await page.goto(`${shop.address}/pizza`);
  // The form was restored once already, so opening the page again starts with nothing filled in.
  expect([await readForm(), await note()]).toEqual([emptyForm, '']);
});

test('a stored form is shown neither to guests nor to another account', async () => {
  const { page, readForm, pressInDialog } = await loseSessionInForm();
  await page.goto(`${shop.address}/pizza`);
  // After `goto` the shopper is a guest, so the stored form must not show up yet.
  expect(await readForm()).toEqual(emptyForm);
  await pressInDialog('Sign in');
  await page.getByRole('button', { name: 'Create an account' }).tap();
  await page.getByLabel('Name').fill('Ivo Marin');
  await page.getByLabel('Email').fill('ivo@zuvo.example');
  await page.getByLabel('Password').fill('something long');
  await page.getByRole('button', { name: 'Create account' }).tap();
  await page.waitForURL(`${shop.address}/pizza`);
  expect(await readForm()).toEqual(emptyForm);
  // The other account doesn't just see an empty form: the stored words are gone from the phone.
  expect(await page.evaluate(readStoredTexts)).not.toContain('Zoë');
});

test('signing out in one tab doesn’t hide the result of an order in another tab', async () => {
  const { context, page, checkout, order } = await openAccountAndCheckout();
  // The promise resolves with the route itself. The order then stays pending until `continue` is
  // called, which leaves time to sign out in the other tab.
  const sentOrder = new Promise<Route>((resolve) => void context.route('**/api/cart/order', resolve));
  await order.tap();
  const orderRequest = await sentOrder;
  // A tab in the background can't be tapped.
  await page.bringToFront();
  await page.getByRole('button', { name: 'Sign out' }).tap();
  await page.getByText('25 minutes').waitFor();
  await orderRequest.continue();
  await checkout.getByText('This has reached us.').waitFor();
  expect(new URL(checkout.url()).pathname).toBe('/home');
});

test('ten refused requests in two tabs renew the token once, and all succeed', async () => {
  const { context, receivedTokens, page } = await newPhone();
  await signIn(page, shop.address);
  await waitForAccount(page);
  // Five parts in each of two tabs make the ten requests. The node id has to match the
  // `targetNodeId` that the route below derives from the address: `/api/part/3` ends in 3, which
  // gives `part-3`.
  const parts = [1, 2, 3, 4, 5].map((part) => ({
    type: 'contentFragment',
    parameters: {
      nodeId: `part-${part}`,
      event: { type: 'get', url: `${shop.address}/api/part/${part}` },
      skeleton: { type: 'sizedBox' },
      child: { type: 'sizedBox' },
    },
  }));
  const tabs = [page, await context.newPage()];
  for (const tab of tabs) {
    await tab.goto(shop.address);
    await tab.getByText('25 minutes').waitFor();
    // Requests from the start of the app should be over before the tokens are counted and the
    // routes are set.
    await tab.waitForLoadState('networkidle');
  }
  await context.route('**/api/shop/account**', (route) =>
    route.fulfill({ json: { render: [{ type: 'page', body: parts }] } }),
  );
  const earlier = receivedTokens.length;
  // The token in use is declared invalid from here on. Whatever token the renewal brings is
  // accepted.
  const refused = receivedTokens.at(-1)?.access_token;
  const statuses: number[] = [];
  await context.route('**/api/part/*', async (route) => {
    const isRefused = route.request().headers()['x-token'] === refused;
    statuses.push(isRefused ? 401 : 200);
    if (isRefused) return route.fulfill({ status: 401, json: {} });
    const { pathname } = new URL(route.request().url());
    const targetNodeId = `part-${pathname.at(-1)}`;
    const widget = { type: 'text', parameters: { text: 'A part has come' } };
    return route.fulfill({ json: { action: { partialUpdates: [{ targetNodeId, widget }] } } });
  });

  // Tabs in the background can't be tapped, so the test clicks by script.
  const press = (button: HTMLElement) => button.click();
  await Promise.all(tabs.map((tab) => tab.getByRole('button', { name: 'Account' }).evaluate(press)));
  for (const tab of tabs) await expect.poll(() => tab.getByText('A part has come').count()).toBe(5);
  // Only the successes are counted exactly. How many requests are refused first depends on how
  // many leave before the new token is there.
  expect(statuses.filter((status) => status === 200)).toHaveLength(10);
  expect(receivedTokens).toHaveLength(earlier + 1);
});

test('a link with another person’s authorization code signs nobody in', async () => {
  // Two contexts share no cookies or storage, so the second phone knows nothing of the sign-in
  // that the first one started.
  const [attacker, victim] = [await newPhone(), await newPhone()];
  let address = '';
  // The attacker keeps the authorization code unused.
  await attacker.context.route('**/v2.0/token', (route) => route.abort());
  // Listens before the sign-in, because the app may leave the redirect address quickly.
  attacker.page.on('framenavigated', (frame) => {
    if (frame.url().includes('/oauth/redirect')) address = frame.url();
  });
  await signIn(attacker.page, shop.address);
  await expect.poll(() => address).toContain('code=');
  // Tries the link with the state of the first phone, with an empty one and with none. For
  // example, `?state=b&code=a` becomes `?state=&code=a` and then `?code=a`.
  for (const link of [address, address.replace(/state=\w+/, 'state='), address.replace(/state=\w+&?/, '')]) {
    await victim.page.goto(link);
    await victim.page.getByText('25 minutes').waitFor();
    expect(victim.page.url()).toBe(`${shop.address}/home`);
  }
  await victim.page.goto(`${shop.address}/account`);
  await waitForSignInInvitation(victim.page);
  // The code must not even be exchanged: no token response has reached the second phone.
  expect(victim.receivedTokens).toEqual([]);
});

test('a shopper can leave the sign-in page and start again, even in two tabs at once', async () => {
  const { context, page } = await newPhone();
  await openSignIn(page, shop.address);
  await page.goBack();
  await waitForSignInInvitation(page);
  const other = await context.newPage();
  // Each tab now has a sign-in of its own under way. Cancelling the one in `page` must not break
  // the one in `other`.
  for (const tab of [page, other]) await openSignIn(tab, shop.address);
  await page.getByRole('button', { name: 'Not now' }).tap();
  await waitForSignInInvitation(page);
  await submitSignInForm(other);
  // Signing in or out applies to all tabs.
  for (const tab of [other, page]) await waitForAccount(tab);
  await other.getByRole('button', { name: 'Sign out' }).tap();
  await page.getByText('25 minutes').waitFor();
});

test('a shopper can sign up, and an account from another country can switch to that country and sign in there', async () => {
  const { page } = await newPhone();
  await openSignIn(page, shop.address);
  await page.getByRole('button', { name: 'Create an account' }).tap();
  await page.getByLabel('Name').fill('Noor Haddad');
  await page.getByLabel('Email').fill('noor@zuvo.example');
  await page.getByLabel('Password').fill('something long');
  await page.getByRole('button', { name: 'Create account' }).tap();
  await page.getByText('Hello, Noor').waitFor();

  // A separate phone, because the first one is signed in by now.
  const elsewhere = await newPhone();
  await signIn(elsewhere.page, shop.address, 'carla@zuvo.example');
  await elsewhere.page.getByText('Your account belongs to Colombia').waitFor();
  await elsewhere.page.getByRole('button', { name: 'Go to Colombia' }).tap();
  await elsewhere.page.getByRole('button', { name: 'Sign in' }).tap();
  await submitSignInForm(elsewhere.page, 'carla@zuvo.example');
  await elsewhere.page.getByText('Hello, Carla').waitFor();
});

test('the notice about an account from another country isn’t shown to the next person on the phone', async () => {
  const { page } = await newPhone();
  await signIn(page, shop.address, 'carla@zuvo.example');
  await page.getByText('Your account belongs to Colombia').waitFor();
  await page.goto(`${shop.address}/languages`);
  // `count` doesn't wait, so without this heading it could return 0 for a page that is still
  // empty.
  await page.getByRole('heading', { name: 'Country', exact: true }).waitFor();
  expect(await page.getByText('Your account belongs').count()).toBe(0);
  await signIn(page, shop.address);
  await waitForAccount(page);
});

test.each([
  ['has cached', ['--disable-back-forward-cache']],
  ['has not cached', []],
])(
  'signing in returns to a page that the browser %s, and the sign-in leaves no entry in the history',
  async (_, without) => {
    // Playwright turns off the back-forward cache with a default argument. Leaving that argument
    // out turns the cache on.
    const browser = await chromium.launch({ executablePath, ignoreDefaultArgs: without });
    openContexts.push(browser);
    const page = await browser.newPage({ hasTouch: true });
    await page.goto(`${shop.address}/privacy`);
    await page.getByText('Advertising').waitFor();
    await openSignIn(page, shop.address);
    // The sign-in also works if the shopper goes back and then forward again.
    await page.goBack({ waitUntil: 'commit' });
    await waitForSignInInvitation(page);
    // A page from the back-forward cache isn't loaded again, so the test waits for the navigation
    // to be committed and not for a load event.
    await page.goForward({ waitUntil: 'commit' });
    await submitSignInForm(page, undefined, 'wrong');
    await page.getByRole('alert').waitFor();
    await submitSignInForm(page);
    await waitForAccount(page);
    expect(page.url()).toBe(`${shop.address}/account`);
    // A single step back from the account page has to lead to the privacy page, which shows that
    // the sign-in pages left no entry between them.
    await page.goBack({ waitUntil: 'commit' });
    await page.getByText('Advertising').waitFor();
  },
);

test('a second tap on the sign-in button doesn’t interrupt the sign-in', async () => {
  const { context, page } = await newPhone();
  await openSignIn(page, shop.address);
  await page.getByLabel('Email').fill('alex@zuvo.example');
  await page.getByLabel('Password').fill('delivery');
  const sent: Route[] = [];
  await context.route('**/sign-in/*', (route) => void sent.push(route));
  // Measured before the first tap, so that the second tap hits the same place whatever state the
  // button is in by then.
  const { x = 0, y = 0 } = (await page.getByRole('button', { name: 'Sign in' }).boundingBox()) ?? {};
  // Taps at bare coordinates, without Playwright's checks of the button and without the reaction
  // delay from `waitBeforeTaps`.
  const tap = () => page.touchscreen.tap(x + 20, y + 20);
  await tap();
  await expect.poll(() => sent).toHaveLength(1);
  await tap();
  await sent[0]?.continue();
  await waitForAccount(page);
  // One POST means that the second tap neither sent the form again nor loaded the page anew.
  expect(sent.map((route) => route.request().method())).toEqual(['POST']);
});

test('choices for messages are sent at the next start when the consent service was down', async () => {
  const { context, page } = await newPhone();
  await signIn(page, shop.address);
  await waitForAccount(page);
  await page.goto(shop.address);
  await page.getByRole('switch', { name: 'Your orders: Email' }).tap();
  await context.route('**/api/consent/**', (route) => route.abort());
  // The wait has to begin together with the tap, or the failure could be over before anybody
  // listens.
  await Promise.all([page.waitForEvent('requestfailed'), page.getByRole('button', { name: 'Save' }).tap()]);
  await context.unroute('**/api/consent/**');
  const receipt = page.waitForRequest('**/consentreceipts');
  await page.reload();
  // Waits for the answer too, so that the backend has the choice before the second phone asks for
  // it.
  await (await receipt).response();

  const other = await newPhone();
  await signIn(other.page, shop.address);
  await waitForAccount(other.page);
  await other.page.goto(`${shop.address}/privacy`);
  await other.page.getByText('How we write to you').tap();
  const isOn = (name: string) => other.page.getByRole('switch', { name: `Your orders: ${name}` }).isChecked();
  await other.page.getByRole('switch', { name: 'Your orders: Email' }).waitFor();
  // Only the switch that was tapped has changed, and the second phone can know this only from the
  // backend.
  expect([await isOn('Email'), await isOn('Push')]).toEqual([true, false]);
});

/**
 * Addresses the authorization server directly, without the app. With a session left, the server
 * wouldn't need to ask for the password.
 */
function createAuthorizationUrl(): string {
  const query = new URLSearchParams({
    response_type: 'code',
    client_id: 'zuvo-app',
    redirect_uri: `${shop.address}/oauth/redirect`,
    scope: 'openid',
  });
  return `${shop.address}/api/identity/zuvo/sign_in_US/oauth2/v2.0/authorize?${query}`;
}

/** Runs in the page: returns everything that the app has stored where scripts can read it, except its own code. */
async function readStoredTexts(): Promise<string> {
  const names = await caches.keys();
  const files = await Promise.all(
    names.map(async (name) => {
      const cache = await caches.open(name);
      // Reads the stored responses of a cache through its keys, which are requests.
      const responses = await Promise.all((await cache.keys()).map((key) => cache.match(key)));
      const isCode = (response?: Response) => /javascript/.test(response?.headers.get('content-type') ?? '');
      return Promise.all(
        responses.map((response) => (response?.type === 'opaque' || isCode(response) ? '' : response?.text())),
      );
    }),
  );
  // Spreading turns the storage objects into plain ones with their entries. IndexedDB isn't
  // included; `countSecrets` looks there.
  return JSON.stringify([{ ...localStorage }, { ...sessionStorage }, history.state, files]);
}

/**
 * Runs in the page: returns the number of stored secrets that belong to the shopper. The encryption key and the shop's
 * settings don't count.
 */
function countSecrets(): Promise<number> {
  return new Promise((resolve, reject) => {
    // Without a version number, an existing database opens in the version it has.
    const opening = indexedDB.open('orvanta.secrets');
    opening.onerror = reject;
    opening.onsuccess = () => {
      const looking = opening.result.transaction('secrets').objectStore('secrets').getAllKeys();
      // The pattern covers the whole name: `persistent:x` isn't counted, but `my encryption key`
      // would be. Keys in IndexedDB needn't be strings, hence the conversion below.
      const stays = /^(encryption key|persistent:.*)$/;
      looking.onsuccess = () => resolve(looking.result.filter((name) => !stays.test(String(name))).length);
    };
  });
}
