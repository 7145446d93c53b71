import { expect, test, vi } from 'vitest';
import { ContextDataStore } from '../state/contextData';
import { type ActionCall, actionCall } from './call';
import { InputValues } from './inputValues';
import { ActionQueues, type Execute, PageCalls } from './queue';
import { ActionDefinition } from './records';
import { type ActionResult, emptyResult } from './response';

function call(type: string, id: string, queue?: string, rest: object = {}): ActionCall {
  const action = ActionDefinition.read({ type, url: '/cart', queue, ...rest });
  return actionCall(action, new InputValues({ id }), new ContextDataStore());
}

/** A backend that answers when the test says so. */
function backend() {
  const answers: ((result: ActionResult | Error) => void)[] = [];
  const execute = vi.fn<Execute>(
    () =>
      new Promise((resolve, reject) => {
        answers.push((result) => (result instanceof Error ? reject(result) : resolve(result)));
      }),
  );
  const report = vi.fn();
  const queues = new ActionQueues(execute, report);
  const delivered: string[] = [];
  const deliver = (name: string) => (_: ActionCall, result: ActionResult) =>
    void delivered.push(result.failed ? `${name} failed` : name);
  const answer = async (place: number, result: ActionResult | Error = emptyResult) => {
    answers[place]?.(result);
    await settled();
  };
  const sent = () => execute.mock.calls.map(([{ type, parameters }]) => [type, parameters.agregated ?? parameters.id]);
  return { queues, page: new PageCalls(queues), report, delivered, deliver, answer, sent };
}

const settled = () => new Promise((resolve) => setTimeout(resolve));

test('of plain calls that overlap only the newest delivers; navigation and the background are no part of that', async () => {
  const { page, delivered, deliver, answer, queues } = backend();
  page.run(call('get', '1'), deliver('first'));
  page.run(call('navigation', '2'), deliver('navigation'));
  page.run(call('get', '3'), deliver('newest'));
  page.run({ ...call('post', '4'), inBackground: true }, deliver('polling'));
  new PageCalls(queues).run(call('get', '5'), deliver('another page'));
  for (const place of [3, 2, 0, 1, 4]) await answer(place);
  expect(delivered).toEqual(['polling', 'newest', 'navigation', 'another page']);
});

test('a queue gathers calls of one type and sends one batch at a time', async () => {
  const { page, delivered, deliver, answer, sent } = backend();
  page.run(call('post', 'a', 'cart'), deliver('a'));
  page.run(call('post', 'b', 'cart'), deliver('b'));
  page.run(call('get', 'c', 'cart'), deliver('c'));
  page.run(call('post', 'x', 'likes'), deliver('x'));
  await settled();
  expect(sent()).toEqual([
    ['post', '[{"id":"a"},{"id":"b"}]'],
    ['post', '[{"id":"x"}]'],
  ]);
  page.run(call('get', 'd', 'cart'), deliver('d'));
  await answer(0);
  expect(sent().slice(2)).toEqual([['get', '[{"id":"c"},{"id":"d"}]']]);
  await answer(2);
  expect(delivered).toEqual(['b', 'd']);
});

test('a queue goes on after a handler and a page that break', async () => {
  const { page, delivered, deliver, answer, sent, report } = backend();
  page.run(call('post', 'a', 'cart'), deliver('a'));
  await settled();
  page.run(call('get', 'b', 'cart'), () => {
    throw new Error('broken page');
  });
  page.run(call('post', 'c', 'cart'), deliver('c'));
  await answer(0, new Error('broken handler'));
  await answer(1);
  await answer(2);
  expect(sent()).toHaveLength(3);
  expect(delivered).toEqual(['a failed', 'c']);
  expect(report.mock.calls).toEqual([[new Error('broken handler')], [new Error('broken page')]]);
});

test('a batch that fails takes back all its changes, the latest first', async () => {
  const { page, answer } = backend();
  const undo = (value: number) => ({
    reactionsFallback: [{ targetId: 'cart', path: 'count', expression: { operation: 'set', value } }],
  });
  const deliver = vi.fn();
  page.run(call('post', 'a', 'cart', undo(1)), deliver);
  page.run(call('post', 'b', 'cart', undo(2)), deliver);
  await settled();
  await answer(0);
  expect(deliver.mock.lastCall?.[0].reactions).toMatchObject([
    { expression: { value: 2 } },
    { expression: { value: 1 } },
  ]);
});
