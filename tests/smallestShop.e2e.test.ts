/*
 * Starts one shop process and one browser for the tests below and drives the web app through
 * Playwright as a shopper would. Where a test needs special answers, it replaces parts of the
 * backend with routes: `phoneWithPages` adds paths to the shop's configuration, and `openRecipe`
 * builds on it to serve a recipe from the manual. Examples come from the manual's chapters through
 * `findAndParseChapter`, so a documented example that stops working makes a test fail. The tests
 * share `shop`, `browser` and `address`, which `beforeAll` sets. Each test opens its own browser
 * context, so routes and browser storage don't reach the next one.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Browser, BrowserContext, Page } from 'playwright';
import { afterAll, beforeAll, expect, inject, test } from 'vitest';
import { findAndParseChapter } from '../gallery/chapters';
import {
  cartPageWithMistakes,
  firstPageWithMistakes,
  priceResponseWithMistakes,
  responsesWithMistakes,
  themeWithMistakes,
} from './mistakes';
import { openBrowser } from './shop';

/** Tests the small shop from the manual. */
let shop: ChildProcess;
let browser: Browser;
/**
 * Serves as the beginning of URLs and as an allowed origin, so it must have neither a path nor a
 * slash at the end.
 */
let address: string;

beforeAll(async () => {
  const file = join(import.meta.dirname, '../gallery/smallestShop.mjs');
  // Port 0 asks for any free port, so the address isn't known until the shop prints it.
  shop = spawn('node', [file], { env: { ...process.env, APP: inject('app'), PORT: '0' } });
  // This reads just the first chunk of output, so the address must be the first thing that the
  // shop prints, with nothing else in that chunk. Waiting for it also keeps the tests from
  // starting before the shop does.
  const [output] = await once(shop.stdout as NonNullable<ChildProcess['stdout']>, 'data');
  address = String(output).trim();
  browser = await openBrowser();
});
afterAll(async () => {
  // If `beforeAll` fails halfway, `browser` or `shop` is still undefined. The optional calls let
  // the cleanup go on and stop what did start.
  await browser?.close();
  shop?.kill();
});

test('the small shop sells pizzas for the price on the button, and no page reports an error', async () => {
  const phone = await browser.newContext();
  const page = await phone.newPage();
  const warnings: string[] = [];
  // The listener is attached before the first navigation, because messages from an earlier moment
  // would be lost.
  page.on('console', (message) => {
    if (['error', 'warning'].includes(message.type())) warnings.push(message.text());
  });
  await page.goto(address);
  await page.getByText('Funghi').click();
  await page.getByText('Add to the cart').click();
  await page.getByText('Funghi is in your cart').waitFor();
  await page.getByRole('button', { name: 'Your cart' }).click();
  const order = page.getByRole('button', { name: 'Order for $10.50' });
  await order.waitFor();
  // A second page of the same context shares cookies and storage with the first one, so both tabs
  // belong to the same shopper and cart.
  const other = await phone.newPage();
  await other.goto(`${address}/pizza?name=Diavola`);
  await other.getByText('Add to the cart').click();
  await other.getByText('Diavola is in your cart').waitFor();
  // This button still shows the total from before the other tab added a pizza. The click must not
  // order at that price: the page shows the new total instead, $10.50 + $11.00 = $21.50, and the
  // next click places the order, which empties the cart.
  await order.click();
  await page.getByRole('button', { name: 'Order for $21.50' }).click();
  await page.getByText('It is empty').waitFor();
  expect(warnings).toEqual([]);
});

