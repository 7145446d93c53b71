/*
 * Checks in which order a `CallQueue` sends calls, and which ones it holds back, combines, drops
 * or repeats. A test makes calls with `call`, hands them to the queue with `run` from `backend()`,
 * and lets the fake backend respond with `answer`. Requests are numbered from 0 in the order in
 * which they are sent, so the number given to `answer` depends on what the queue has sent until
 * then. The result is read from `sent()`, the ids that went out, and `applied`, the ids whose
 * outcome came back to the page. Tests of waiting times run on fake timers, and promises are moved
 * on by hand.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ContextDataStore } from '../state/contextDataStore';
import { Edit } from '../state/timeline';
import { type ActionCall, createCallAndExtendLaterRequests } from './actionCall';
import { CallQueue, type Execute } from './callQueue';
import type { QueueEntry } from './queueEntry';
import { ActionDefinition } from './records';
import { type ActionResult, emptyResult, unansweredResult } from './response';
import type { Origin, Role } from './roles';

/**
 * The `id` travels as an ordinary parameter, by which the tests recognise the call later. Type,
 * URL and origin together decide how the queue treats the call; the id is only a label.
 */
function call(type: string, id: string, queue?: string, url = '/cart', origin?: Origin): ActionCall {
  return createCallAndExtendLaterRequests(
    ActionDefinition.read({ type, url, queue }),
    { id },
    new ContextDataStore(),
    origin,
  );
}

/** A queue whose backend responds when the test calls `answer`. */
function backend() {
  // One function for each request, pushed at the moment the queue executes it, so the index here
  // is the number that `answer` takes.
  const answers: ((response: Error | ActionResult) => void)[] = [];
  let session = ['Ann', 'first shop'];
  const execute = vi.fn<Execute>(
    (calls) =>
      new Promise((resolve, reject) => {
        // Calls that were combined into one request share its fate: an error rejects them
        // together, and a result is repeated once for each call, because the queue expects a list
        // as long as `calls`.
        answers.push((response) => (response instanceof Error ? reject(response) : resolve(calls.map(() => response))));
      }),
  );
  const report = vi.fn();
  // The session is passed as a function, so that the queue sees the new value after
  // `changeSession` has replaced the array.
  const queue = new CallQueue(execute, report, () => session);
  const refetch = vi.fn();
  // Calls that the queue drops without sending them are listed here too, as "failed". A test
  // therefore needs `sent()` as well to tell a dropped call from a refused one.
  const applied: string[] = [];
  return {
    queue,
    report,
    applied,
    refetch,
    // `before` runs before the answer is noted. If it throws, the call leaves no trace in
    // `applied`, which is how a broken page is simulated.
    run(call: ActionCall, before = () => {}) {
      const page = {
        async applyAnswerAndWaitUntilSeen({ answer }: QueueEntry) {
          before();
          if (answer) applied.push(`${call.parameters.id}${answer.outcome === 'done' ? '' : ' failed'}`);
        },
        // The new entry is inserted while the lost one still marks the place in the queue. If the
        // lost entry were removed first, there would be nothing to insert before, and the repeated
        // call could end up behind newer ones.
        retry(lost: QueueEntry) {
          const entry = queue.insertBefore(lost, lost.call, page);
          queue.removeLostEntryAndLinkRetry(lost, entry);
          queue.sendWhenReady(entry);
        },
        refetchContentOf: refetch,
        // The page never objects to an order, so whatever holds an order back in these tests comes
        // from the queue itself.
        findOrderObstacleAndRemedy: () => undefined,
      };
      queue.sendWhenReady(queue.addAndCancelOrRetryEarlierCalls(call, page));
    },
    /** Signs in another account, or goes to another shop. */
    changeSession(...now: string[]) {
      session = now;
    },
    // A number for which no request has been sent yet is ignored without an error. If a test gets
    // the numbers wrong, it shows only in the expectations that follow.
    async answer(request: number, response: Error | ActionResult = emptyResult) {
      answers[request]?.(response);
      await runMicrotasks();
    },
    /** The ids of the calls in each request. */
    sent: () => execute.mock.calls.map(([calls]) => calls.map(({ parameters }) => parameters.id).join()),
  };
}

/**
 * Lets promise chains of up to 20 steps finish without any timer, so it works the same under fake
 * and real timers. A longer chain in the queue would need a higher count.
 */
