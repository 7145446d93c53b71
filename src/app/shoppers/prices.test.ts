/*
 * Checks that the sum on a cart page, and in an order, fits the amount and the price after the
 * shopper has changed the amount. openCart starts the app with a PricedShop, whose pages come from
 * buildCartPage. A test then changes the shop's price or sets controls, lets the fake time run,
 * and reads the state of the page or what the shop has kept of the order.
 */
import { expect, test, vi } from 'vitest';
import { Random } from '../../../tests/random';
import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { delay } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import { fakeBrowserAndTimeInEachTest } from './setUpFakeBrowser';
import { createSetReaction } from './shopDocuments';
import { createDeviceWithMemoryStores, startApp } from './simulatedApp';
import { SimulatedShop } from './simulatedShop';
import { SimulationLog } from './simulationLog';

// Vitest moves this call above the imports, so the app gets the simulated hooks. What they don't
// replace still comes from React.
vi.mock('react', async (original) => ({ ...(await original()), ...(await import('./hooks')).hooks }));
fakeBrowserAndTimeInEachTest();

const input = '[var:system:inputResult]';

/** Builds a page with one product. Its sum is calculated by a state observer, or by the tap that changes the amount. */
function buildCartPage(amount: number, price: number, isByTap: boolean): JsonMap {
  const state = { amount, one: 1, sum: amount * price, day: 'Monday' };
  const context = { id: 'cart', contextData: Object.entries(state).map(([path, value]) => ({ path, value })) };
  const timesPrice = { operation: 'multiply', value: price, tempVarName: 'sum' };
  const byObserver = { targetId: 'cart', path: 'amount', ...timesPrice };
  // Starts from the constant "one" and not from the amount in the state, so the result depends
  // only on the input and the price: for 3 at a price of 10, 1 * 3 = 3, and then 3 * 10 = 30.
  // setSum reads the result by its name "sum".
  const byTap = {
    targetId: 'cart',
    path: 'one',
    operation: 'multiply',
    value: input,
    additionalOperations: [timesPrice],
  };
  const setSum = createSetReaction('sum', '[var:sum]');
  const whenTrue = { type: 'internal', mathematicalReactions: [byObserver], reactions: [setSum] };
  // No amount in these tests is below 0, so the condition holds after each change, even one to 0.
  const always = { targetId: 'cart', path: 'amount', operation: 'gte', value: 0, whenTrue };
  const stateObservers = isByTap ? [] : [{ pathToListen: 'amount', logicReactions: [always] }];
  const calculation = isByTap
    ? { mathematicalReactions: [byTap], reactions: [createSetReaction('amount', input), setSum] }
    : {};
  // The calculation comes last, so its reactions replace the list before it and must set the
  // amount, too.
  const onChanged = { type: 'post', url: '/amount', reactions: [createSetReaction('amount', input)], ...calculation };
  const setDay = { type: 'internal', reactions: [createSetReaction('day', input)] };
  const order = { type: 'post', url: '/order', parameters: { sendContextData: 'true' } };
  const cola = { identifier: 'cola', debounceMs: 30, initialValue: amount, onChanged };
  return {
    body: [
      { type: 'button', key: 'sum', parameters: { context, stateObservers } },
      { type: 'quantity', key: 'amount', parameters: cola },
      { type: 'choice', key: 'day', parameters: { formId: 'day', value: 'Monday', onChanged: setDay } },
      { type: 'button', key: 'order', parameters: { formId: 'order', onTap: order } },
    ],
  };
}

/** A shop that refuses an amount if the price has changed since the shopper loaded the page. */
class PricedShop extends SimulatedShop {
  price = 8;
  newPrice = 8;
  amount = 1;
  isByTap = false;
  orderedState = '';