test('the manual’s product page can order twice, and opens the cart', async () => {
  const page = await browser.newPage();
  const { pieces = [] } = findAndParseChapter('product-page') ?? {};
  // Pieces of a chapter hold either a document or code. The test takes the first of each: the
  // document becomes the page, and the code is sent unchanged as the response to an order.
  const [document] = pieces.flatMap((piece) => ('document' in piece ? [piece.document] : []));
  const [answer] = pieces.flatMap((piece) => ('code' in piece ? [piece.code] : []));
  const orders: object[] = [];
  await page.route('**/api/pizza*', (route) => route.fulfill({ json: { render: [document] } }));
  await page.route('**/api/cart/add', (route) => {
    // The app sends an order as a URL-encoded form. As a plain object, it can be compared field by
    // field, and its values are strings, so an amount is '1' and not 1.
    orders.push(Object.fromEntries(new URLSearchParams(route.request().postData() ?? '')));
    return route.fulfill({ contentType: 'application/json', body: answer ?? '' });
  });
  await page.goto(`${address}/pizza`);
  const add = page.getByRole('button', { name: 'Add to cart' });
  await add.click();
  await page.getByRole('button', { name: 'Cart (1)' }).waitFor();
  await page.getByText('Large bottle').click();
  await page.getByRole('button', { name: '+ Lemonade' }).click();
  await add.click();
  const lemonade = { product: 'lemonade', size: 'small', amount: '1', key: '7f3a' };
  // The first order has the page's initial choices. The clicks on the large bottle and on the plus
  // button change size and amount for the second one. The test doesn't enter the new key: it has
  // to come from the response to the first order. `toMatchObject` also compares the length of the
  // lists, so a third order would fail.
  await expect.poll(() => orders).toMatchObject([lemonade, { ...lemonade, size: 'large', amount: '2', key: 'c05e' }]);
  await page.getByRole('button', { name: 'Cart (1)' }).click();
  // This is the shop's real cart. It is empty although the button says 1, because the route above
  // answered both orders and they didn't reach the backend.
  await page.getByText('It is empty').waitFor();
  // The previous page may still be visible during the transition, and it has a back button, too.
  await page.getByRole('banner').filter({ hasText: 'Your cart' }).getByRole('button', { name: 'Back' }).click();
  await add.waitFor();
});

// Each press is one attempt to pay, and the attempts of a row run one after the other on the same
// checkout page. 'Pay' must be last, as it leads away from that page. 'Back' is the app's own
// button, so it only occurs where the app shows the service in a frame.
test.each([
  ['inside the app', ['Cancel', 'Back', 'Pay']],
  ['where no frame may show it', ['Cancel', 'Pay']],
  ['in a tab', ['Cancel', 'Pay']],
])('the manual’s payment page works %s: the buttons %j lead to the receipt', async (place, presses) => {
  const { pieces = [] } = findAndParseChapter('payment') ?? {};
  // Documents and code are told apart by their position in the chapter: two documents and six
  // pieces of code. Moving or inserting a piece in the manual changes what these names refer to.
  const [pay, again] = pieces.flatMap((piece) => ('document' in piece ? [piece.document] : []));
  const [payment = '', paid, cancelled, resumed = '', wayBack, inTab] = pieces.flatMap((piece) =>
    'code' in piece ? [piece.code] : [],
  );
  const { action, render } = JSON.parse(payment);
  const isInTab = place === 'in a tab';
  // The header `x-frame-options: DENY` makes the browser refuse to show the service in a frame, so
  // the payment has to continue in a tab.
  const headers: Record<string, string> = place === 'inside the app' ? {} : { 'x-frame-options': 'DENY' };
  const open = JSON.stringify({ action });
  // The payment's current state, as the backend would know it. `/api/pay` resets it, the service's
  // pages below set it to paid or cancelled, and the state and receipt paths read it.
  let state = open;
  const street = { type: 'inputText', parameters: { label: 'Street', formId: 'street' } };
  // The values are functions, because some answers depend on `state` at the time of the request.
  // The receipt, for example, is '{}' until `state` equals `paid`.
  const answers: Readonly<Record<string, () => string | undefined>> = {
    '/api/checkout': () => JSON.stringify({ ...JSON.parse(resumed), render: [{ type: 'page', body: [street, pay] }] }),
    '/api/pay': () => {
      // Without this reset, the next attempt would begin with the result of the previous one, such
      // as a cancelled payment.
      state = open;
      return isInTab ? inTab : '{}';
    },
    '/api/payment': () => JSON.stringify({ action, render: [isInTab ? { type: 'page', body: [again] } : render[0]] }),
    '/api/payment/state': () => state,
    '/api/payment/receipt': () => (state === paid ? paid : '{}'),
    '/api/payment/back.html': () => wayBack,
    '/api/order': () =>
      '{"render":[{"type":"page","body":[{"type":"text","parameters":{"text":"It is in the oven"}}]}]}',
  };
  const phone = await phoneWithPages(['/checkout', '/payment', '/order']);
  // `pay` also matches the longer paths that begin with `/api/payment`, so this route handles
  // every path in `answers`. A matching path that isn't listed there gets an empty body.
  await phone.route(/\/api\/(checkout|pay|order)/, (route) => {
    const { pathname } = new URL(route.request().url());
    const contentType = pathname.endsWith('.html') ? 'text/html' : 'application/json';
    return route.fulfill({ contentType, body: answers[pathname]?.() ?? '' });
  });
  await phone.route('https://pay.example/**', (route) => {
    const [, done] = /(paid|cancelled)$/.exec(route.request().url()) ?? [];
    if (done) state = (done === 'paid' ? paid : cancelled) ?? '';
    const back = `<script>location = '${address}/api/payment/back.html?key=7f3a'</script>`;
    const body = done ? back : '<a href="/paid">Pay</a> <a href="/cancelled">Cancel</a>';
    return route.fulfill({ contentType: 'text/html', headers, body });
  });

  const page = await phone.newPage();
  await page.goto(`${address}/checkout`);
  await page.getByLabel('Street').fill('7 Mill Lane');
  for (const press of presses) {
    // The wait for the tab has to begin before the clicks, or the tab could open unnoticed. Inside
    // the app, `tab` is false, and that also selects the frame below.
    const tab = place !== 'inside the app' && phone.waitForEvent('page');
    await page.getByRole('button', { name: 'Pay $10.50' }).click();
    // With the place 'in a tab', the response of `/api/pay` opens the tab without a further click.
    if (tab && !isInTab) await page.getByText('Open in the browser').click();
    // The frame must have stopped moving. Otherwise the click would miss its target.
    if (!tab) await page.locator('[data-state=shown] iframe').waitFor();
    // Inside the app, the service's page is two levels deep: a frame within a frame of the app's
    // page.
    const service = tab ? await tab : page.frameLocator('iframe').frameLocator('iframe');
    await (press === 'Back' ? page.getByRole('button', { name: 'Back' }) : service.getByText(press)).click();
    // The tab has to close again after the payment or the cancellation, which leaves the app's
    // page alone.
    await expect.poll(() => phone.pages().length).toBe(1);
    // After 'Cancel' and 'Back', the shopper is on the checkout page again, and the street that
    // was filled in once before the loop must still be there.
    if (press === 'Pay') await page.getByText('It is in the oven').waitFor();
    else await expect.poll(() => page.getByLabel('Street').inputValue()).toBe('7 Mill Lane');
    // A frame that is still closing would be found by the next attempt's locators.
    await expect.poll(() => page.locator('iframe').count()).toBe(0);
  }
});