const runMicrotasks = async () => {
  for (let count = 0; count < 20; count++) await undefined;
};

// The search is request 0 and stays unanswered throughout; only the order, request 1, gets a
// response.
test('a change is unconfirmed until it has a response, and a search never is', async () => {
  const { queue, run, answer } = backend();
  run(call('get', 'search'));
  run(call('post', 'order'));
  const unconfirmed = () => queue.unfinishedUserChangesOfSession.map((entry) => entry.call.parameters.id);
  expect(unconfirmed()).toEqual(['order']);
  await answer(1);
  expect(unconfirmed()).toEqual([]);
});

// "a" and "b" go out together. "c" has another URL and "d" another type than "c", so each starts a
// new request. "e" still joins "d", which is waiting at that time.
test('a named queue combines calls to the same URL, and sends one request at a time', async () => {
  const { run, applied, answer, sent } = backend();
  run(call('post', 'a', 'cart'));
  run(call('post', 'b', 'cart'));
  run(call('post', 'c', 'cart', '/cart/remove'));
  run(call('get', 'd', 'cart', '/cart/remove'));
  run(call('post', 'x', 'likes'));
  await runMicrotasks();
  expect(sent()).toEqual(['a,b', 'x']);
  run(call('get', 'e', 'cart', '/cart/remove'));
  // Request 1 is "x" in the queue "likes". It gets no response, which shows that the queue "cart"
  // doesn't wait for it.
  for (const request of [0, 2, 3]) await answer(request);
  expect(sent().slice(2)).toEqual(['c', 'd,e']);
  // Responses are applied in reverse order, so that the latest change would be rolled back first.
  expect(applied).toEqual(['b', 'a', 'c', 'e', 'd']);
});

/** One call of each role. */
const calls: Readonly<Record<Role, ActionCall>> = {
  order: call('post', 'order'),
  amount: call('post', 'amount', undefined, '/cart', 'amount'),
  choice: call('post', 'choice', undefined, '/cart', 'choice'),
  typing: call('post', 'typing', undefined, '/cart', 'typing'),
  notice: call('post', 'notice', undefined, '/cart', 'page'),
  search: call('get', 'search'),
  part: call('get', 'part', undefined, '/cart', 'part'),
  page: call('get', 'page', undefined, 'action:load_page'),
  filter: call('get', 'filter', undefined, 'action:update_page_parameters'),
  refresh: call('get', 'refresh', undefined, 'action:reload_page', 'page'),
  polling: call('get', 'polling', undefined, '/cart', 'page'),
  sessionChange: call('get', 'session change', undefined, 'action:logout'),
  openPage: call('navigation', 'open page'),
  appAction: call('get', 'app action', undefined, 'action:close_page'),
};

