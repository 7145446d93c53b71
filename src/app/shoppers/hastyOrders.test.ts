/*
 * Checks when an order that is tapped during or shortly after another change may reach the shop.
 * Each test opens an app on a `SlowShop` with fixed response times, changes something, taps and
 * moves the fake clock. Most then read `orderedDays`, where an empty list means that no order has
 * arrived, while others read the log or the controls.
 */
import { expect, test, vi } from 'vitest';
import { Random } from '../../../tests/random';
import { ActionDefinition } from '../../engine/actions/records';
import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { delay, reactionTimeMs } from '../../platform/timeLimits';
import { fakeBrowserAndTimeInEachTest } from './setUpFakeBrowser';
import { ShopDocumentBuilder } from './shopDocuments';
import { createDeviceWithMemoryStores, startApp } from './simulatedApp';
import { SimulatedShop } from './simulatedShop';
import { SimulationLog } from './simulationLog';

// Replaces some exports of React with the simulated hooks and keeps the rest. Vitest moves this
// call above the imports, so the factory has to import the hooks itself.
vi.mock('react', async (original) => ({ ...(await original()), ...(await import('./hooks')).hooks }));
fakeBrowserAndTimeInEachTest();

const kind = { pages: 'one' } as const;
/** How long the shop needs to send a page. */
const pageMs = 100;

/** A shop that needs two seconds to accept or refuse a change, and records the delivery day of each order. */
class SlowShop extends SimulatedShop {
  refuses = false;
  choiceMs = 2000;
  readonly orderedDays: (string | undefined)[] = [];

  override async respondOverUnreliableNetwork({ url, method, parameters }: BackendCall): Promise<ActionResult> {
    if (method !== 'post') {
      // The page is built before the delay, so it shows the values from when it was requested, not
      // from when it arrives.
      const render = new ShopDocumentBuilder(kind, this, '').buildPageDocument('/home', {}, 0);
      await delay(pageMs);
      return { ...emptyResult, render };
    }
    if (url === '/order') {
      // An order is handled at once, so it records the day stored at that moment, even if a new
      // choice is still waiting to be accepted.
      this.orderedDays.push(this.storedValues.day);
      return emptyResult;
    }
    await delay(this.choiceMs);
    // Read after the delay, so a refused change takes as long as an accepted one and leaves the
    // stored values untouched.
    if (this.refuses) return failedResult;
    // The defaults are also read after the delay. A change of "wrap" therefore keeps a day that
    // was accepted in the meantime.
    const { day = this.storedValues.day, wrap = this.storedValues.wrap } = parameters;
    this.storedValues = { ...this.storedValues, day: String(day), wrap: String(wrap) };
    return emptyResult;
  }
}

async function openShop() {
  const log = new SimulationLog();
  const shop = new SlowShop(kind, new Random(1), log);
  const device = createDeviceWithMemoryStores(shop);
  const app = startApp(device, shop, log);
  await vi.advanceTimersByTimeAsync(5000);
  return { log, shop, device, app };
}

// The day jumps back when the choice is refused, and the shopper may tap before noticing. The last
// two rows lie 100 ms on either side of the limit.
test.each([
  [0, []],
  [50, []],
  [250, []],
  [reactionTimeMs - 100, []],
  [reactionTimeMs + 100, ['0']],
])('an order %i ms after a refused choice reaches the shop with the days %j', async (delayMs, days) => {
  const { shop, app } = await openShop();
  shop.refuses = true;
  app.topScreen.setOrPressControl('day', '1');
  // Stops at the moment of the refusal, so that `delayMs` counts from when the page shows the old
  // day again.
  await vi.advanceTimersByTimeAsync(shop.choiceMs);
  expect(app.topScreen.readControl('day')).toBe('0');
  await vi.advanceTimersByTimeAsync(delayMs);
  app.topScreen.setOrPressControl('order', '1');
  // Leaves enough time for an order that was only held back to arrive after all.
  await vi.advanceTimersByTimeAsync(5000);
  expect(shop.orderedDays).toEqual(days);
});

test.each([
  [reactionTimeMs - 100, []],
  [reactionTimeMs + 100, ['1']],
])(
  'an order %i ms after an outdated page has changed the day reaches the shop with the days %j',
  async (delayMs, days) => {
    const { shop, app } = await openShop();
    // The day changes only in the shop, so the app learns of it from the next page.
    shop.storedValues = { ...shop.storedValues, day: '1' };
    app.topScreen.controller.sendChangesAndReloadWhenVisible('quietly');
    await vi.advanceTimersByTimeAsync(pageMs);
    expect(app.topScreen.readControl('day')).toBe('1');
    await vi.advanceTimersByTimeAsync(delayMs);
    app.topScreen.setOrPressControl('order', '1');
    await vi.advanceTimersByTimeAsync(5000);
    expect(shop.orderedDays).toEqual(days);
  },
);