/** Returns a phone for which the shop has additional pages. */
async function phoneWithPages(paths: readonly string[]): Promise<BrowserContext> {
  const phone = await browser.newContext();
  // Fetches the real configuration and adds a copy of its first route for each path, so the new
  // routes have all properties that the app expects. For '/checkout', the copy gets the
  // `processedUrl` '/api/checkout'. The route belongs to the context and is in place before a page
  // opens, since the app reads the configuration when it starts.
  await phone.route('**/config/core', async (route) => {
    const configuration = await (await route.fetch()).json();
    const { routes } = configuration.action.save;
    for (const path of paths) routes.push({ ...routes[0], path, processedUrl: `/api${path}` });
    await route.fulfill({ json: configuration });
  });
  return phone;
}

/**
 * The fields of a submitted form. Their values are text, even for a checkbox, which sends 'true'
 * or 'false'.
 */
type Fields = Readonly<Record<string, string>>;

/** Opens a recipe of the manual. `answers` creates the backend's responses, by path. The first one is the recipe's page. */
async function openRecipe(name: string, answers: Readonly<Record<string, (fields: Fields, recipe: object) => object>>) {
  const recipe = findAndParseChapter('recipes')?.examples[name] as object;
  // Every key becomes a page in the configuration, also those that only answer a form.
  const phone = await phoneWithPages(Object.keys(answers));
  await phone.route('**/api/**', async (route) => {
    const request = route.request();
    // The keys of `answers` have no '/api': a request for `/api/cake/order` is answered by
    // '/cake/order'.
    const answer = answers[new URL(request.url()).pathname.replace('/api', '')];
    const fields = Object.fromEntries(new URLSearchParams(request.postData() ?? ''));
    // Paths without an answer fall through to the shop itself, so menus, flags and the like stay
    // real.
    return answer ? route.fulfill({ json: answer(fields, recipe) }) : route.fallback();
  });
  const page = await phone.newPage();
  // Object keys keep the order in which they were written, so the page that should open must be
  // the first key.
  await page.goto(`${address}${Object.keys(answers)[0]}`);
  return page;
}

