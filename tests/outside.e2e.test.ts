/*
 * Watches the requests of a phone to see what reaches outside services while the shopper refuses,
 * grants and withdraws consent. One shop, started with the consent dialogs enabled, serves both
 * tests. The first test repeats the same order in each state and compares the recorded requests
 * and headers. The second answers the dialogs in one of two open tabs and expects both to follow.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { orderWine, signIn, startShop } from './shop';

/** Tests which data outside services receive, before and after the shopper has allowed it. */
let shop: Awaited<ReturnType<typeof startShop>>;

beforeAll(async () => {
  // Enables the dialog that asks for permission to track the shopper. Other tests skip it.
  vi.stubEnv('SHOP_QUIET', '');
  shop = await startShop();
});
afterAll(() => shop?.close());

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/**
 * Waits until the browser's history has no entry for a dialog any more. The app removes the entry after the dialog has
 * closed.
 */
async function waitForDialogToClose(page: Page): Promise<void> {
  // An entry without a path counts as a dialog. The test waits for this before it navigates on, as
  // the removal changes the history too.
  await page.waitForFunction(() => history.state.steps.every(({ path }: { path?: string }) => path));
}

async function orderAndLeaveApp(page: Page): Promise<void> {
  await orderWine(page, shop.address);
  // Simulates leaving the app, because it then sends all waiting events.
  await page.evaluate(() => {
    // `hidden` is normally read from the prototype, so a property on the document itself overrides
    // it.
    Object.defineProperty(document, 'hidden', { value: true });
    document.dispatchEvent(new Event('visibilitychange'));
  });
}

test('outside services receive nothing before the shopper consents, nor after the consent is withdrawn', async () => {
  const phone = await shop.phoneWithServiceWorker();
  const page = await phone.newPage();
  const outsideRequests: string[] = [];
  const headers = new Set<string>();
  page.on('request', (request) => {
    const { origin, pathname } = new URL(request.url());
    // Requests count as outside if they go to another origin or to the shop's own path for other
    // services. Both the path and the body are kept, so that events can be searched for later.
    if (origin !== shop.address || pathname.startsWith('/api/others/')) {
      outsideRequests.push(`${pathname} ${request.postData() ?? ''}`);
    }
    // Headers of the shop's own requests count too, because an identifier could travel there
    // without any outside request.
    for (const name of Object.keys(request.headers())) headers.add(name);
  });
  const personal = ['x-segment-id', 'x-fraud-detection-id', 'traceparent'];

  await page.goto(shop.address);
  await page.getByTestId('dialog.deny_button').tap();
  await waitForDialogToClose(page);
  await orderAndLeaveApp(page);
  expect(outsideRequests).toEqual([]);
  expect(personal.filter((name) => headers.has(name))).toEqual([]);

  await page.goto(`${shop.address}/privacy`);
  await page.getByText('Advertising').tap();
  await page.getByTestId('dialog.allow_button').tap();
  await button(page, 'Allow all').tap();
  await waitForDialogToClose(page);
  await orderAndLeaveApp(page);
  await expect.poll(() => outsideRequests.join()).toContain('"eventName":"Order Placed"');
  // The space after the name ends the path in the recorded text, so "risk" can't be matched by a
  // longer path that starts with it.
  for (const service of ['analytics', 'messages', 'attribution', 'risk', 'monitoring/v1/traces']) {
    expect(outsideRequests.join()).toContain(`/api/others/${service} `);
  }
  await page.goto(`${shop.address}/others`);
  await page.getByText('Order Placed').first().waitFor();

  // This tab gets its identifier while consent holds and stays open. It shows later whether
  // withdrawing consent in one tab also reaches another.
  const otherTab = await phone.newPage();
  await otherTab.goto(`${shop.address}/home`);
  await expect.poll(() => otherTab.evaluate(() => sessionStorage.getItem('fraud_detection_id'))).toBeTruthy();

  await page.goto(`${shop.address}/privacy`);
  await page.getByText('What we may learn').tap();
  await button(page, 'Only needed').tap();
  await waitForDialogToClose(page);
  // Emptying the array and the set in place matters, because the listener keeps adding to these
  // same objects.
  outsideRequests.length = 0;
  headers.clear();
  await orderAndLeaveApp(page);
  expect(outsideRequests).toEqual([]);
  expect(personal.filter((name) => headers.has(name))).toEqual([]);

  // Listens before the tap, so that the first request after it can't be missed.
  const nextRequest = otherTab.waitForRequest('**/api/**');
  await otherTab.getByRole('button', { name: 'Categories' }).last().tap();
  const headersOfOtherTab = (await nextRequest).headers();
  expect(personal.filter((name) => name in headersOfOtherTab)).toEqual([]);
  await phone.close();
});

test('consent dialogs appear one after the other, and an answer closes the dialog in all tabs', async () => {
  const phone = await shop.phoneWithServiceWorker();
  const page = await phone.newPage();
  await signIn(page, shop.address);
  await page.getByText('Hello, Alex').waitFor();
  const tabs = [page, await phone.newPage()];
  for (const tab of tabs) await tab.goto(shop.address);

  const questions = [
    ['Manage data privacy', 'Allow'],
    ['How may we write to you?', 'Save'],
  ] as const;
  // Both tabs have to show the question before one of them answers, else its disappearance in the
  // other would prove nothing.
  for (const [question, answer] of questions) {
    for (const tab of tabs) await tab.getByText(question).waitFor();
    await button(page, answer).tap();
    for (const tab of tabs) await tab.getByText(question).waitFor({ state: 'detached' });
  }
  // The third question is expected after a visit to the cart and the way back.
  await page.getByRole('button', { name: 'Open the cart' }).tap();
  await page.waitForURL('**/cart');
  await page.goBack();
  await page.getByText('Your data, your choice').waitFor();
});
