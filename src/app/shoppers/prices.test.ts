import { expect, test, vi } from 'vitest';
import { Random } from '../../../tests/random';
import type { ActionCall } from '../../engine/actions/call';
import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { after } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/kinds';
import { Diary } from './diary';
import { set } from './documents';
import { playInFakeTime } from './fakeTime';
import { newPhone, startApp } from './phone';
import { Shop } from './shop';

vi.mock('react', async (original) => ({ ...(await original()), ...(await import('./hooks')).hooks }));
playInFakeTime();

/** A page with one product. An observer calculates the sum, and only the observer's document has the price. */
function cartPage(amount: number, price: number): JsonMap {
  const product = { targetId: 'cart', path: 'amount', operation: 'multiply', value: price, tempVarName: 'sum' };
  const calculate = { type: 'internal', mathematicalReactions: [product], reactions: [set('sum', '[var:sum]')] };
  const always = { targetId: 'cart', path: 'amount', operation: 'gte', value: 0, whenTrue: calculate };
  const contextData = Object.entries({ amount, sum: amount * price }).map(([path, value]) => ({ path, value }));
  const stateObservers = [{ pathToListen: 'amount', logicReactions: [always] }];
  const onChanged = { type: 'post', url: '/amount', reactions: [set('amount', '[var:system:inputResult]')] };
  return {
    body: [
      { type: 'button', key: 'sum', parameters: { context: { id: 'cart', contextData }, stateObservers } },
      {
        type: 'quantity',
        key: 'amount',
        parameters: { identifier: 'cola', initialValue: amount, debounceMs: 0, onChanged },
      },
    ],
  };
}

/** A shop that refuses an amount once, because its price has changed. */
class DearerShop extends Shop {
  price = 8;
  newPrice = 10;
  amount = 1;
  whenRefused = () => {};

  override async request({ method, parameters }: BackendCall): Promise<ActionResult> {
    const answer = method === 'get' ? { ...emptyResult, render: cartPage(this.amount, this.price) } : emptyResult;
    await after(100);
    if (method === 'get') return answer;
    if (this.price === this.newPrice) {
      this.amount = Number(parameters.quantity);
      return answer;
    }
    this.price = this.newPrice;
    return failedResult;
  }

  override hear(_: ActionCall, { outcome }: ActionResult): void {
    if (outcome === 'refused') this.whenRefused();
  }
}

test.each<[when: string, newPrice: number, next: string | undefined, seen: readonly [amount: string, sum: number]]>([
  ['the price has changed', 10, undefined, ['1', 10]],
  ['the sum of one is now what two have cost', 16, undefined, ['1', 16]],
  ['the shopper changes it again while the page loads', 10, '3', ['3', 30]],
])('a page has the right sum after an amount was refused and %s', async (_, newPrice, next, seen) => {
  const diary = new Diary();
  const shop = new DearerShop({ pages: 'one' }, new Random(1), diary);
  const { screen } = startApp(newPhone(shop), shop, diary);
  await vi.advanceTimersByTimeAsync(5000);
  shop.newPrice = newPrice;
  shop.whenRefused = () => next && setTimeout(() => screen.set('amount', next), 50);
  screen.set('amount', '2');
  await vi.advanceTimersByTimeAsync(5000);
  expect([screen.read('amount'), screen.state?.get('sum')]).toEqual(seen);
});