/**
 * Creates the smallest response that shows a page with the given elements.
 */
const createPage = (...body: object[]) => ({ render: [{ type: 'page', body }] });
const createText = (text: string) => ({ type: 'text', parameters: { text } });

test('a form with several steps keeps its content when the shopper goes back', async () => {
  // Takes the place of the backend's storage. The keys must equal the names of the form's fields,
  // because `/prescription/keep` stores values under the name that the app sends.
  const savedFields: Record<string, string> = { penicillin: 'no', others: '' };
  const next = { type: 'button', parameters: { text: 'Begin', onTap: { type: 'navigation', url: '/allergies' } } };
  const page = await openRecipe('The second of three steps', {
    '/person': () => createPage(next),
    '/allergies': (_, recipe) => {
      // Puts the saved values into the recipe, as a backend would. Replacing text avoids a search
      // through the nested elements, but it relies on the exact wording in the manual, and it
      // changes just the first match of each text.
      const step = JSON.stringify(recipe)
        .replace('"groupValue":"no"', `"groupValue":"${savedFields.penicillin}"`)
        .replace('"initialValue":""', `"initialValue":"${savedFields.others}"`);
      return { render: [JSON.parse(step)] };
    },
    '/prescription/keep': ({ about = '', ...fields }) => {
      // `about` names the field that changed, and the form has its value under that name. With
      // `about=others` and `others=Nuts`, 'Nuts' is saved as `others`, and the remaining fields
      // are ignored.
      savedFields[about] = fields[about] ?? '';
      return {};
    },
    '/prescription/check': () =>
      createPage(createText(`Penicillin: ${savedFields.penicillin}, others: ${savedFields.others}`)),
  });
  await page.getByText('Begin').click();
  await page.getByText('I am allergic').click();
  await page.getByLabel('Other allergies').fill('Nuts');
  await page.getByRole('button', { name: 'Back' }).click();
  // Until the old page is gone, its field could be mistaken for that of the page that opens next,
  // and the check for 'Nuts' would prove nothing.
  await page.getByLabel('Other allergies').waitFor({ state: 'detached' });
  await page.getByText('Begin').click();
  await expect.poll(() => page.getByLabel('Other allergies').inputValue()).toBe('Nuts');
  await page.getByLabel('Other allergies').fill('Nuts and milk');
  await page.getByText('Next').click();
  // This text is made from `savedFields`, so it shows that the last change was saved before the
  // next step was requested.
  await page.getByText('Penicillin: yes, others: Nuts and milk').waitFor();
});

test('an order only contains the choices in a tray that were saved', async () => {
  const orders: Fields[] = [];
  const page = await openRecipe('A cake', {
    '/cake': (_, recipe) => createPage(recipe),
    '/cake/order': (fields) => {
      orders.push(fields);
      // The number in the message lets the test wait for this very order, and not for the message
      // of an earlier one.
      return { action: { message: `Order ${orders.length}` } };
    },
  });
  const cherries = page.getByRole('checkbox');
  // `entries()` adds the index, so `place` is 0 for 'Close' and the loop waits for 'Order 1'.
  for (const [place, way] of ['Close', 'Save'].entries()) {
    await page.getByText('Size and cherries').click({ force: true });
    // The sheet shows the saved values, not those from the time when it was closed without saving.
    await expect.poll(() => cherries.isChecked()).toBe(false);
    await page.getByText('Large').click();
    await cherries.click();
    // Escape closes the sheet without saving, so the choices made above must be dropped.
    await (way === 'Save' ? page.getByText('Save').click() : page.keyboard.press('Escape'));
    await cherries.waitFor({ state: 'detached' });
    await page.getByRole('button', { name: 'Order' }).click();
    await page.getByText(`Order ${place + 1}`).waitFor();
  }
  const [closed, saved] = orders;
  expect([closed, saved]).toMatchObject([
    { size: 'small', cherries: 'false' },
    { size: 'large', cherries: 'true' },
  ]);
});

