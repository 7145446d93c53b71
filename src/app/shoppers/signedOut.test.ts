import { expect, test, vi } from 'vitest';
import { Random } from '../../../tests/random';
import { type ActionResult, emptyResult, endedSessionResult, failedResult } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { delay } from '../../platform/timeLimits';
import { setUpFakeTimersAndDocument } from './setUpFakeTimersAndDocument';
import { ShopDocuments } from './shopDocuments';
import { createSimulatedPhone, startApp } from './simulatedPhone';
import { SimulatedShop } from './simulatedShop';
import { SimulationLog } from './simulationLog';

vi.mock('react', async (original) => ({ ...(await original()), ...(await import('./hooks')).hooks }));
setUpFakeTimersAndDocument();

const kind = { pages: 'one' } as const;

/**
 * A shop that saves the latest size, and responds to a change without any new content. Its pages take longer than
 * changes.
 */
class QuietShop extends SimulatedShop {
  refuses = false;

  override async handleRequest({ method, parameters }: BackendCall): Promise<ActionResult> {
    const isChange = method === 'post';
    const isTheirs = this.isSignedIn;
    const render = new ShopDocuments(kind, '').buildPage('/home', this.storedValues, 0, {}, 0);
    await delay(isChange ? 100 : 150);
    if (!isTheirs) return { ...endedSessionResult, outcome: isChange ? 'refused' : 'done' };
    if (!isChange) return { ...emptyResult, render };
    if (this.refuses) return failedResult;
    this.storedValues = { ...this.storedValues, size: parameters.size ?? this.storedValues.size ?? '' };
    return emptyResult;
  }
}

async function shopper() {
  const log = new SimulationLog();
  const shop = new QuietShop(kind, new Random(1), log);
  const phone = createSimulatedPhone(shop);
  const calm = () => vi.advanceTimersByTimeAsync(5000);
  let app = startApp(phone, shop, log);
  await calm();
  return {
    shop,
    calm,
    reload: () => app.screen.controller.reloadNowOrLater(),
    set: (name: string, value: string) => app.screen.setOrPressControl(name, value),
    async setAndWait(size: string) {
      app.screen.setOrPressControl('size', size);
      await calm();
    },
    async signInAgain(isSignedIn = true) {
      await calm();
      app.stop();
      shop.isSignedIn = isSignedIn;
      app = startApp(phone, shop, log, app.navigation.pages, app.getFormAtSignOut());
      await calm();
    },
    /** The size that the control shows, and the size in the page's state. */
    sizes: () => [app.screen.readControl('size'), app.screen.cartState?.get('size')],
  };
}

type Shopper = Awaited<ReturnType<typeof shopper>>;

test.each<[when: string, happens: (shopper: Shopper) => Promise<void>, size: string]>([
  [
    'the shop had taken another size before',
    async ({ shop, setAndWait, signInAgain }) => {
      await setAndWait('4');
      shop.isSignedIn = false;
      await setAndWait('5');
      await signInAgain();
    },
    '5',
  ],
  [
    'an order had taken another size along',
    async ({ shop, set, calm, setAndWait, signInAgain }) => {
      shop.isSignedIn = false;
      await setAndWait('4');
      await signInAgain();
      set('order', '1');
      await calm();
      shop.isSignedIn = false;
      await setAndWait('5');
      await signInAgain();
    },
    '5',
  ],
  [
    'a page that was asked for before still came',
    async ({ shop, reload, set, signInAgain }) => {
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
    'their session ended once more before the page came',
    async ({ shop, setAndWait, signInAgain }) => {
      shop.isSignedIn = false;
      await setAndWait('5');
      await signInAgain(false);
      await signInAgain();
    },
    '5',
  ],
  [
    'the shop refuses the next one',
    async ({ shop, setAndWait, signInAgain }) => {
      shop.isSignedIn = false;
      await setAndWait('5');
      await signInAgain();
      shop.refuses = true;
      await setAndWait('6');
    },
    '0',
  ],
])('whoever signs in again finds one size, in the control and beside it, though %s', async (_, happens, size) => {
  const someone = await shopper();
  await happens(someone);
  expect(someone.sizes()).toEqual([size, size]);
});
