import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ContextDataStore } from '../state/contextDataStore';
import { Edit } from '../state/timeline';
import { type ActionCall, createActionCall } from './actionCall';
import { CallQueue, type Execute } from './callQueue';
import type { QueueEntry } from './queueEntry';
import { ActionDefinition } from './records';
import { emptyResult } from './response';
import type { Origin, Role } from './roles';

function call(type: string, id: string, queue?: string, url = '/cart', origin?: Origin): ActionCall {
  return createActionCall(ActionDefinition.read({ type, url, queue }), { id }, new ContextDataStore(), origin);
}

/** A backend that answers when the test says so. */
function backend() {
  const answers: ((error?: Error) => void)[] = [];
  let shopper = ['Ann', 'first shop'];
  const execute = vi.fn<Execute>(
    (calls) =>
      new Promise((resolve, reject) => {
        answers.push((error) => (error ? reject(error) : resolve(calls.map(() => emptyResult))));
      }),
  );
  const report = vi.fn();
  const queue = new CallQueue(execute, report, () => shopper);
  const loadAgain = vi.fn();
  const delivered: string[] = [];
  return {
    queues: queue,
    report,
    delivered,
    loadAgain,
    run(call: ActionCall, before = () => {}) {
      const page = {
        async handleAnswer({ answer }: QueueEntry) {
          before();
          if (answer) delivered.push(`${call.parameters.id}${answer.outcome === 'done' ? '' : ' failed'}`);
        },
        retry: (lost: QueueEntry) => void queue.sendWhenReady(queue.add(lost.call, page, lost)),
        refetchIfStale: loadAgain,
        findObstacleToOrder: () => undefined,
      };
      void queue.sendWhenReady(queue.add(call, page));
    },
    /** From now on the phone knows these of them. */
    change(...now: string[]) {
      shopper = now;
    },
    async answer(place: number, error?: Error) {
      answers[place]?.(error);
      await settled();
    },
    /** What went out together. */
    sent: () => execute.mock.calls.map(([calls]) => calls.map(({ parameters }) => parameters.id).join()),
  };
}

const settled = async () => {
  for (let turn = 0; turn < 20; turn++) await undefined;
};

test('what the shopper has told is unsettled until it has an answer, and what they look for never is', async () => {
  const { queues: queue, run, answer } = backend();
  run(call('get', 'look'));
  run(call('post', 'order'));
  const unsettled = () => queue.unconfirmedChanges.map((entry) => entry.call.parameters.id);
  expect(unsettled()).toEqual(['order']);
  await answer(1);
  expect(unsettled()).toEqual([]);
});