test('a chat sends each message once and no empty ones, and keeps what the shopper types meanwhile', async () => {
  const messages: string[] = [];
  // Returns the whole chat each time: the recipe, with its body replaced by the messages received
  // so far.
  const chat = (recipe: object) => ({ render: [{ ...recipe, body: messages.map(createText) }] });
  const page = await openRecipe('A chat', {
    '/chat': (_, recipe) => chat(recipe),
    '/chat/say': ({ message = '' }, recipe) => {
      messages.push(message);
      return chat(recipe);
    },
  });
  const field = page.getByLabel('Your message');
  const send = page.getByRole('button', { name: 'Send' });
  await field.fill('Is there rye?');
  await send.click();
  await page.getByText('Is there rye?').waitFor();
  // The field is empty now, so this click must not send anything. An empty message would appear in
  // `messages` at the end.
  await send.click();
  let answer = () => {};
  // Holds the next message back until `answer` is called. Routes of a page run before those of its
  // context, and `fallback` then passes the request on to the recipe's answer.
  await page.route('**/chat/say', async (route) => {
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    await route.fallback();
  });
  await field.fill('And buns?');
  await send.click();
  // The field has to be empty while the request is still waiting. What follows is typed before the
  // response arrives.
  await expect.poll(() => field.inputValue()).toBe('');
  await field.pressSequentially('Two');
  answer();
  await page.getByText('And buns?').waitFor();
  expect([await field.inputValue(), messages]).toEqual(['Two', ['Is there rye?', 'And buns?']]);

  // The route that was added last runs first, so it replaces the one that waits. After the
  // failure, the text must stay in the field for another attempt.
  await page.route('**/chat/say', (route) => route.fulfill({ status: 422, json: {} }));
  await send.click();
  await page.getByText('This did not work.').waitFor();
  expect(await field.inputValue()).toBe('Two');
});

test('on a developer’s machine, the console warns of properties without an effect', async () => {
  const page = await browser.newPage();
  const body = [{ type: 'text', key: 'hello', parameters: { text: 'Hello', colour: 'red' } }];
  await page.route('**/api/menu', (route) => route.fulfill({ json: { render: [{ type: 'page', body }] } }));
  // The wait begins before the navigation. It takes the first warning, so another warning before
  // the expected one fails the test.
  const advice = page.waitForEvent('console', (message) => message.type() === 'warning');
  await page.goto(address);
  expect((await advice).text()).toBe('/api/menu: text "hello": There is no property "colour".');
});

test('the console reports exactly the mistakes that the manual explains', async () => {
  const manual = await readFile(join(import.meta.dirname, '../gallery/chapters/when-something-is-wrong.md'), 'utf8');
  // Takes the text between backticks from list items. The line "- `Some text.` A reason" gives
  // 'Some text.'. The lookahead ends the match at a backtick that is followed by a space or the
  // end of the line, so a sentence may contain backticks itself.
  const explainedSentences = [...manual.matchAll(/^- `(.+?)`(?= |$)/gm)].map(([, sentence]) => sentence);
  // A service worker could answer requests before the routes see them.
  const phone = await browser.newContext({ serviceWorkers: 'block' });
  // Three pages load partly the same responses, so one sentence may be reported several times. The
  // set keeps it once.
  const sentences = new Set<string>();
  phone.on('console', (message) => {
    if (!ignoredMessages.test(message.text())) sentences.add(message.text());
  });
  const unreachableUrl = 'http://localhost:9000/api/milk';
  await phone.route(unreachableUrl, (route) => route.abort());
  await phone.route('**/api/flags', (route) => route.fulfill({ status: 404 }));
  await phone.route('**/api/menu', (route) =>
    route.fulfill({ json: firstPageWithMistakes([...Object.keys(responsesWithMistakes), unreachableUrl]) }),
  );
  await phone.route('**/api/price', (route) => route.fulfill({ json: priceResponseWithMistakes }));
  // `...answer` comes last, so an answer can replace the content type and be wrong in that
  // respect, too.
  for (const [path, answer] of Object.entries(responsesWithMistakes))
    await phone.route(`**${path}*`, (route) => route.fulfill({ contentType: 'application/json', ...answer }));

  // The mistakes need different configurations, hence three pages: one with a faulty theme, one
  // without `reauthRoute`, and one that opens the faulty cart. They share a context, so one
  // listener hears them all.
  const [first, second, third] = [await phone.newPage(), await phone.newPage(), await phone.newPage()];
  await changeConfiguration(first, ({ themes, ...save }) => ({ ...save, themes: [...themes, themeWithMistakes] }));
  await first.goto(address);
  await first.getByRole('button', { name: 'Ask' }).click();
  // Taking `reauthRoute` out of the object leaves all other settings as they were.
  await changeConfiguration(second, ({ reauthRoute, ...save }) => save);
  await second.goto(`${address}/pizza`);
  await phone.route('**/api/cart*', (route) => route.fulfill({ json: cartPageWithMistakes }));
  await third.goto(address);
  await third.getByRole('button', { name: 'Cart' }).click();
  // Both lists are sorted, because the order of the messages isn't fixed. They must be equal, so
  // an explained sentence that isn't reported fails the test, as does a reported one that the
  // manual lacks.
  await expect.poll(() => [...sentences].toSorted(), { timeout: 100_000 }).toEqual(explainedSentences.toSorted());
});

