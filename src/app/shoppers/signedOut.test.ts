/*
 * Ends a simulated shopper's session at awkward moments, signs in again, and checks that the size
 * control and the page's state agree. Each case gets a new shopper, whose helpers act on the
 * current app, which `signInAgain` replaces. Fixed delays and fake time decide which response
 * arrives first.
 */
import { expect, test, vi } from 'vitest';
import { Random } from '../../../tests/random';
import { type ActionResult, emptyResult, endedSessionResult, failedResult } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { delay } from '../../platform/timeLimits';
import { fakeBrowserAndTimeInEachTest } from './setUpFakeBrowser';
import { ShopDocumentBuilder } from './shopDocuments';
import { createDeviceWithMemoryStores, startApp } from './simulatedApp';
import { SimulatedShop } from './simulatedShop';
import { SimulationLog } from './simulationLog';

vi.mock('react', async (original) => ({ ...(await original()), ...(await import('./hooks')).hooks }));
fakeBrowserAndTimeInEachTest();

const kind = { pages: 'one' } as const;

/**
 * A shop that saves the latest size, and responds to a change without any new content. Its pages take longer than
 * changes.
 */
class QuietShop extends SimulatedShop {
  refuses = false;

  override async respondOverUnreliableNetwork({ method, parameters }: BackendCall): Promise<ActionResult> {
    const isChange = method === 'post';
    // Read before the delay, so a request made during the session is answered normally even if the
    // session ends meanwhile.
    const hadSession = this.isSignedIn;
    // The page is built at the time of the request, so it can be older than a change that is
    // answered sooner.
    const render = new ShopDocumentBuilder(kind, this, '').buildPageDocument('/home', {}, 0);
    await delay(isChange ? 100 : 150);
    if (!hadSession) return { ...endedSessionResult, outcome: isChange ? 'refused' : 'done' };
    if (!isChange) return { ...emptyResult, render };
    if (this.refuses) return failedResult;
    // A change without a size, such as a note, keeps the stored one.
    this.storedValues = { ...this.storedValues, size: parameters.size ?? this.storedValues.size ?? '' };
    return emptyResult;
  }
}

async function startShopper() {
  const log = new SimulationLog();
  const shop = new QuietShop(kind, new Random(1), log);
  const device = createDeviceWithMemoryStores(shop);
  const waitUntilIdle = () => vi.advanceTimersByTimeAsync(5000);
  let app = startApp(device, shop, log);
  await waitUntilIdle();
  return {
    shop,
    waitUntilIdle,
    reload: () => app.topScreen.controller.sendChangesAndReloadWhenVisible(),
    set: (name: string, value: string) => app.topScreen.setOrPressControl(name, value),
    async setAndWait(size: string) {
      app.topScreen.setOrPressControl('size', size);
      await waitUntilIdle();
    },
    async signInAgain(isSignedIn = true) {
      await waitUntilIdle();
      app.unmountScreensAndMarkAsDead();
      shop.isSignedIn = isSignedIn;
      // In these arguments, `app` is still the old app, which hands over its open pages and the
      // form kept at sign-out.
      app = startApp(device, shop, log, app.navigation.pagesInStack, app.formAtSignOut);
      await waitUntilIdle();
    },
    /** The size that the control shows, and the size in the page's state. */
    readSizes: () => [app.topScreen.readControl('size'), app.topScreen.cartState?.get('size')],
  };
}

type Shopper = Awaited<ReturnType<typeof startShopper>>;

test.each<[when: string, happens: (shopper: Shopper) => Promise<void>, size: string]>([
  [
    'the shop had stored another size before',
    async ({ shop, setAndWait, signInAgain }) => {
      await setAndWait('4');
      shop.isSignedIn = false;
      await setAndWait('5');
      await signInAgain();
    },
    '5',
  ],
  [
    'another size was sent with an order',
    async ({ shop, set, waitUntilIdle, setAndWait, signInAgain }) => {
      shop.isSignedIn = false;
      await setAndWait('4');
      await signInAgain();
      // The order takes the restored 4 along, so the next sign-in must bring back 5 and not the
      // size already sent.
      set('order', '1');
      await waitUntilIdle();
      shop.isSignedIn = false;
      await setAndWait('5');
      await signInAgain();
    },
    '5',
  ],
  [
    'a page that was requested before the change arrives after it',
    async ({ shop, reload, set, signInAgain }) => {
      // The page is requested at 0 ms and takes 150 ms. A change sent at 10 ms is answered at 110
      // ms, so the older page arrives last.
      reload();
      await vi.advanceTimersByTimeAsync(10);
      shop.isSignedIn = false;
      set('size', '5');
      set('note', 'Ring twice');
      await signInAgain();
    },
    '5',
  ],
  [
    'the session ends again before the page arrives',
    async ({ shop, setAndWait, signInAgain }) => {
      shop.isSignedIn = false;
      await setAndWait('5');
      // The app restarts while the session is still over, so 5 must survive a second restart.
      await signInAgain(false);
      await signInAgain();
    },
    '5',
  ],
  [
    'the shop refuses the next size',
    async ({ shop, setAndWait, signInAgain }) => {
      shop.isSignedIn = false;
      await setAndWait('5');
      await signInAgain();
      // The shop stores neither size: 5 came after the session had ended, and 6 fails. Control and
      // state must both return to 0, not to the restored 5.
      shop.refuses = true;
      await setAndWait('6');
    },
    '0',
  ],
])('after a new sign-in, the control and the page’s state have the same size, even if %s', async (_, happens, size) => {
  const shopper = await startShopper();
  await happens(shopper);
  expect(shopper.readSizes()).toEqual([size, size]);
});
