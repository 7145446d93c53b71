import { expect, test, vi } from 'vitest';
import { Random } from '../../../tests/random';
import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { delay, reactionTimeMs } from '../../platform/timeLimits';
import { Diary } from './diary';
import { Documents } from './documents';
import { playInFakeTime } from './fakeTime';
import { newPhone, startApp } from './phone';
import { Shop } from './shop';

vi.mock('react', async (original) => ({ ...(await original()), ...(await import('./hooks')).hooks }));
playInFakeTime();

const kind = { pages: 'one' } as const;

/** A shop that takes or refuses a day after two seconds, and notes the day of each order. */
class SlowShop extends Shop {
  refuses = false;
  choiceMs = 2000;
  readonly orderedDays: (string | undefined)[] = [];

  override async request({ url, method, parameters }: BackendCall): Promise<ActionResult> {
    if (method !== 'post') {
      const render = new Documents(kind, '').page('/home', this.has, 0, {}, 0);
      await delay(100);
      return { ...emptyResult, render };
    }
    if (url === '/order') {
      this.orderedDays.push(this.has.day);
      return emptyResult;
    }
    await delay(this.choiceMs);
    if (this.refuses) return failedResult;
    const { day = this.has.day, wrap = this.has.wrap } = parameters;
    this.has = { ...this.has, day: String(day), wrap: String(wrap) };
    return emptyResult;
  }
}

async function openShop() {
  const diary = new Diary();
  const shop = new SlowShop(kind, new Random(1), diary);
  const phone = newPhone(shop);
  const app = startApp(phone, shop, diary);
  await vi.advanceTimersByTimeAsync(5000);
  return { diary, shop, phone, app };
}

test.each([
  [0, []],
  [50, []],
  [250, []],
  [reactionTimeMs - 100, []],
  [reactionTimeMs + 100, ['0']],
])('an order %i ms after a choice was refused has the days %j', async (delayMs, days) => {
  const { shop, app } = await openShop();
  shop.refuses = true;
  app.screen.set('day', '1');
  await vi.advanceTimersByTimeAsync(shop.choiceMs);
  expect(app.screen.read('day')).toBe('0');
  await vi.advanceTimersByTimeAsync(delayMs);
  app.screen.set('order', '1');
  await vi.advanceTimersByTimeAsync(5000);
  expect(shop.orderedDays).toEqual(days);
});

type Shopper = Awaited<ReturnType<typeof openShop>>;

test.each<[because: string, order: (shopper: Shopper) => void]>([
  [
    'the change before it failed: /day.',
    ({ shop, app }) => {
      shop.refuses = true;
      app.screen.set('day', '1');
      app.screen.set('order', '1');
    },
  ],
  [
    'it waits for /day.',
    ({ shop, app }) => {
      shop.choiceMs = 5000;
      app.screen.set('day', '1');
      app.screen.set('order', '1');
    },
  ],
  [
    '/add is not finished, and nothing has changed since.',
    ({ app }) => {
      app.screen.set('add', '');
      app.screen.set('add', '');
    },
  ],
  [
    'the page /home has changed since the tap.',
    ({ shop, app }) => {
      app.screen.controller.reloadNowOrLater();
      app.screen.set('order', '1');
      shop.has = { ...shop.has, day: '1' };
    },
  ],
])('developers read that an order is not sent because %s', async (because, order) => {
  const shopper = await openShop();
  order(shopper);
  await vi.advanceTimersByTimeAsync(10_000);
  const told = shopper.diary.lines.filter((line) => line.includes('Not sent'));
  expect(told).toEqual([expect.stringContaining(`because ${because}`)]);
});

test('whoever reads after a reload that a press may have reached the shop sees whether it has', async () => {
  const { diary, shop, phone, app } = await openShop();
  app.screen.set('wrap', '');
  await vi.advanceTimersByTimeAsync(300);
  app.leave();
  app.end();
  const next = startApp(phone, shop, diary, app.navigation.pages);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(diary.lines.at(-1)).toContain('This may have reached us');
  expect(next.screen.read('wrap')).toBe('yes');
});

test('an order waits until the page shows what was chosen before the app was loaded anew', async () => {
  const { diary, shop, phone, app } = await openShop();
  app.screen.set('day', '1');
  await vi.advanceTimersByTimeAsync(300);
  app.leave();
  app.end();
  const next = startApp(phone, shop, diary, app.navigation.pages);
  await vi.advanceTimersByTimeAsync(500);
  expect(next.screen.read('day')).toBe('0');
  next.screen.set('order', '1');
  await vi.advanceTimersByTimeAsync(5000);
  expect([next.screen.read('day'), shop.orderedDays]).toEqual(['1', []]);
});
