/*
 * Draws web views in a browser and checks which actions run, what the frame shows, and which URLs
 * and origins the rules accept. `draw` stores its result in the shared `drawn`, from which the
 * assertions read the runs and problems. Pages come from the app's own origin or from `bank`,
 * because browsers let the app look into the first kind only. Checks that depend on loading or
 * messages poll, while the script chain and the URL rules are also called directly, without
 * drawing.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawNodes } from '../testing';
import { runScriptChainWithResultActions } from './runScriptChain';
import { isAllowedOrigin, startsWithDeepLink } from './urlRules';

let drawn: Drawn;
// Some tests draw nothing. Then `drawn` is unset, or still holds what an earlier test drew, which
// gets a second `remove`.
afterEach(() => drawn?.remove());

const payment = '/api/web/payment.html';
/** An origin with the same pages, which the browser treats as another website. */
const bank = `http://bank.localhost:${location.port}`;
const go = (url: string) => ({ type: 'navigation', url });
const fallback = { type: 'text', key: 'sorry', parameters: { text: 'Not here' } };

function draw(parameters: object) {
  drawn = drawNodes([{ type: 'webView', key: 'web', parameters }]);
  // The page is in an iframe inside the view's own iframe. Its `contentDocument` is null for
  // another origin, so `find` works only for pages on the app's origin.
  const frame = () => drawn.element.querySelector('iframe')?.contentDocument?.querySelector('iframe');
  return {
    frame,
    /** Waits until the web page contains an element, and returns it. */
    async find(selector: string): Promise<HTMLElement> {
      await expect.poll(() => frame()?.contentDocument?.querySelector(selector)).toBeTruthy();
      return frame()?.contentDocument?.querySelector(selector) as HTMLElement;
    },
  };
}

const actionUrls = () => drawn.runs.map(({ action }) => action.url);

test.each([
  ['confirmed', '/thanks'],
  ['declined', '/checkout'],
])('after a payment was %s on the web page, the action for %s runs', async (outcome, url) => {
  const { find } = draw({
    url: payment,
    successUrl: `${payment}?payment=confirmed`,
    successAction: go('/thanks'),
    errorUrl: `${payment}?payment=declined`,
    errorAction: go('/checkout'),
  });
  (await find(`[value=${outcome}]`)).click();
  // The loaded URL must equal the whole `successUrl` or `errorUrl`, including the query. The exact
  // list also shows that the opposite action didn't run.
  await expect.poll(actionUrls).toEqual([url]);
  expect(drawn.problems).toEqual([]);
});

test.each<[rules: string[], expected: string[]]>([
  [[bank], ['/heard']],
  [['http://*.localhost:*', bank.replace('bank', '*')], ['/heard']],
  [['https://bank.example', location.origin], []],
])(
  'a message from another origin runs the action of its channel only if the origin matches %j',
  async (allowedOriginRules, expected) => {
    draw({
      url: bank + payment,
      javascriptChannels: [
        { name: 'payment', allowedOriginRules, onMessageReceived: go('/heard') },
        { name: 'payment', allowedOriginRules: ['*'], onMessageReceived: go('/all') },
        { name: 'other', allowedOriginRules: ['*'], onMessageReceived: go('/other') },
      ],
    });
    // The channel that allows any origin comes after the restricted one, so "/all" proves that the
    // message arrived and that a missing "/heard" was a refusal, not a delay.
    await expect.poll(actionUrls).toEqual([...expected, '/all']);
  },
);

test('deep links open in the app, and links to hosts that are not allowed do nothing', async () => {
  const { find, frame } = draw({ url: '/api/web/terms.html', allowedDeepLinks: ['/product'] });
  const link = (await find('a')) as HTMLAnchorElement;
  // The link can exist before the view counts the page as loaded, so the test waits for both.
  await expect.poll(() => drawn.element.querySelector('[aria-busy=false]')).not.toBeNull();
  link.click();
  // There is no polling here, so the action has to run during the click itself.
  expect(actionUrls()).toEqual([`${location.origin}/product?id=orange_juice`]);
  expect(drawn.runs[0]?.action.parameters).toHaveProperty('deeplink');
  link.href = bank;
  link.click();
  // `bank` begins with no deep link, and its host isn't among the allowed ones, so the second
  // click adds no run.
  expect(actionUrls()).toHaveLength(1);
  expect(frame()?.contentDocument?.contains(link)).toBe(true);
});

test.each([
  [undefined, 'This page can’t be shown here.'],
  [fallback, 'Not here'],
])(
  'when a web page leads to a host that is not allowed, a message appears, and the reload button returns to the first page',
  async (widget, message) => {
    const { frame } = draw({ url: bank + payment, allowNavigationControls: true, onNotAllowedWidget: widget });
    await expect.poll(() => drawn.find('web').ariaBusy).toBe('false');
    const page = frame()?.contentWindow;
    // Browsers let a script set the location of a window with another origin, although it can't
    // read it.
    if (page) page.location.href = bank.replace('bank', 'thief');
    const alert = () => drawn.element.querySelector('[role=alert]')?.textContent;
    await expect.poll(alert).toBe(message);
    drawn.find('web_reload_button').click();
    await expect.poll(() => [alert(), frame()?.hidden]).toEqual([undefined, false]);
  },
);

test.each([
  '<a href="payment.html" target="_blank">Pay</a>',
  '<form action="payment.html" target="_top"><button>Pay</button></form>',
])('%s opens inside the web view, as the app has no other windows', async (html) => {
  const { find } = draw({ url: '/api/web/terms.html' });
  const link = await find('a');
  await expect.poll(() => drawn.find('web').ariaBusy).toBe('false');
  link.outerHTML = html;
  // Setting `outerHTML` leaves `link` detached, so the new element must be looked up. The selector
  // matches the link itself, or the button inside the form.
  (await find('[target=_blank], [target] > button')).click();
  await find('[value=confirmed]');
});

