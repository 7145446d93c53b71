import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawNodes } from '../testing';
import { runScriptWithActions } from './runScriptWithActions';
import { isAllowedOrigin, startsWithDeepLink } from './urlRules';

let drawn: Drawn;
afterEach(() => drawn?.remove());

const payment = '/api/web/payment.html';
/** The same pages under the address of somebody else. */
const bank = `http://bank.localhost:${location.port}`;
const go = (url: string) => ({ type: 'navigation', url });
const sorry = { type: 'text', key: 'sorry', parameters: { text: 'Not here' } };

function draw(parameters: object) {
  drawn = drawNodes([{ type: 'webView', key: 'web', parameters }]);
  const frame = () => drawn.element.querySelector('iframe')?.contentDocument?.querySelector('iframe');
  return {
    frame,
    /** Something on the page, once it has come. */
    async find(selector: string): Promise<HTMLElement> {
      await expect.poll(() => frame()?.contentDocument?.querySelector(selector)).toBeTruthy();
      return frame()?.contentDocument?.querySelector(selector) as HTMLElement;
    },
  };
}

const asked = () => drawn.runs.map(({ action }) => action.url);

test.each([
  ['confirmed', '/thanks'],
  ['declined', '/checkout'],
])('a payment that is %s leads on to %s', async (how, url) => {
  const { find } = draw({
    url: payment,
    successUrl: `${payment}?payment=confirmed`,
    successAction: go('/thanks'),
    errorUrl: `${payment}?payment=declined`,
    errorAction: go('/checkout'),
  });
  (await find(`[value=${how}]`)).click();
  await expect.poll(asked).toEqual([url]);
  expect(drawn.problems).toEqual([]);
});

test.each<[rules: string[], heard: string[]]>([
  [[bank], ['/heard']],
  [['http://*.localhost:*', bank.replace('bank', '*')], ['/heard']],
  [['https://bank.example', location.origin], []],
])('hears a message of somebody else only when its origin is among %j', async (allowedOriginRules, heard) => {
  draw({
    url: bank + payment,
    javascriptChannels: [
      { name: 'payment', allowedOriginRules, onMessageReceived: go('/heard') },
      { name: 'payment', allowedOriginRules: ['*'], onMessageReceived: go('/all') },
      { name: 'other', allowedOriginRules: ['*'], onMessageReceived: go('/other') },
    ],
  });
  await expect.poll(asked).toEqual([...heard, '/all']);
});

test('opens links of the app in the app, and keeps the shopper from other hosts', async () => {
  const { find, frame } = draw({ url: '/api/web/terms.html', allowedDeepLinks: ['/product'] });
  const link = (await find('a')) as HTMLAnchorElement;
  await expect.poll(() => drawn.element.querySelector('[aria-busy=false]')).not.toBeNull();
  link.click();
  expect(asked()).toEqual([`${location.origin}/product?id=orange_juice`]);
  expect(drawn.runs[0]?.action.parameters).toHaveProperty('deeplink');
  link.href = bank;
  link.click();
  expect(asked()).toHaveLength(1);
  expect(frame()?.contentDocument?.contains(link)).toBe(true);
});

test.each([
  [undefined, 'This page can’t be shown here.'],
  [sorry, 'Not here'],
])('a page of somebody else that leads to a host that is not allowed leaves its buttons', async (widget, said) => {
  const { frame } = draw({ url: bank + payment, allowNavigationControls: true, onNotAllowedWidget: widget });
  await expect.poll(() => drawn.find('web').ariaBusy).toBe('false');
  const page = frame()?.contentWindow;
  if (page) page.location.href = bank.replace('bank', 'thief');
  const alert = () => drawn.element.querySelector('[role=alert]')?.textContent;
  await expect.poll(alert).toBe(said);
  drawn.find('web_reload_button').click();
  await expect.poll(() => [alert(), frame()?.hidden]).toEqual([undefined, false]);
});

test.each([
  '<a href="payment.html" target="_blank">Pay</a>',
  '<form action="payment.html" target="_top"><button>Pay</button></form>',
])('%s leads on within the view, as there are no other windows', async (way) => {
  const { find } = draw({ url: '/api/web/terms.html' });
  const link = await find('a');
  await expect.poll(() => drawn.find('web').ariaBusy).toBe('false');
  link.outerHTML = way;
  (await find('[target=_blank], [target] > button')).click();
  await find('[value=confirmed]');
});

test.each([
  { url: payment, allowedUrlDomain: false },
  { url: payment, allowedUrlDomain: false, allowedDomains: ['', 'bank.example'] },
  { url: 'javascript:alert(1)', allowedDomains: [''] },
  { url: 'data:text/html,hello', allowedDomains: [''] },
])('shows nothing of %j', (parameters) => {
  draw({ ...parameters, onNotAllowedWidget: sorry });
  expect(drawn.element.querySelector('iframe')).toBeNull();
  expect(drawn.find('sorry').textContent).toBe('Not here');
});

test.each([
  [payment, []],
  [bank + payment, [bank + payment]],
])('below %s stands a way to open it in the browser if it is a page of somebody else', (url, ways) => {
  draw({ url });
  const links = [...drawn.element.querySelectorAll<HTMLAnchorElement>('a[target=_blank]')];
  expect(links.map(({ href }) => href)).toEqual(ways);
});

test('a page that could not come while the phone was offline comes when it is online again', async () => {
  const offline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const { frame } = draw({ url: bank + payment });
  await expect.poll(() => frame()?.hidden).toBe(true);
  expect(drawn.find('web').ariaBusy).toBe('true');
  offline.mockRestore();
  dispatchEvent(new Event('online'));
  await expect.poll(() => [frame()?.hidden, drawn.find('web').ariaBusy]).toEqual([false, 'false']);
});

test('its buttons are on the screen together with the page, also in a tray', async () => {
  const parameters = { url: payment, allowNavigationControls: true };
  const end = () => drawn.find('web_close_button').getBoundingClientRect().bottom;
  draw(parameters);
  expect(end()).toBeLessThanOrEqual(innerHeight);
  const content = { type: 'webView', key: 'web', parameters };
  drawn.redraw([{ type: 'tray', key: 'pay', parameters: { trayType: 'closable', child: sorry, content } }]);
  drawn.find('pay').click();
  await expect.poll(end).toBeLessThanOrEqual(innerHeight);
});

test('a script sees the page, but nothing that is the shopper’s', async () => {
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
  await expect.poll(asked).toEqual(['/found', '/fault']);
});

test('looks until it finds, also when the shopper is on somebody else’s page meanwhile, and ends with its page', async () => {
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
  await runScriptWithActions(script, find, end.signal);
  expect(Object.values(actions).map((action) => action.mock.calls.length)).toEqual([1, 1, 0]);
  end.abort();
  await runScriptWithActions(script, find, end.signal);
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
])('the link "%s" stands for %s: %s', (link, address, holds) => {
  expect(startsWithDeepLink(address, [link])).toBe(holds);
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
])('the rule "%s" lets https://pay.example talk: %s', (rule, holds) => {
  expect(isAllowedOrigin('https://pay.example', [rule])).toBe(holds);
});
