import { expect, test, vi } from 'vitest';
import { ContextDataStore } from '../state/contextData';
import { type ActionCall, actionCall } from './call';
import { ActionQueues, type Execute } from './queue';
import { ActionDefinition } from './records';
import { emptyResult } from './response';

function call(type: string, id: string, queue?: string, url = '/cart'): ActionCall {
  return actionCall(ActionDefinition.read({ type, url, queue }), { id }, new ContextDataStore());
}

/** A backend that answers when the test says so. */
function backend() {
  const answers: ((error?: Error) => void)[] = [];
  const execute = vi.fn<Execute>(
    (calls) =>
      new Promise((resolve, reject) => {
        answers.push((error) => (error ? reject(error) : resolve(calls.map(() => emptyResult))));
      }),
  );
  const report = vi.fn();
  const queues = new ActionQueues(execute, report);
  const delivered: string[] = [];
  return {
    report,
    delivered,
    run: (call: ActionCall, deliver = () => {}) =>
      queues.run(call, ({ failed }) => {
        deliver();
        delivered.push(`${call.parameters.id}${failed ? ' failed' : ''}`);
      }),
    async answer(place: number, error?: Error) {
      answers[place]?.(error);
      await settled();
    },
    /** What went out together. */
    sent: () => execute.mock.calls.map(([calls]) => calls.map(({ parameters }) => parameters.id).join()),
  };
}

const settled = () => new Promise((resolve) => setTimeout(resolve));

test('a queue gathers calls of one type to one address, and sends one batch at a time', async () => {
  const { run, delivered, answer, sent } = backend();
  run(call('post', 'a', 'cart'));
  run(call('post', 'b', 'cart'));
  run(call('post', 'c', 'cart', '/cart/remove'));
  run(call('get', 'd', 'cart', '/cart/remove'));
  run(call('post', 'x', 'likes'));
  run(call('post', 'plain'));
  await settled();
  expect(sent()).toEqual(['plain', 'a,b', 'x']);
  run(call('get', 'e', 'cart', '/cart/remove'));
  for (const place of [1, 3, 4]) await answer(place);
  expect(sent().slice(3)).toEqual(['c', 'd,e']);
  // After a failure the latest change is taken back first.
  expect(delivered).toEqual(['b', 'a', 'c', 'e', 'd']);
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
