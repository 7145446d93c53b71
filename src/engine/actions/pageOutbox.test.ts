/*
 * Plays through what can happen to a delayed change on an opened page: it waits, goes out, gets
 * lost, is refused or arrives, while other actions and the leaving of the page compete with it.
 * `pageWithNumber` sets up the page and records what became of each change. Responses are given by
 * hand through `tell` and `answer`, so a test decides how long a request stays open. The last test
 * asks the page's timeline which documents know of the change.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openPage } from '../pages/testing';
import { Edit } from '../state/timeline';
import { createActionCallFromItem } from './actionCall';
import { DebouncedChange } from './pageOutbox';
import { ActionDefinition } from './records';
import { type ActionResult, failedResult, unansweredResult } from './response';

// The fake clock must be in place before a page is opened, or the delays would run in real time.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A page with a number that it tells a second after each change. */
async function pageWithNumber() {
  const opened = openPage();
  await opened.answer('action:load_page', { render: { body: [] } });
  const { scope } = opened.page;
  const change = new DebouncedChange(scope.outbox);
  const run = (url: string, event = {}) => scope.run(ActionDefinition.read({ type: 'post', url }), event);
  const heard: string[] = [];
  let edit = new Edit();
  // All numbers share this one object, so they count as changes of the same control.
  const control = { changedAt: 0 };
  return {
    ...opened,
    deed: () => edit,
    run,
    heard,
    set(number: number) {
      edit = new Edit();
      change.scheduleOrSend(
        {
          edits: [edit],
          run: (more) => run('/number', { ...more, control, values: { number: String(number) } }),
          onAccepted: () => heard.push(`${number} arrived`),
          onRefused: () => heard.push(`${number} refused`),
        },
        1000,
      );
    },
    // Lists the requests that have no response yet: a '/number' request by its number, any other
    // by its url.
    calls: () => opened.sent().map(([url, { number = '' }]) => (url === '/number' ? `${number}` : url)),
    tell: (result: Partial<ActionResult> = {}) => opened.answer('/number', result),
  };
}

test('of changes that follow each other only the last is told, and the next one after its answer', async () => {
  const { set, calls, tell, heard } = await pageWithNumber();
  set(1);
  vi.advanceTimersByTime(900);
  set(2);
  vi.advanceTimersByTime(999);
  expect(calls()).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(calls()).toEqual(['2']);
  set(3);
  vi.advanceTimersByTime(5000);
  set(4);
  vi.advanceTimersByTime(5000);
  expect(calls()).toEqual(['2']);
  await tell();
  // Moves no time, but runs the timers that are due at once.
  vi.advanceTimersByTime(0);
  expect(calls()).toEqual(['4']);
  await tell();
  expect([calls(), heard]).toEqual([[], ['2 arrived', '4 arrived']]);
});

// `next` is what is open once the change is answered: '/order' had to wait for that, while the
// ways of leaving add no request of their own here.
test.each<[what: string, leave: (opened: Awaited<ReturnType<typeof pageWithNumber>>) => void, next: string[]]>([
  ['another action', ({ run }) => run('/order'), ['/order']],
  ['another page', ({ page }) => page.pause(), []],
  ['the end of the page', ({ page }) => page.close(), []],
  ['the end of the app', ({ page }) => page.handlePageOrAppEvent('onAppPaused'), []],
])('%s does not overtake a change', async (_, leave, next) => {
  const opened = await pageWithNumber();
  opened.set(1);
  leave(opened);
  expect(opened.calls()).toEqual(['1']);
  vi.advanceTimersByTime(5000);
  expect(opened.calls()).toEqual(['1']);
  await opened.tell();
  expect(opened.calls()).toEqual(next);
});

test('what one tap sets off in a row goes out in that order, after what has waited', async () => {
  const { set, run, calls, tell, answer } = await pageWithNumber();
  set(1);
  run('/first');
  run('/second');
  await tell();
  // Each response frees one request: first the change, then '/first', then '/second'.
  await answer('/first', {});
  expect(calls()).toEqual(['/second']);
});

test('what had no answer is told again with the next thing that is sent, also when the page has gone; a refusal is final', async () => {
  const { set, run, calls, tell, heard, page } = await pageWithNumber();
  set(1);
  vi.advanceTimersByTime(1000);
  await tell(unansweredResult);
  expect([calls(), heard]).toEqual([[], []]);
  // '/like' doesn't go out yet, because the lost change goes first. The refusal of that change
  // then leads to a reload of the page.
  run('/like');
  expect(calls()).toEqual(['1']);
  await tell(failedResult);
  await vi.advanceTimersByTimeAsync(0);
  expect([calls(), heard]).toEqual([['action:reload_page'], ['1 refused']]);

  set(2);
  // Closing sends change 2 without its delay: the clock isn't moved before the request is
  // answered.
  page.close();
  await tell(unansweredResult);
  expect(calls()).toEqual(['action:reload_page']);
  page.scope.outbox.sendLostAndPostponedChanges();
  await tell();
  expect(heard).toEqual(['1 refused', '2 arrived']);
});

test('an answer knows of a change when the backend has written it after that', async () => {
  const { set, page, deed, answer, tell } = await pageWithNumber();
  const parameters = { page_load_interaction: 'true' };
  const ask = (action: string) =>
    void page.sendCall(createActionCallFromItem({ action, type: 'get', parameters }, page.scope.states));
  let isKnown = false;
  page.content.subscribe(() => {
    isKnown = page.scope.timeline.documentReflects({}, deed());
  });
  // `isKnown` is set when the page announces new content, so it is read only after the answer. The
  // url as key makes each document a different one.
  const document = async (url: string) => {
    await answer(url, { render: { body: [], key: url } });
    return isKnown;
  };
  ask('/before');
  set(1);
  ask('/too-early');
  expect(await document('/too-early')).toBe(false);
  vi.advanceTimersByTime(1000);
  ask('/meanwhile');
  await vi.advanceTimersByTimeAsync(5000);
  await tell(unansweredResult);
  ask('/while-it-waits-again');
  expect([await document('/before'), await document('/meanwhile')]).toEqual([false, false]);
  // This was requested after the first attempt to send the change, but that attempt got lost, so
  // the document still doesn't count as knowing of it.
  expect(await document('/while-it-waits-again')).toBe(false);
  page.scope.outbox.sendLostAndPostponedChanges();
  await tell();
  ask('/after');
  expect(await document('/after')).toBe(true);
});