// The order is tapped before the new page arrives. It may go out only if that page shows the same
// day as the one the shopper saw.
test.each([
  ['0', ['0']],
  ['1', []],
])('an order while the page reloads from day 0 to day %s reaches the shop with the days %j', async (...row) => {
  const [day, days] = row;
  const { shop, app } = await openShop();
  shop.storedValues = { ...shop.storedValues, day };
  // A button in a page can reload the page with this action.
  void app.topScreen.controller.scope.run(ActionDefinition.read({ type: 'get', url: 'action:reload_page' }), {});
  app.topScreen.setOrPressControl('order', '1');
  await vi.advanceTimersByTimeAsync(5000);
  expect(shop.orderedDays).toEqual(days);
});

type Shopper = Awaited<ReturnType<typeof openShop>>;

// The first item is both part of the test's title and the reason expected in the log.
test.each<[because: string, order: (shopper: Shopper) => void]>([
  [
    'the change before it failed: /day.',
    ({ shop, app }) => {
      shop.refuses = true;
      app.topScreen.setOrPressControl('day', '1');
      app.topScreen.setOrPressControl('order', '1');
    },
  ],
  [
    'it waits for /day.',
    ({ shop, app }) => {
      // With the usual 2 seconds, the order would wait for the answer. It is expected to give up
      // before 5 seconds have passed.
      shop.choiceMs = 5000;
      app.topScreen.setOrPressControl('day', '1');
      app.topScreen.setOrPressControl('order', '1');
    },
  ],
  [
    '/add is not finished, and nothing has changed since.',
    ({ app }) => {
      app.topScreen.setOrPressControl('add', '');
      app.topScreen.setOrPressControl('add', '');
    },
  ],
  [
    'the page /home has changed since the tap.',
    ({ shop, app }) => {
      app.topScreen.controller.sendChangesAndReloadWhenVisible();
      app.topScreen.setOrPressControl('order', '1');
      // Changes the day after the tap, so the shopper ordered with the old day on the page.
      shop.storedValues = { ...shop.storedValues, day: '1' };
    },
  ],
])('the log explains that an order is not sent because %s', async (because, order) => {
  const shopper = await openShop();
  order(shopper);
  await vi.advanceTimersByTimeAsync(10_000);
  const explanations = shopper.log.lines.filter((line) => line.includes('Not sent'));
  // Comparing the whole list also ensures that the refusal to send is logged exactly once.
  expect(explanations).toEqual([expect.stringContaining(`because ${because}`)]);
});

test('after a browser reload, a message says that a press may have reached the shop, and the page shows whether it has', async () => {
  const { log, shop, device, app } = await openShop();
  app.topScreen.setOrPressControl('wrap', '');
  // Long enough to send the press, but too short for the shop's answer. The shop still accepts it
  // after the app has gone, so the next page shows "yes".
  await vi.advanceTimersByTimeAsync(300);
  app.moveToBackground();
  app.unmountScreensAndMarkAsDead();
  // The new app gets the same device and page stack, so it finds what the old one has stored.
  const restartedApp = startApp(device, shop, log, app.navigation.pagesInStack);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(log.lines.at(-1)).toContain('This may have reached us');
  expect(restartedApp.topScreen.readControl('wrap')).toBe('yes');
});

test('an order after a browser reload is not sent if the page didn’t show the latest choice yet', async () => {
  const { log, shop, device, app } = await openShop();
  app.topScreen.setOrPressControl('day', '1');
  await vi.advanceTimersByTimeAsync(300);
  app.moveToBackground();
  app.unmountScreensAndMarkAsDead();
  const restartedApp = startApp(device, shop, log, app.navigation.pagesInStack);
  // Only 800 ms after the choice, the shop has not accepted it yet, so the restarted app has
  // loaded a page with the old day.
  await vi.advanceTimersByTimeAsync(500);
  expect(restartedApp.topScreen.readControl('day')).toBe('0');
  restartedApp.topScreen.setOrPressControl('order', '1');
  await vi.advanceTimersByTimeAsync(5000);
  // The choice does arrive in the end, but the order was tapped while the page showed "0", so it
  // must not go out with "1".
  expect([restartedApp.topScreen.readControl('day'), shop.orderedDays]).toEqual(['1', []]);
});