  override async respondOverUnreliableNetwork({ method, url, parameters }: BackendCall): Promise<ActionResult> {
    // Built before the delay, so the page has the price and amount from when the request came in,
    // even if they change in the meantime.
    const page = { ...emptyResult, render: buildCartPage(this.amount, this.price, this.isByTap) };
    await delay(100);
    if (method === 'get') return page;
    if (url === '/order') this.orderedState = parameters.contextData ?? '';
    const isRefused = this.price !== this.newPrice;
    // Adopts the new price right away, so only the first change after a new price is refused.
    this.price = this.newPrice;
    if (!isRefused) this.amount = Number(parameters.quantity);
    if (isRefused) this.onRefusal();
    return isRefused ? failedResult : emptyResult;
  }
}

async function openCart(amount = 1, isByTap = false) {
  const log = new SimulationLog();
  const shop = new PricedShop({ pages: 'one' }, new Random(1), log);
  // Must come before the app starts, because the first page is built from these values.
  Object.assign(shop, { amount, isByTap });
  const { topScreen } = startApp(createDeviceWithMemoryStores(shop), shop, log);
  await vi.advanceTimersByTimeAsync(5000);
  return { shop, topScreen };
}

interface Refusal {
  /** The amount in the cart before the shopper adds one more. */
  readonly amount: number;
  readonly newPrice: number;
  /** The control that the shopper sets while the page reloads after the refusal, and its new value. */
  readonly next?: readonly [name: string, value: string];
  /**
   * Counted from the refusal. The new page takes 100 ms, and the amount has a debounce of 30 ms.
   * With the default of 20 ms, the change is due at 50 ms, before the page; with 80 ms, it is due
   * at 110 ms, after the page.
   */
  readonly nextAfterMs?: number;
  readonly isByTap?: boolean;
}

// The sum is the old amount or the next one, times the new price; the refused amount doesn't
// count. At a price of 16, 1 * 16 equals the 2 * 8 of the refused amount at the old price, so an
// outdated sum and the new one are the same number.
test.each<[when: string, refusal: Refusal, sum: number]>([
  ['the price has changed', { amount: 1, newPrice: 10 }, 10],
  ['one product now costs as much as two did', { amount: 1, newPrice: 16 }, 16],
  ['the shopper sets another amount', { amount: 1, newPrice: 10, next: ['amount', '3'] }, 30],
  ['the shopper had none and sets another amount', { amount: 0, newPrice: 10, next: ['amount', '3'] }, 30],
  ['the next tap calculates the sum', { amount: 0, newPrice: 10, next: ['amount', '3'], isByTap: true }, 30],
  [
    'the new page arrives before the next tap calculates the sum',
    { amount: 0, newPrice: 10, next: ['amount', '3'], nextAfterMs: 80, isByTap: true },
    30,
  ],
  ['the shopper sets something else', { amount: 1, newPrice: 10, next: ['day', 'Friday'] }, 10],
])(
  'a page has the right sum after an amount was refused and %s',
  async (_, { amount, newPrice, next, nextAfterMs = 20, isByTap }, sum) => {
    const { shop, topScreen: screen } = await openCart(amount, isByTap);
    shop.newPrice = newPrice;
    shop.onRefusal = () => next && setTimeout(() => screen.setOrPressControl(...next), nextAfterMs);
    screen.setOrPressControl('amount', String(amount + 1));
    await vi.advanceTimersByTimeAsync(5000);
    expect(screen.cartState?.get('sum')).toBe(sum);
  },
);

// The pauses lie before and after the 30 ms of debounceMs. The price stays 8, so the expected sum
// is 2 * 8 = 16.
test.each([0, 31, 100])('an order contains the new sum %i ms after the amount has changed', async (pauseMs) => {
  const { shop, topScreen: screen } = await openCart();
  screen.setOrPressControl('amount', '2');
  await vi.advanceTimersByTimeAsync(pauseMs);
  screen.setOrPressControl('order', '1');
  await vi.advanceTimersByTimeAsync(5000);
  expect(shop.orderedState).toContain('{"path":"sum","value":16}');
});
