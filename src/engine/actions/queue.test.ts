/*
 * Drives `ActionQueues` against a backend that answers only when told to, and checks which calls
 * leave together, which wait and for how long, and which fail without being sent. `backend()` ties
 * the parts together: `run` hands in a call, `sent` shows the batches that went out, `answer`
 * settles one of them, and `delivered` shows what came back to the callers. Calls are told apart
 * by their `id` parameter throughout. The tests about waiting use faked time, the others only let
 * pending promises run.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ContextDataStore } from '../state/contextData';
import { Deed } from '../state/timeline';
import { type ActionCall, actionCall } from './call';
import { ActionQueues, type Execute } from './queue';
import { ActionDefinition } from './records';
import { type ActionResult, emptyResult } from './response';

function call(type: string, id: string, queue?: string, url = '/cart'): ActionCall {
  return actionCall(ActionDefinition.read({ type, url, queue }), { id }, new ContextDataStore());
}

/** A backend that answers when the test says so. */
function backend() {
  // One entry for each batch, in the order of sending: `answer(2)` settles the third. An error
  // fails the whole batch, and a place where nothing has been sent yet is ignored.
  const answers: ((error?: Error) => void)[] = [];
  const execute = vi.fn<Execute>(
    (calls) =>
      new Promise((resolve, reject) => {
        answers.push((error) => (error ? reject(error) : resolve(calls.map(() => emptyResult))));
      }),
  );
  const report = vi.fn();
  const queues = new ActionQueues(execute, report);
  const loadAgain = vi.fn();
  const delivered: string[] = [];
  return {
    queues,
    report,
    delivered,
    loadAgain,
    run(call: ActionCall, before = () => {}) {
      const deliver = ({ failed }: ActionResult) => {
        // Runs first, so a `before` that throws keeps the call out of `delivered`.
        before();
        delivered.push(`${call.parameters.id}${failed ? ' failed' : ''}`);
      };
      queues.run(call, deliver, loadAgain);
    },
    async answer(place: number, error?: Error) {
      answers[place]?.(error);
      await settled();
    },
    /** What went out together. */
    sent: () => execute.mock.calls.map(([calls]) => calls.map(({ parameters }) => parameters.id).join()),
  };
}

/**
 * Lets chains of promises run on without any timer, so it needs no clock, real or faked.
 */
const settled = async () => {
  for (let turn = 0; turn < 20; turn++) await undefined;
};

test('a queue gathers calls of one type to one address, and sends one batch at a time', async () => {
  const { run, delivered, answer, sent } = backend();
  run(call('post', 'a', 'cart'));
  run(call('post', 'b', 'cart'));
  // `c` differs from `a` and `b` in address, and `d` from `c` in type, so each starts a batch of
  // its own although the queue is the same.
  run(call('post', 'c', 'cart', '/cart/remove'));
  run(call('get', 'd', 'cart', '/cart/remove'));
  run(call('post', 'x', 'likes'));
  await settled();
  expect(sent()).toEqual(['a,b', 'x']);
  run(call('get', 'e', 'cart', '/cart/remove'));
  // Place 1 is `x`, which stays unanswered to the end: an open batch in one queue doesn't hold up
  // another.
  for (const place of [0, 2, 3]) await answer(place);
  expect(sent().slice(2)).toEqual(['c', 'd,e']);
  // After a failure the latest change is taken back first.
  expect(delivered).toEqual(['b', 'a', 'c', 'e', 'd']);
});

