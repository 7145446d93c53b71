import { expect, test, vi } from 'vitest';
import { Random } from '../../../tests/random';
import { type ActionResult, emptyResult, endedSessionResult, failedResult } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { delay } from '../../platform/timeLimits';
import { Diary } from './diary';
import { Documents } from './documents';
import { playInFakeTime } from './fakeTime';
import { newPhone, startApp } from './phone';
import { Shop } from './shop';

vi.mock('react', async (original) => ({ ...(await original()), ...(await import('./hooks')).hooks }));
playInFakeTime();

const kind = { pages: 'one' } as const;

/** A shop that has what it was told last, and says nothing to that. Its pages take longer. */
class QuietShop extends Shop {
  refuses = false;

  override async request({ method, parameters }: BackendCall): Promise<ActionResult> {
    const isChange = method === 'post';
    const isTheirs = this.isSignedIn;
    const render = new Documents(kind, '').page('/home', this.has, 0, {}, 0);
    await delay(isChange ? 100 : 150);
    if (!isTheirs) return { ...endedSessionResult, outcome: isChange ? 'refused' : 'done' };
    if (!isChange) return { ...emptyResult, render };
    if (this.refuses) return failedResult;
    this.has = { ...this.has, size: parameters.size ?? this.has.size ?? '' };
    return emptyResult;
  }
}

async function shopper() {
  const diary = new Diary();
  const shop = new QuietShop(kind, new Random(1), diary);
  const phone = newPhone(shop);
  const calm = () => vi.advanceTimersByTimeAsync(5000);
  let app = startApp(phone, shop, diary);
  await calm();
  return {
    shop,
    calm,
    reload: () => app.screen.controller.reloadNowOrLater(),
    set: (name: string, value: string) => app.screen.set(name, value),
    async setAndWait(size: string) {
      app.screen.set('size', size);
      await calm();
    },
    async signInAgain(isSignedIn = true) {
      await calm();
      app.end();
      shop.isSignedIn = isSignedIn;
      app = startApp(phone, shop, diary, app.navigation.pages, app.left());
      await calm();
    },
    /** What the control says, and what the page calculates with. */
    sizes: () => [app.screen.read('size'), app.screen.state?.get('size')],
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
