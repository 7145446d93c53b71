/*
 * Drives a DebouncedChange on an opened page with a fake clock and answers the requests by hand.
 * The helper gives each test a number to set, the list of requests that are still open, and a log
 * of accepted and refused changes. The tests follow a change through its delay, its request, a
 * lost or refused response and the leaving of the page, and finally check which documents already
 * include it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openPage } from '../pages/testing';
import { Edit } from '../state/timeline';
import { createActionCallFromItem } from './actionCall';
import { DebouncedChange } from './debouncedChange';
import { ActionDefinition } from './records';
import { type ActionResult, failedResult, unansweredResult } from './response';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A page with a number that is sent one second after its latest change. */
async function openPageWithNumber() {
  const opened = openPage();
  // The page's own first request is answered here, so that `calls` starts out empty.
  await opened.answer('action:load_page', { render: { body: [] } });
  const { scope } = opened.page;
  const change = new DebouncedChange(scope.outbox);
  const run = (url: string, event = {}) => scope.run(ActionDefinition.read({ type: 'post', url }), event);
  const outcomes: string[] = [];
  let edit = new Edit();
  const control = { changedAt: 0 };
  return {
    ...opened,
    // A function, because each `set` puts a new Edit in the variable; a plain property would keep
    // the first one.
    latestEdit: () => edit,
    run,
    outcomes,
    set(number: number) {
      edit = new Edit();
      change.send(
        {
          edits: [edit],
          // `more` brings the callbacks and the edit; without it the response could not reach
          // onAccepted or onRefused.
          run: (more) => run('/number', { ...more, control, values: { number: String(number) } }),
          onAccepted: () => outcomes.push(`${number} accepted`),
          onRefused: () => outcomes.push(`${number} refused`),
        },
        1000,
      );
    },
    calls: () => opened.sent().map(([url, { number = '' }]) => (url === '/number' ? `${number}` : url)),
    answerNumber: (result: Partial<ActionResult> = {}) => opened.answer('/number', result),
  };
}

test('only the last of several changes is sent, and the next one after its response', async () => {
  const { set, calls, answerNumber, outcomes } = await openPageWithNumber();
  set(1);
  vi.advanceTimersByTime(900);
  set(2);
  // Change 2 was made at 900 and is due at 1900. The clock now stands at 1899, long after change 1
  // would have gone out at 1000.
  vi.advanceTimersByTime(999);
  expect(calls()).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(calls()).toEqual(['2']);
  set(3);
  // Changes 3 and 4 each outlast their delay, but request 2 is still open, so neither is sent. Its
  // response then lets only 4 go.
  vi.advanceTimersByTime(5000);
  set(4);
  vi.advanceTimersByTime(5000);
  expect(calls()).toEqual(['2']);
  await answerNumber();
  vi.advanceTimersByTime(0);
  expect(calls()).toEqual(['4']);
  await answerNumber();
  expect([calls(), outcomes]).toEqual([[], ['2 accepted', '4 accepted']]);
});

test.each<[what: string, leavePage: (opened: Awaited<ReturnType<typeof openPageWithNumber>>) => void, next: string[]]>([
  ['an action', ({ run }) => run('/order'), ['/order']],
  ['the opening of another page', ({ page }) => page.pauseAndSendChanges(), []],
  ['the closing of the page', ({ page }) => page.sendChangesAndClose(), []],
  ['the end of the app', ({ page }) => page.sendChangesAndRunLifecycleActions('onAppPaused'), []],
])('%s first sends a change that waits for a pause', async (_, leavePage, next) => {
  const opened = await openPageWithNumber();
  opened.set(1);
  leavePage(opened);
  expect(opened.calls()).toEqual(['1']);
  // Sending early has cleared the timer, so the end of the delay brings no second request. In the
  // first case '/order' also keeps waiting for the response to the change.
  vi.advanceTimersByTime(5000);
  expect(opened.calls()).toEqual(['1']);
  await opened.answerNumber();
  expect(opened.calls()).toEqual(next);
});

test('a waiting change is sent first, then the actions of a tap in their order', async () => {
  const { set, run, calls, answerNumber, answer } = await openPageWithNumber();
  set(1);
  run('/first');
  run('/second');
  await answerNumber();
  await answer('/first', {});
  expect(calls()).toEqual(['/second']);
});

test('a lost change is sent again with the next action, even after the page was closed; a refused one is not', async () => {
  const { set, run, calls, answerNumber, outcomes, page } = await openPageWithNumber();
  set(1);
  vi.advanceTimersByTime(1000);
  // Without a response the outcome stays open: the change is neither accepted nor refused, and is
  // kept to be sent again.
  await answerNumber(unansweredResult);
  expect([calls(), outcomes]).toEqual([[], []]);
  run('/like');
  expect(calls()).toEqual(['1']);
  await answerNumber(failedResult);
  await vi.advanceTimersByTimeAsync(0);
  expect([calls(), outcomes]).toEqual([['action:reload_page'], ['1 refused']]);

  set(2);
  page.sendChangesAndClose();
  await answerNumber(unansweredResult);
  expect(calls()).toEqual(['action:reload_page']);
  // The outbox of the closed page still sends change 2 again.
  page.scope.outbox.sendPendingChanges();
  await answerNumber();
  expect(outcomes).toEqual(['1 refused', '2 accepted']);
});

test('a response reflects a change only if it was requested after the response to the change', async () => {
  const { set, page, latestEdit, answer, answerNumber } = await openPageWithNumber();
  const parameters = { page_load_interaction: 'true' };
  // Doesn't use `run`, which would send the waiting change first; '/too-early' could then not be
  // requested while the change still waits.
  const request = (action: string) =>
    void page.runCallInQueue(createActionCallFromItem({ action, type: 'get', parameters }, page.scope.states));
  let isReflected = false;
  page.content.subscribe(() => {
    isReflected = page.scope.timeline.documentReflects({}, latestEdit());
  });
  const doesResponseReflectChange = async (url: string) => {
    await answer(url, { render: { body: [], key: url } });
    return isReflected;
  };
  request('/before');
  set(1);
  request('/too-early');
  expect(await doesResponseReflectChange('/too-early')).toBe(false);
  vi.advanceTimersByTime(1000);
  request('/meanwhile');
  await vi.advanceTimersByTimeAsync(5000);
  await answerNumber(unansweredResult);
  request('/while-it-waits-again');
  // '/before' was requested ahead of the change and '/meanwhile' while its request was open, so
  // neither document counts as including it, although both arrive later.
  expect([await doesResponseReflectChange('/before'), await doesResponseReflectChange('/meanwhile')]).toEqual([
    false,
    false,
  ]);
  expect(await doesResponseReflectChange('/while-it-waits-again')).toBe(false);
  page.scope.outbox.sendPendingChanges();
  await answerNumber();
  request('/after');
  expect(await doesResponseReflectChange('/after')).toBe(true);
});