describe('before the response to a change,', () => {
  const maxWaitMs = 5000;
  const { amount, notice } = calls;
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  /** Returns how many seconds the next call waits for the response to the first. */
  async function measureWait(first: ActionCall, next: ActionCall): Promise<number> {
    // Each measurement has its own queue, so that calls of an earlier one can't delay it. The
    // first call is never answered.
    const { run, sent } = backend();
    run(first);
    run(next);
    let seconds = 0;
    // The wait is only measured at these four moments: a result of 5 means that the call was still
    // held back after 1 second and had gone out after 5. Infinity means not sent within 60
    // seconds.
    for (const until of [0, 1, 5, 60]) {
      await vi.advanceTimersByTimeAsync((until - seconds) * 1000);
      if (sent().length > 1) return until;
      seconds = until;
    }
    return Number.POSITIVE_INFINITY;
  }

  const always = Number.POSITIVE_INFINITY;
  // Each row lists only the roles worth checking after the first call. Opening a page is checked
  // for every row, with an expected wait of 0, and needs no entry.
  test.each<[first: Role, next: Partial<Record<Role, number>>]>([
    [
      'order',
      { order: always, amount: always, choice: always, notice: always, search: 1, part: 1, page: 1, sessionChange: 1 },
    ],
    [
      'amount',
      { order: always, choice: always, notice: always, search: 5, part: 5, page: 5, polling: 5, sessionChange: 5 },
    ],
    ['typing', { order: always, amount: always, choice: always, notice: always, search: 1, page: 1, refresh: 1 }],
    ['notice', { order: 0, search: 0 }],
    ['search', { order: 0, search: 0, page: 0, sessionChange: 0 }],
    ['openPage', { order: 0, appAction: 0 }],
  ])('calls after "%s" wait for its response, up to a number of seconds', async (first, next) => {
    const seconds: Partial<Record<Role, number>> = {};
    for (const role of Object.keys(next) as Role[]) seconds[role] = await measureWait(calls[first], calls[role]);
    expect({ ...seconds, openPage: await measureWait(calls[first], calls.openPage) }).toEqual({ openPage: 0, ...next });
  });

  // Both go out after 1 second, while the order is still open, so what they fetch may not include
  // the order yet. The repetition has to wait for the order's response.
  test.each(['page', 'search'] as const)('a "%s" that was requested too early is requested again', async (role) => {
    const { run, answer, refetch } = backend();
    run(calls.order);
    run(calls[role]);
    await vi.advanceTimersByTimeAsync(maxWaitMs);
    expect(refetch).not.toHaveBeenCalled();
    await answer(0);
    expect(refetch).toHaveBeenCalledOnce();
  });

  // The dropped order is still reported to its page as failed, although it was never sent.
  test('an order is dropped when an amount before it has failed, but requests of the page itself are sent', async () => {
    const { run, sent, answer, applied } = backend();
    run(amount);
    run(call('post', 'order'));
    run(notice);
    await answer(0, new Error('No answer.'));
    await vi.advanceTimersByTimeAsync(maxWaitMs);
    expect([sent(), applied]).toEqual([
      ['amount', 'notice'],
      ['amount failed', 'order failed'],
    ]);
  });

  test.each([
    ['the shopper goes to another shop', ['Ann', 'second shop']],
    ['a response ends the session', []],
    ['somebody else has signed in', ['Bob', 'first shop']],
  ])('waiting calls are dropped when %s', async (_, now) => {
    const { run, changeSession, sent, answer, applied } = backend();
    for (const id of ['a', 'b']) {
      run(call('post', id, 'cart'));
      // Without this pause "a" and "b" would be combined into one request. Now "a" is under way
      // and "b" waits when the session changes.
      await vi.advanceTimersByTimeAsync(0);
    }
    changeSession(...now);
    run(call('post', 'c', 'cart'));
    await answer(0);
    expect([sent(), applied]).toEqual([
      ['a', 'c'],
      ['a', 'b failed'],
    ]);
  });

  // The shared `edit` marks the choice and the change of shop as one tap. The ids are only labels
  // here: without an origin, "amount" and "choice" are built just like `calls.order`.
  test('a tap that leads to another shop still sends its choice after the shop has changed', async () => {
    const { run, changeSession, sent, answer } = backend();
    const edit = new Edit();
    run(call('post', 'amount'));
    run({ ...call('post', 'choice'), edit });
    run({ ...call('navigation', 'other shop', undefined, 'action:save_selected_poc'), edit });
    await vi.advanceTimersByTimeAsync(1000);
    changeSession('Ann', 'second shop');
    await answer(0);
    expect(sent()).toEqual(['amount', 'other shop', 'choice']);
  });

  // "b" and "c" have the same queue and URL, but the order between them keeps them from being
  // combined. Otherwise the order would go out with an amount set after it.
  test('an amount that is set after an order is sent after the order', async () => {
    const { run, sent, answer } = backend();
    const set = (id: string) => run(call('post', id, 'cart', '/cart', 'amount'));
    set('a');
    await vi.advanceTimersByTimeAsync(0);
    set('b');
    run(call('post', 'order'));
    set('c');
    for (const request of [0, 1, 2]) await answer(request);
    expect(sent()).toEqual(['a', 'b', 'order', 'c']);
  });

  test('in the background all calls are sent at once, except an order after an amount', async () => {
    const { queue, run, sent, answer } = backend();
    for (const id of ['a', 'b', 'c']) run(call('post', id));
    await vi.advanceTimersByTimeAsync(0);
    expect(sent()).toEqual(['a']);
    queue.setAppInBackgroundAndSendReady(true);
    run(amount);
    run(call('post', 'order'));
    await vi.advanceTimersByTimeAsync(0);
    expect(sent()).toEqual(['a', 'b', 'c', 'amount']);
    queue.setAppInBackgroundAndSendReady(false);
    for (const request of [0, 1, 2, 3]) await answer(request);
    expect(sent().slice(4)).toEqual(['order']);
    // The order, request 4, has no response yet, so "d" has to wait. This shows that the usual
    // waiting is back once the app is in the foreground.
    run(call('post', 'd'));
    await vi.advanceTimersByTimeAsync(0);
    expect(sent().slice(5)).toEqual([]);
  });

  test('of several texts typed into a field before a response, only the latest is sent', async () => {
    const { run, sent, answer } = backend();
    // Each field is a new object with the same content, so the two are told apart by identity.
    // "125" replaces "12" but not "a", and goes out after "a" because it was typed later.
    const field = () => ({ changedAt: 0 });
    const [price, note] = [field(), field()];
    const type = (by: typeof price, text: string) =>
      run({ ...call('post', text, undefined, '/cart', 'typing'), control: by, edit: new Edit() });
    type(price, '1');
    type(price, '12');
    type(note, 'a');
    type(price, '125');
    for (const request of [0, 1]) await answer(request);
    expect(sent()).toEqual(['1', 'a', '125']);
  });

  // Losing the amount doesn't send it again at once; the order that follows does, and then waits
  // for the second response.
  test('an amount that has got lost is sent again before the next order', async () => {
    const { run, sent, answer } = backend();
    run(amount);
    await answer(0, unansweredResult);
    run(call('post', 'order'));
    await vi.advanceTimersByTimeAsync(0);
    expect(sent()).toEqual(['amount', 'amount']);
    await answer(1);
    expect(sent()).toEqual(['amount', 'amount', 'order']);
  });

  // If the newer value went first, the repeated older one would reach the backend last and
  // overwrite it.
  test('a lost value is sent again before a newer value of another control with the same URL', async () => {
    const { run, sent, answer } = backend();
    // The amount can be set on the page and in a tray.
    for (const id of ['on page', 'in tray'])
      run({ ...call('post', id, undefined, '/cart', 'choice'), control: { changedAt: 0 }, edit: new Edit() });
    await answer(0, unansweredResult);
    await answer(1);
    expect(sent()).toEqual(['on page', 'on page', 'in tray']);
  });

  // Unlike an order, a page doesn't cause the lost amount to be sent again. Its content is
  // therefore outdated only once the amount has got through, as request 2.
  test('a page that was requested while a lost amount had not been sent again is requested again', async () => {
    const { queue, run, sent, answer, refetch } = backend();
    run(amount);
    await answer(0, unansweredResult);
    run(calls.page);
    await answer(1);
    expect(refetch).not.toHaveBeenCalled();
    queue.sendOrDropPendingChanges();
    await answer(2);
    expect([sent(), refetch.mock.calls.length]).toEqual([['amount', 'page', 'amount'], 1]);
  });

  test('a lost choice is rolled back when the shopper has gone to another shop', async () => {
    const { queue, run, changeSession, sent, answer } = backend();
    const edit = new Edit();
    const rollBack = vi.fn();
    edit.holders.add({ rollBack });
    run({ ...call('post', 'day', undefined, '/day', 'choice'), edit });
    await answer(0, unansweredResult);
    changeSession('Ann', 'second shop');
    queue.sendOrDropPendingChanges();
    expect([sent(), rollBack.mock.calls.length]).toEqual([['day'], 1]);
  });

  // Control and URL are the same, as with typed texts, but so is the `edit`. Only a value from a
  // later edit replaces a waiting one.
  test('two values that one tap sets at the same URL are both sent', async () => {
    const { run, sent, answer } = backend();
    run(call('post', 'slow'));
    const tap = { control: { changedAt: 0 }, edit: new Edit() };
    for (const id of ['day', 'time']) run({ ...call('post', id, undefined, '/delivery', 'choice'), ...tap });
    for (const request of [0, 1]) await answer(request);
    expect(sent()).toEqual(['slow', 'day', 'time']);
  });

  const lostResult: ActionResult = { ...emptyResult, outcome: 'lost' };
  test.each([
    ['refused choice', new Error('No answer.'), false, ['first choice']],
    ['refused choice and another choice', new Error('No answer.'), true, ['first choice', 'second choice', 'order']],
    ['lost choice', lostResult, false, ['first choice']],
    ['lost choice and another choice', lostResult, true, ['first choice', 'second choice', 'order']],
  ])(
    'an order right after a failed choice is sent only after another choice (%s)',
    async (_, failure, choosesAgain, expected) => {
      const { run, sent, answer } = backend();
      const control = { changedAt: 0 };
      const choose = (id: string) =>
        run({ ...call('post', id, undefined, '/day', 'choice'), control, edit: new Edit() });
      choose('first choice');
      // A lost first choice isn't repeated in any of these cases; only a new choice from the same
      // control clears the way for the order. Where none is made, `answer(1)` finds no request and
      // does nothing.
      await answer(0, failure);
      if (choosesAgain) choose('second choice');
      run(call('post', 'order'));
      await answer(1);
      expect(sent()).toEqual(expected);
    },
  );

  // "ring" replaces "r", and "call" replaces "c", but "call" must not replace "ring" across the
  // order, which would then go out without its note.
  test('a text typed before an order is sent before it, and a text typed afterwards is sent after it', async () => {
    const { run, sent, answer } = backend();
    const by = { changedAt: 0 };
    const type = (text: string) =>
      run({ ...call('post', text, undefined, '/note', 'typing'), control: by, edit: new Edit() });
    run(call('post', 'slow'));
    for (const text of ['r', 'ring']) type(text);
    run(call('post', 'order'));
    for (const text of ['c', 'call']) type(text);
    for (const request of [0, 1, 2, 3]) await answer(request);
    expect(sent()).toEqual(['slow', 'ring', 'order', 'call']);
  });

  test.each([undefined, 'cart'])(
    'an amount that is sent in the background before the response to another one is sent again, with the queue %s',
    async (queue) => {
      const { queue: callQueue, run, sent, answer } = backend();
      const set = (id: string) => run(call('post', id, queue, '/cart', 'amount'));
      set('1');
      await vi.advanceTimersByTimeAsync(0);
      set('2');
      await vi.advanceTimersByTimeAsync(maxWaitMs);
      expect(sent()).toEqual(['1']);
      // Going to the background sends "2" while "1" is still open, so the two may arrive in either
      // order. That is why "2" is repeated even though both got a good response.
      callQueue.setAppInBackgroundAndSendReady(true);
      await vi.advanceTimersByTimeAsync(0);
      expect(sent()).toEqual(['1', '2']);
      // The shop may have stored the first one last.
      for (const request of [0, 1]) await answer(request);
      callQueue.setAppInBackgroundAndSendReady(false);
      callQueue.sendOrDropPendingChanges();
      await vi.advanceTimersByTimeAsync(0);
      expect(sent()).toEqual(['1', '2', '2']);
    },
  );

  // The ids in `applied` are compared with role names, so a new row needs a role whose call has
  // its own name as id; "sessionChange", for example, has the id "session change".
  test.each<[first: Role, next: Role, sent: boolean]>([
    ['amount', 'order', false],
    ['amount', 'choice', true],
    ['amount', 'typing', true],
    ['amount', 'search', true],
    ['order', 'order', true],
  ])('after "%s" has failed, "%s" is still sent: %s', async (first, next, isSent) => {
    const { run, sent, answer, applied } = backend();
    run(calls[first]);
    run(calls[next]);
    await answer(0, new Error('lost'));
    expect(sent().slice(1)).toEqual(isSent ? [next] : []);
    expect(applied).toEqual(isSent ? [`${first} failed`] : [`${first} failed`, `${next} failed`]);
  });
});

test('the queue continues after an error of a handler or a page', async () => {
  const { run, applied, answer, sent, report } = backend();
  run(call('post', 'a', 'cart'));
  // Sends "a" on its own before the others are added, so that its failure can't affect them
  // through a shared request.
  await runMicrotasks();
  run(call('get', 'b', 'cart'), () => {
    throw new Error('broken page');
  });
  run(call('post', 'c', 'cart'));
  await answer(0, new Error('broken handler'));
  await answer(1);
  await answer(2);
  expect(sent()).toHaveLength(3);
  expect(applied).toEqual(['a failed', 'c']);
  expect(report.mock.calls).toEqual([[new Error('broken handler')], [new Error('broken page')]]);
});