test('a queue gathers calls of one type to one address, and sends one batch at a time', async () => {
  const { run, delivered, answer, sent } = backend();
  run(call('post', 'a', 'cart'));
  run(call('post', 'b', 'cart'));
  run(call('post', 'c', 'cart', '/cart/remove'));
  run(call('get', 'd', 'cart', '/cart/remove'));
  run(call('post', 'x', 'likes'));
  await settled();
  expect(sent()).toEqual(['a,b', 'x']);
  run(call('get', 'e', 'cart', '/cart/remove'));
  for (const place of [0, 2, 3]) await answer(place);
  expect(sent().slice(2)).toEqual(['c', 'd,e']);
  // After a failure the latest change is taken back first.
  expect(delivered).toEqual(['b', 'a', 'c', 'e', 'd']);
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
  sessionChange: call('get', 'farewell', undefined, 'action:logout'),
  openPage: call('navigation', 'opening'),
  appAction: call('get', 'own', undefined, 'action:close_page'),
};

describe('while a change is on its way,', () => {
  const patience = 5000;
  const { amount, notice } = calls;
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  /** For so many seconds. */
  async function waits(first: ActionCall, next: ActionCall): Promise<number> {
    const { run, sent } = backend();
    run(first);
    run(next);
    let seconds = 0;
    for (const until of [0, 1, 5, 60]) {
      await vi.advanceTimersByTimeAsync((until - seconds) * 1000);
      if (sent().length > 1) return until;
      seconds = until;
    }
    return Number.POSITIVE_INFINITY;
  }

  const always = Number.POSITIVE_INFINITY;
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
  ])('after "%s" the next one waits for so many seconds', async (first, next) => {
    const seconds: Partial<Record<Role, number>> = {};
    for (const role of Object.keys(next) as Role[]) seconds[role] = await waits(calls[first], calls[role]);
    expect({ ...seconds, openPage: await waits(calls[first], calls.openPage) }).toEqual({ openPage: 0, ...next });
  });

  test.each(['page', 'search'] as const)('a "%s" that was written without the change is loaded again', async (role) => {
    const { run, answer, loadAgain } = backend();
    run(calls.order);
    run(calls[role]);
    await vi.advanceTimersByTimeAsync(patience);
    expect(loadAgain).not.toHaveBeenCalled();
    await answer(0);
    expect(loadAgain).toHaveBeenCalledOnce();
  });

  test('an order is not sent after an amount that has failed; what a page asks by itself is', async () => {
    const { run, sent, answer, delivered } = backend();
    run(amount);
    run(call('post', 'order'));
    run(notice);
    await answer(0, new Error('No answer.'));
    await vi.advanceTimersByTimeAsync(patience);
    expect([sent(), delivered]).toEqual([
      ['amount', 'notice'],
      ['amount failed', 'order failed'],
    ]);
  });

  test.each([
    ['the shopper leaves for another shop', ['Ann', 'second shop']],
    ['an answer ends their session', []],
    ['somebody else has signed in', ['Bob', 'first shop']],
  ])('what still waits when %s does not go out any more', async (_, now) => {
    const { run, change, sent, answer, delivered } = backend();
    for (const id of ['a', 'b']) {
      run(call('post', id, 'cart'));
      await vi.advanceTimersByTimeAsync(0);
    }
    change(...now);
    run(call('post', 'c', 'cart'));
    await answer(0);
    expect([sent(), delivered]).toEqual([
      ['a', 'c'],
      ['a', 'b failed'],
    ]);
  });

  test('the backend hears of the other shop by the tap that leads there, however long an amount takes', async () => {
    const { run, change, sent, answer } = backend();
    const edit = new Edit();
    run(call('post', 'amount'));
    run({ ...call('post', 'choice'), edit });
    run({ ...call('navigation', 'other shop', undefined, 'action:save_selected_poc'), edit });
    await vi.advanceTimersByTimeAsync(1000);
    change('Ann', 'second shop');
    await answer(0);
    expect(sent()).toEqual(['amount', 'other shop', 'choice']);
  });

  test('an amount that is set after an order does not reach the backend before it', async () => {
    const { run, sent, answer } = backend();
    const set = (id: string) => run(call('post', id, 'cart', '/cart', 'amount'));
    set('a');
    await vi.advanceTimersByTimeAsync(0);
    set('b');
    run(call('post', 'order'));
    set('c');
    for (const place of [0, 1, 2]) await answer(place);
    expect(sent()).toEqual(['a', 'b', 'order', 'c']);
  });

  test('nothing waits once the app has gone to the background, but for an order that needs an amount', async () => {
    const { queues: queue, run, sent, answer } = backend();
    for (const id of ['a', 'b', 'c']) run(call('post', id));
    await vi.advanceTimersByTimeAsync(0);
    expect(sent()).toEqual(['a']);
    queue.setAppInBackground(true);
    run(amount);
    run(call('post', 'order'));
    await vi.advanceTimersByTimeAsync(0);
    expect(sent()).toEqual(['a', 'b', 'c', 'amount']);
    queue.setAppInBackground(false);
    for (const place of [0, 1, 2, 3]) await answer(place);
    expect(sent().slice(4)).toEqual(['order']);
    run(call('post', 'd'));
    await vi.advanceTimersByTimeAsync(0);
    expect(sent().slice(5)).toEqual([]);
  });

  test('only the latest of what is typed follows', async () => {
    const { run, sent, answer } = backend();
    const field = () => ({ changedAt: 0 });
    const [price, note] = [field(), field()];
    const type = (by: typeof price, text: string) =>
      run({ ...call('post', text, undefined, '/cart', 'typing'), control: by, edit: new Edit() });
    type(price, '1');
    type(price, '12');
    type(note, 'a');
    type(price, '125');
    for (const place of [0, 1]) await answer(place);
    expect(sent()).toEqual(['1', 'a', '125']);
  });

  test('an order takes along what was typed before it, and not what is typed after it', async () => {
    const { run, sent, answer } = backend();
    const by = { changedAt: 0 };
    const type = (text: string) =>
      run({ ...call('post', text, undefined, '/note', 'typing'), control: by, edit: new Edit() });
    run(call('post', 'slow'));
    for (const text of ['r', 'ring']) type(text);
    run(call('post', 'order'));
    for (const text of ['c', 'call']) type(text);
    for (const place of [0, 1, 2, 3]) await answer(place);
    expect(sent()).toEqual(['slow', 'ring', 'order', 'call']);
  });

  test.each([undefined, 'cart'])(
    'the second of two amounts leaves with the app and is told once more, with the queue %s',
    async (queue) => {
      const { queues, run, sent, answer } = backend();
      const set = (id: string) => run(call('post', id, queue, '/cart', 'amount'));
      set('1');
      await vi.advanceTimersByTimeAsync(0);
      set('2');
      await vi.advanceTimersByTimeAsync(patience);
      expect(sent()).toEqual(['1']);
      queues.setAppInBackground(true);
      await vi.advanceTimersByTimeAsync(0);
      expect(sent()).toEqual(['1', '2']);
      // The shop may have stored the first one last.
      for (const place of [0, 1]) await answer(place);
      queues.setAppInBackground(false);
      queues.sendLostAndPostponedChanges();
      await vi.advanceTimersByTimeAsync(0);
      expect(sent()).toEqual(['1', '2', '2']);
    },
  );

  test.each<[first: Role, next: Role, sent: boolean]>([
    ['amount', 'order', false],
    ['amount', 'choice', true],
    ['amount', 'typing', true],
    ['amount', 'search', true],
    ['order', 'order', true],
  ])('%s is lost, and %s goes out all the same: %s', async (first, next, isSent) => {
    const { run, sent, answer, delivered } = backend();
    run(calls[first]);
    run(calls[next]);
    await answer(0, new Error('lost'));
    expect(sent().slice(1)).toEqual(isSent ? [next] : []);
    expect(delivered).toEqual(isSent ? [`${first} failed`] : [`${first} failed`, `${next} failed`]);
  });
});

test('a queue goes on after a handler and a page that break', async () => {
  const { run, delivered, answer, sent, report } = backend();
  run(call('post', 'a', 'cart'));
  await settled();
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
