import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CauseChain } from '../state/causeChain';
import { PostponedActions } from './postponedActions';
import { ActionItem, emptyResult, TimedAction } from './response';

const phone = Object.assign(new EventTarget(), { hidden: false });

function putInFront(isInFront: boolean) {
  phone.hidden = !isInFront;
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

test('pollings run once; a later answer replaces those with the same parameters, and closing ends them', () => {
  const ran: string[] = [];
  const pollings = new PostponedActions(({ parameters }) => ran.push(parameters.id ?? ''));
  pollings.scheduleOrReplace([polling('order', 500), polling('courier', 500)]);
  pollings.scheduleOrReplace([polling('order', 100), polling('order', 200), polling('now', 0)]);
  vi.advanceTimersByTime(31);
  expect(ran).toEqual([]);
  vi.advanceTimersByTime(5000);
  expect(ran).toEqual(['now', 'order', 'order', 'courier']);

  pollings.scheduleOrReplace([polling('late', 0)]);
  pollings.cancelTimedActions();
  vi.runAllTimers();
  expect(ran).toHaveLength(4);

  const month = 30 * 24 * 3_600_000;
  pollings.scheduleOrReplace([polling('in a month', month)]);
  vi.advanceTimersByTime(month / 2);
  expect(ran).toHaveLength(4);
});

test('behind another app pollings wait, and what is due runs once when the shopper is back', () => {
  const ran: string[] = [];
  const pollings = new PostponedActions(({ parameters }) => {
    ran.push(parameters.id ?? '');
    pollings.scheduleOrReplace([polling(`after ${parameters.id}`, 500)]);
  });
  pollings.scheduleOrReplace([polling('order', 500), polling('courier', 500), polling('later', 60_000)]);
  putInFront(false);
  vi.advanceTimersByTime(30_000);
  pollings.scheduleOrReplace([polling('courier', 500)]);
  vi.advanceTimersByTime(1000);
  expect(ran).toEqual([]);
  putInFront(true);
  putInFront(true);
  expect(ran).toEqual(['order', 'courier']);

  putInFront(false);
  vi.advanceTimersByTime(1000);
  pollings.cancelTimedActions();
  putInFront(true);
  expect(ran).toHaveLength(2);
});

test.each([0, 100])(
  'answers that ask on and on for the next one after %i ms get it once a second in the end',
  (time) => {
    let ran = 0;
    let chain = new CauseChain();
    const pollings = new PostponedActions((polling) => {
      ran++;
      chain = new CauseChain(chain);
      pollings.scheduleOrReplace([TimedAction.read({ ...polling, timeInMilliseconds: time })], chain);
    });
    pollings.scheduleOrReplace([polling('again', time)]);
    vi.advanceTimersByTime(60_000);
    expect(ran).toBeGreaterThan(55);
    expect(ran).toBeLessThan(75);
  },
);

test('what several answers want run at the same moment runs once', () => {
  const actions = new PostponedActions(() => {});
  const answer = () => ({
    ...emptyResult,
    onPageClosed: ['1', '2'].map((id) => ActionItem.read({ action: '/seen', parameters: { id } })),
  });
  actions.addActionsForEvents(answer());
  actions.addActionsForEvents(answer());
  expect(actions.actionsFor('onPageClosed').map(({ parameters }) => parameters.id)).toEqual(['1', '2']);
  expect(actions.actionsFor('onAppPaused')).toEqual([]);
});
