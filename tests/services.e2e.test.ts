import { decodeJwt, decodeProtectedHeader } from 'jose';
import type { Route } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startShop } from './shop';

/** Tests that shoppers can use the shop when its services fail in any way. */
let server: Awaited<ReturnType<typeof startShop>>;

beforeAll(async () => {
  server = await startShop();
});
afterAll(() => server?.close());

const services = { flags: '**/api/flags', configuration: '**/config/core' };
const faults: Readonly<Record<string, (route: Route) => Promise<void> | undefined>> = {
  'is down': (route) => route.abort(),
  fails: (route) => route.fulfill({ status: 503, contentType: 'application/json', body: '' }),
  'never responds': () => undefined,
  'returns a hotel’s web page': (route) => route.fulfill({ contentType: 'text/html', body: '<h1>Welcome</h1>' }),
  'returns invalid data': (route) => route.fulfill({ json: { auth: 5, security: { variables: [] }, action: 'none' } }),
};

test.each(Object.keys(faults))('the first page works when every service %s', async (fault) => {
  const context = await server.phoneWithoutApp();
  const page = await context.newPage();
  const address = page.getByText('25 minutes');
  const checkThatPageResponds = async () => {
    await address.waitFor();
    await page.getByRole('button', { name: 'Categories' }).tap();
    await page.getByRole('heading', { name: 'Categories' }).click({ trial: true });
  };

  // At first only the feature flag service fails. The configuration has to load once, because it contains the path of
  // the first page.
  await page.route(services.flags, (route) => faults[fault]?.(route));
  await page.goto(server.address);
  await checkThatPageResponds();

  await page.route(services.configuration, (route) => faults[fault]?.(route));
  await page.goto(server.address);
  await checkThatPageResponds();
  await context.close();
});

test('the first start waits for a slow configuration, and can be repeated when it fails', async () => {
  const context = await server.phoneWithoutApp();
  const page = await context.newPage();

  await page.clock.install();
  const requested = new Promise<Route>((resolve) => void page.route(services.configuration, resolve));
  await page.goto(server.address);
  const configuration = await requested;
  await page.clock.fastForward(7000);
  await configuration.continue();
  await page.getByRole('button', { name: 'Search', exact: true }).waitFor();
  await context.close();

  const other = await (await server.phoneWithoutApp()).newPage();
  await other.route(services.configuration, (route) => route.abort());
  await other.goto(server.address);
  const retry = other.getByRole('button', { name: 'Try again' });
  await retry.waitFor();
  await other.unroute(services.configuration);
  await retry.tap();
  await other.getByRole('button', { name: 'Search', exact: true }).waitFor();
  await other.context().close();
});

test('the request for the first page identifies the phone with a signed token', async () => {
  const context = await server.phoneWithoutApp();
  const page = await context.newPage();
  const requested = page.waitForRequest('**/api/shop/home**');
  await page.goto(server.address);
  const headers = await (await requested).allHeaders();
  const token = headers['x-device-token'] ?? '';
  expect(decodeProtectedHeader(token)).toEqual({ alg: 'RS256', typ: 'JWT', kid: 'sample-shop' });
  expect(decodeJwt(token)).toMatchObject({ sub: headers['x-device-id'], app_version: '1.6.4' });
  expect(headers).toMatchObject({ 'track-targeting': 'false', 'x-analytics-context': btoa('{}') });
  await context.close();
});
