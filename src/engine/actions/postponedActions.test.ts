/*
 * Checks on faked time when `PostponedActions` runs, replaces, slows down and cancels timed
 * actions, and that it keeps equal event actions only once. In the timed tests the callback
 * records what has run, and in two of them it also schedules anew from within the run. A fake
 * `document` lets a test send the app to the background and back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CauseChain } from '../state/causeChain';
import { PostponedActions } from './postponedActions';
import { ActionItem, emptyResult, TimedAction } from './response';

/**
 * One object for all tests. Nothing resets `hidden` in between, so a test that hides the app must
 * show it again before it ends.
 */
const phone = Object.assign(new EventTarget(), { hidden: false });

function setAppVisible(isVisible: boolean) {
  phone.hidden = !isVisible;
  phone.dispatchEvent(new Event('visibilitychange'));
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('document', phone);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const polling = (id: string, timeInMilliseconds: number) =>
  TimedAction.read({ action: '/state', type: 'get', parameters: { id }, timeInMilliseconds });

test('pollings run once; a later response replaces those with the same request, and closing the page cancels them', () => {
  const ran: string[] = [];
  const pollings = new PostponedActions(({ parameters }) => ran.push(parameters.id ?? ''));
  pollings.scheduleAndReplaceSameActions([polling('order', 500), polling('courier', 500)]);
  // `order` replaces its earlier self, while `courier` has other parameters and stays. The two in
  // this list both run, since old actions are cancelled before new ones are added.
  pollings.scheduleAndReplaceSameActions([polling('order', 100), polling('order', 200), polling('now', 0)]);
  vi.advanceTimersByTime(31);
  expect(ran).toEqual([]);
  vi.advanceTimersByTime(5000);
  expect(ran).toEqual(['now', 'order', 'order', 'courier']);

  pollings.scheduleAndReplaceSameActions([polling('late', 0)]);
  pollings.cancelAllTimedActions();
  vi.runAllTimers();
  expect(ran).toHaveLength(4);

  const month = 30 * 24 * 3_600_000;
  pollings.scheduleAndReplaceSameActions([polling('in a month', month)]);
  vi.advanceTimersByTime(month / 2);
  expect(ran).toHaveLength(4);
});

test('pollings wait while the app is in the background, and run once when it returns', () => {
  const ran: string[] = [];
  const pollings = new PostponedActions(({ parameters }) => {
    ran.push(parameters.id ?? '');
    pollings.scheduleAndReplaceSameActions([polling(`after ${parameters.id}`, 500)]);
  });
  pollings.scheduleAndReplaceSameActions([polling('order', 500), polling('courier', 500), polling('later', 60_000)]);
  setAppVisible(false);
  vi.advanceTimersByTime(30_000);
  // The first `courier` timer has fired by now and waits for the app to show. Cancelling must
  // reach that wait too, or `courier` would run twice.
  pollings.scheduleAndReplaceSameActions([polling('courier', 500)]);
  vi.advanceTimersByTime(1000);
  expect(ran).toEqual([]);
  setAppVisible(true);
  setAppVisible(true);
  expect(ran).toEqual(['order', 'courier']);

  setAppVisible(false);
  vi.advanceTimersByTime(1000);
  pollings.cancelAllTimedActions();
  setAppVisible(true);
  expect(ran).toHaveLength(2);
});

// At the bare minimum of 32 ms a minute would hold some 1,875 runs, and at 100 ms 600. The chain
// that grows with each run reveals the loop.
test.each([0, 100])('pollings that schedule themselves again after %i ms are slowed down to one per second', (time) => {
  let ran = 0;
  let chain = new CauseChain();
  const pollings = new PostponedActions((polling) => {
    ran++;
    chain = new CauseChain(chain);
    pollings.scheduleAndReplaceSameActions([TimedAction.read({ ...polling, timeInMilliseconds: time })], chain);
  });
  pollings.scheduleAndReplaceSameActions([polling('again', time)]);
  vi.advanceTimersByTime(60_000);
  expect(ran).toBeGreaterThan(55);
  expect(ran).toBeLessThan(75);
});

test('an action that several responses define for the same event runs once', () => {
  const actions = new PostponedActions(() => {});
  // New objects for each response, so only a comparison by content finds the duplicates: four
  // actions are offered, two are kept.
  const createResult = () => ({
    ...emptyResult,
    onPageClosed: ['1', '2'].map((id) => ActionItem.read({ action: '/seen', parameters: { id } })),
  });
  actions.addActionsForEvents(createResult());
  actions.addActionsForEvents(createResult());
  expect(actions.actionsFor('onPageClosed').map(({ parameters }) => parameters.id)).toEqual(['1', '2']);
  expect(actions.actionsFor('onAppPaused')).toEqual([]);
});