/** Messages that the manual doesn't list: errors of the browser itself, and a second line that quotes the response. */
const ignoredMessages = /^TypeError: Failed to fetch|Failed to load|Playwright|Error on content type|: Invalid JSON\.$/;

/**
 * Names just the settings that the tests change. The others remain in the object at run time and
 * are passed on by the spreads.
 */
interface Save {
  readonly themes: readonly object[];
  readonly reauthRoute: string;
}

/**
 * Passes the real configuration's `save` through `change` for this page alone. Call it before the
 * page opens, because the app loads the configuration as it starts.
 */
async function changeConfiguration(page: Page, change: (save: Save) => object): Promise<void> {
  await page.route('**/config/core', async (route) => {
    const { action } = await (await route.fetch()).json();
    await route.fulfill({ json: { action: { ...action, save: change(action.save) } } });
  });
}

test('the backend can run on another port of the developer’s machine', async () => {
  const page = await browser.newPage();
  const backend = 'http://localhost:4711';
  await page.route('**/config/core', async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: (await response.text()).replaceAll('"/api/', `"${backend}/api/`) });
  });
  await page.route(`${backend}/**`, async (route) => {
    // No server has to run on that port: the request goes to the real shop, under its own address.
    const response = await route.fetch({ url: route.request().url().replace(backend, address) });
    // A different port is a different origin, so the browser hides the response from the app
    // without this header.
    await route.fulfill({ response, headers: { ...response.headers(), 'access-control-allow-origin': address } });
  });
  await page.goto(address);
  await page.getByText('Funghi').waitFor();
});

test('the console says which field of a response has the wrong type', async () => {
  const page = await browser.newPage();
  // `message` must be a text. The report names the response's path, followed by the path of the
  // field within it.
  const answer = { action: { message: {} }, render: [{ type: 'page', body: [] }] };
  await page.route('**/api/menu', (route) => route.fulfill({ json: answer }));
  const report = page.waitForEvent('console', (message) => message.text().startsWith('ReadError'));
  await page.goto(address);
  expect((await report).text()).toBe('ReadError: /api/menu.action.message: Expected a string, found an object.');
});

test('the app’s own pages have the shop’s colors, also in dark mode', async () => {
  const phone = await browser.newContext({ colorScheme: 'dark', serviceWorkers: 'block' });
  const page = await phone.newPage();
  await page.goto(address);
  await expectShopColors(page, 'Your cart');
  // The app stores the first page when the browser is idle.
  await page.waitForFunction(() => Object.keys(localStorage).some((key) => key.endsWith('last_first_page')));

  await page.goto(`${address}/licenses`);
  // During a transition, the previous page may still exist. This selects the one that is shown.
  const licenses = page.locator('[data-state=shown]').filter({ hasText: 'react' });
  const colour = '--qx-custom-surface-primary';
  await expect
    .poll(() => licenses.evaluate((element, name) => getComputedStyle(element).getPropertyValue(name), colour))
    .toBe('#b3261eff');

  await page.goto(`${address}/nowhere`);
  await expectShopColors(page, 'Go to home page');
  await page.getByRole('button', { name: 'Go to home page' }).click();
  await page.getByText('Funghi').waitFor();
  // Without a network, the product can't load, and the app shows its own page with a button to try
  // again.
  await phone.setOffline(true);
  await page.getByText('Funghi').click();
  await expectShopColors(page, 'Try again');
});

async function expectShopColors(page: Page, name: string): Promise<void> {
  const button = page.getByRole('button', { name });
  // Joins both values, so that one comparison covers them. The scheme has to be light although the
  // phone prefers dark.
  const colours = () =>
    button.evaluate((element) => {
      const { backgroundColor, colorScheme } = getComputedStyle(element);
      return `${backgroundColor}, ${colorScheme}`;
    });
  // This is the shop's red, #b3261e: b3 is 179, 26 is 38, and 1e is 30.
  await expect.poll(colours).toBe('rgb(179, 38, 30), light');
}