describe('while a change is on its way,', () => {
  const patience = 5000;
  // Which function it is matters, not what it does: calls that share this one set the same amount,
  // and a new function with the same body counts as another product.
  const onCall = () => () => {};
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  // `waits` is the time in milliseconds after which `next` goes out although `first` has no
  // answer: 0 means at once, infinity not before the answer.
  test.each<[what: string, first: Partial<ActionCall>, next: ActionCall, waits: number]>([
    ['the next one waits', {}, call('post', 'next'), patience],
    ['one from a queue waits', {}, call('post', 'next', 'cart'), patience],
    ['a page waits a little', {}, call('get', 'next', undefined, 'action:load_page'), 1000],
    ['a sign-out waits a little', { onCall }, call('navigation', 'next', undefined, 'action:logout'), 1000],
    ['another shop waits a little', {}, call('navigation', 'next', undefined, 'action:save_selected_poc'), 1000],
    ['a page waits longer for an amount', { onCall }, call('get', 'next', undefined, 'action:load_page'), patience],
    ['an order waits for an amount until it has arrived', { onCall }, call('post', 'next'), Number.POSITIVE_INFINITY],
    [
      'an amount waits for that of another product',
      { onCall },
      { ...call('post', 'next'), onCall: () => () => {} },
      patience,
    ],
    ['what is typed waits for an amount', { onCall }, { ...call('post', 'next'), typedIn: 'street' }, patience],
    ['an amount waits for an older one', { onCall }, { ...call('post', 'next'), onCall }, Number.POSITIVE_INFINITY],
    ['what the app does itself goes on', {}, call('get', 'next', undefined, 'action:close_page'), 0],
    ['nobody waits for what happens in the background', { inBackground: true }, call('post', 'next'), 0],
  ])('%s', async (_, first, next, waits) => {
    const { run, sent, answer, loadAgain } = backend();
    run({ ...call('post', 'first'), ...first });
    run(next);
    // Stops one millisecond short of the limit: for 5000 it advances 4999, and the step below
    // completes it. Infinity is tried for a minute, after which `next` must still be here.
    await vi.advanceTimersByTimeAsync(Math.max(0, Math.min(waits, 60_000) - 1));
    expect(sent()).toEqual(waits > 0 ? ['first'] : ['first', 'next']);
    await vi.advanceTimersByTimeAsync(1);
    expect(sent()).toEqual(waits <= 60_000 ? ['first', 'next'] : ['first']);
    expect(loadAgain).not.toHaveBeenCalled();
    await answer(0);
    expect(sent()).toEqual(['first', 'next']);
    // It has been written without the change.
    expect(loadAgain).toHaveBeenCalledTimes(next.type === 'get' && waits > 0 ? 1 : 0);
  });

  test('an order is not sent after an amount that has failed; what a page asks by itself is', async () => {
    const { run, sent, answer, delivered } = backend();
    run({ ...call('post', 'amount'), onCall });
    run(call('post', 'order'));
    run({ ...call('post', 'show'), inBackground: true });
    await answer(0, new Error('No answer.'));
    await vi.advanceTimersByTimeAsync(patience);
    // `show` has left but gets no answer in this test, so it is missing from the second list.
    // `order` is there because it failed without being sent.
    expect([sent(), delivered]).toEqual([
      ['amount', 'show'],
      ['amount failed', 'order failed'],
    ]);
  });

  test('what still waits when the shopper leaves for another shop does not go there', async () => {
    const { run, sent, answer, delivered } = backend();
    for (const id of ['a', 'b']) {
      run(call('post', id, 'cart'));
      // Gives the queue its turn after each call, so `a` leaves alone and `b` has to wait behind
      // it instead of joining its batch.
      await vi.advanceTimersByTimeAsync(0);
    }
    run(call('navigation', 'other shop', undefined, 'action:save_selected_poc'));
    await vi.advanceTimersByTimeAsync(1000);
    run(call('post', 'c', 'cart'));
    await answer(0);
    expect([sent(), delivered]).toEqual([
      ['a', 'other shop', 'c'],
      ['a', 'b failed'],
    ]);
  });

  test('the backend hears of the other shop by the tap that leads there, however long an amount takes', async () => {
    const { run, sent, answer } = backend();
    // Shared by `choice` and the move to the other shop. This is what lets `choice` go out after
    // the move, where `b` in the test above fails.
    const tap = new Deed();
    run(call('post', 'amount'));
    run({ ...call('post', 'choice'), tap });
    run({ ...call('navigation', 'other shop', undefined, 'action:save_selected_poc'), tap });
    await vi.advanceTimersByTimeAsync(1000);
    await answer(0);
    expect(sent()).toEqual(['amount', 'other shop', 'choice']);
  });

  test('an amount that is set after an order does not reach the backend before it', async () => {
    const { run, sent, answer } = backend();
    const set = (id: string) => run({ ...call('post', id, 'cart'), onCall });
    set('a');
    await vi.advanceTimersByTimeAsync(0);
    set('b');
    run(call('post', 'order'));
    // `c` has the queue, type and address of `b`, but in one batch with it `c` would overtake the
    // order.
    set('c');
    for (const place of [0, 1, 2]) await answer(place);
    expect(sent()).toEqual(['a', 'b', 'order', 'c']);
  });

  test('nothing waits once the app has gone to the background, but for an order that needs an amount', async () => {
    const { queues, run, sent, answer } = backend();
    for (const id of ['a', 'b', 'c']) run(call('post', id));
    await vi.advanceTimersByTimeAsync(0);
    expect(sent()).toEqual(['a']);
    queues.hurry(true);
    run({ ...call('post', 'amount'), onCall });
    run(call('post', 'order'));
    await vi.advanceTimersByTimeAsync(0);
    expect(sent()).toEqual(['a', 'b', 'c', 'amount']);
    queues.hurry(false);
    // Place 3 is `amount`. Its answer releases the order while `a`, `b` and `c` still have none.
    // `d`, which comes after the hurry, has to wait again.
    await answer(3);
    expect(sent().slice(4)).toEqual(['order']);
    run(call('post', 'd'));
    await vi.advanceTimersByTimeAsync(0);
    expect(sent().slice(5)).toEqual([]);
  });

  test('only the latest of what is typed follows', async () => {
    const { run, sent, answer } = backend();
    const type = (typedIn: string, text: string) => run({ ...call('post', text), typedIn });
    type('price', '1');
    type('price', '12');
    type('note', 'a');
    // Drops `12`, which is still waiting; `1` has already left. It goes behind `a` and doesn't
    // inherit the place of `12`.
    type('price', '125');
    for (const place of [0, 1]) await answer(place);
    expect(sent()).toEqual(['1', 'a', '125']);
  });

  // The last two columns are what was sent and what was delivered. Only `first` is ever answered,
  // so `next failed` means that `next` was turned down here. No time passes either: it is the
  // failure that releases `next`, not the end of its patience.
  test.each([
    [
      'an amount is lost, and no order goes out without it',
      { onCall },
      call('post', 'next'),
      ['first'],
      ['first failed', 'next failed'],
    ],
    [
      'an amount is lost, and an address arrives all the same',
      { onCall },
      { ...call('post', 'next'), typedIn: 'street' },
      ['first', 'next'],
      ['first failed'],
    ],
    [
      'an amount is lost, and a page opens all the same',
      { onCall },
      call('get', 'next'),
      ['first', 'next'],
      ['first failed'],
    ],
    ['a heart is lost, and the order is placed', {}, call('post', 'next'), ['first', 'next'], ['first failed']],
  ])('%s', async (_, first, next, went, became) => {
    const { run, sent, answer, delivered } = backend();
    run({ ...call('post', 'first'), ...first });
    run(next);
    await answer(0, new Error('lost'));
    expect([sent(), delivered]).toEqual([went, became]);
  });
});

test('a queue goes on after a handler and a page that break', async () => {
  const { run, delivered, answer, sent, report } = backend();
  run(call('post', 'a', 'cart'));
  await settled();
  // A `get` between two `post` calls, so the three can't share a batch and each fault hits one
  // call alone.
  run(call('get', 'b', 'cart'), () => {
    throw new Error('broken page');
  });
  run(call('post', 'c', 'cart'));
  await answer(0, new Error('broken handler'));
  await answer(1);
  await answer(2);
  expect(sent()).toHaveLength(3);
  expect(delivered).toEqual(['a failed', 'c']);
  expect(report.mock.calls).toEqual([[new Error('broken handler')], [new Error('broken page')]]);
});