// Empty entries in `allowedDomains` are dropped, so the second row allows only "bank.example", not
// the app's host. The last two rows fail earlier, because `resolveHttpUrl` returns undefined for
// their schemes.
test.each([
  { url: payment, allowedUrlDomain: false },
  { url: payment, allowedUrlDomain: false, allowedDomains: ['', 'bank.example'] },
  { url: 'javascript:alert(1)', allowedDomains: [''] },
  { url: 'data:text/html,hello', allowedDomains: [''] },
])('shows the fallback node instead of the web page for %j', (parameters) => {
  draw({ ...parameters, onNotAllowedWidget: fallback });
  expect(drawn.element.querySelector('iframe')).toBeNull();
  expect(drawn.find('sorry').textContent).toBe('Not here');
});

test.each([
  [payment, []],
  [bank + payment, [bank + payment]],
])('there is a link to open %s in the browser only if it has another origin than the app', (url, expected) => {
  draw({ url });
  const links = [...drawn.element.querySelectorAll<HTMLAnchorElement>('a[target=_blank]')];
  expect(links.map(({ href }) => href)).toEqual(expected);
});

test('a web page that could not load because the phone was offline loads when it is back online', async () => {
  const offline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const { frame } = draw({ url: bank + payment });
  await expect.poll(() => frame()?.hidden).toBe(true);
  expect(drawn.find('web').ariaBusy).toBe('true');
  // The mock must end before the event, or a listener that reads `navigator.onLine` would still
  // get false.
  offline.mockRestore();
  dispatchEvent(new Event('online'));
  await expect.poll(() => [frame()?.hidden, drawn.find('web').ariaBusy]).toEqual([false, 'false']);
});

test('the navigation buttons are visible below the web page, also in a tray', async () => {
  const parameters = { url: payment, allowNavigationControls: true };
  const end = () => drawn.find('web_close_button').getBoundingClientRect().bottom;
  draw(parameters);
  expect(end()).toBeLessThanOrEqual(innerHeight);
  const content = { type: 'webView', key: 'web', parameters };
  drawn.redraw([{ type: 'tray', key: 'pay', parameters: { trayType: 'closable', child: fallback, content } }]);
  drawn.find('pay').click();
  await expect.poll(end).toBeLessThanOrEqual(innerHeight);
});

test('a script can read the web page, but not the shopper’s data', async () => {
  const script = { whenFind: go('/found'), whenNotFind: go('/missing'), onError: go('/fault') };
  draw({
    url: payment,
    jsVanillaEvaluator: {
      ...script,
      jsVanillaCode: 'document.querySelector("h1").textContent',
      toFind: '$12.40',
      // biome-ignore lint/suspicious/noThenProperty: documents use the key "then"
      then: { ...script, jsVanillaCode: 'parent.localStorage.length', toFind: '0' },
    },
  });
  // The first script finds "$12.40", so `then` starts. The second throws on `parent.localStorage`,
  // which leads to `onError`; if it could read the storage, "/found" or "/missing" would be here
  // instead.
  await expect.poll(actionUrls).toEqual(['/found', '/fault']);
});

test('a repeated script runs until it finds the text, even if the shopper visits another origin, and stops with the page', async () => {
  // The first answer is empty without its quotes and doesn't match, undefined stands for a page of
  // another origin, and the third becomes "ok" and ends the loop.
  const answers = ['""', undefined, '"ok"'];
  const actions = { whenFind: vi.fn(), alwaysExecute: vi.fn(), onError: vi.fn() };
  // biome-ignore lint/suspicious/noThenProperty: documents use the key "then"
  const rest = { whenNotFind: undefined, then: undefined };
  const script = { jsVanillaCode: '', toFind: 'ok', loop: true, loopWaitMs: 1, ...actions, ...rest };
  const end = new AbortController();
  const find = () => {
    const answer = answers.shift();
    return answer === undefined ? undefined : Promise.resolve(answer);
  };
  await runScriptChainWithResultActions(script, find, end.signal);
  expect(Object.values(actions).map((action) => action.mock.calls.length)).toEqual([1, 1, 0]);
  end.abort();
  // The aborted signal makes the call return before it asks for an answer. `answers` is empty by
  // now, so a loop that ignored the signal would never end.
  await runScriptChainWithResultActions(script, find, end.signal);
  expect(actions.alwaysExecute).toHaveBeenCalledOnce();
});

test.each([
  ['https://shop.example', 'https://shop.example/cart', true],
  ['https://shop.example', 'https://shop.example', true],
  ['https://shop.example', 'https://shop.example.thief.example/', false],
  ['https://shop.example', 'https://shop.example@thief.example/', false],
  ['https://shop.example/pro', 'https://shop.example/product', true],
  ['zuvo://', 'zuvo://product?id=cola', true],
  ['', 'https://shop.example/', false],
])('the deep link "%s" matches %s: %s', (link, address, expected) => {
  expect(startsWithDeepLink(address, [link])).toBe(expected);
});

test.each([
  ['https://pay.example/', true],
  ['https://*.example', true],
  ['*', true],
  ['https://*.pay.example', false],
  ['http://pay.example', false],
  ['https://*', false],
  ['pay.example', false],
  ['', false],
])('the rule "%s" allows messages from https://pay.example: %s', (rule, expected) => {
  expect(isAllowedOrigin('https://pay.example', [rule])).toBe(expected);
});
