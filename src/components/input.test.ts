import { expect, test } from 'vitest';
import { RequestValues } from '../engine/actions/requestValues';
import { ContextDataStore } from '../engine/state/contextDataStore';
import { Edit, Timeline } from '../engine/state/timeline';
import { Input } from './input';

/** Opens a page on which several controls set the delivery day. */
function openPage() {
  const page = { inputValues: new RequestValues(), timeline: new Timeline(), states: new ContextDataStore() };
  const { timeline, inputValues } = page;
  const request = () => timeline.startRoundTrip(false, []);
  const createOptions = (day: string, source = request()) => {
    const document = {};
    timeline.setDocumentSource(document, source);
    return { readGivenValue: () => day, toSentValues: (value: string) => ({ day: value }), document };
  };
  const createControl = (day: string) => {
    const input = new Input(page, createOptions(day));
    /** Replaces the document of the control. */
    const update = (...document: Parameters<typeof createOptions>) => {
      input.options = createOptions(...document);
      input.current();
    };
    return { input, update };
  };
  return {
    ...{ request, createControl, timeline },
    /** Sends the edit to the backend, which accepts it. */
    send(edit: Edit | undefined) {
      const roundTrip = timeline.startRoundTrip(true, [], edit);
      roundTrip.markAnswered(false);
      timeline.noteAnswer(roundTrip);
    },
    day: () => inputValues.get('day'),
  };
}

test('a day that was chosen in a tray is sent until a document that reflects the choice has another day', () => {
  const { createControl, request, send, day } = openPage();
  const [onPage, inTray] = [createControl('Monday'), createControl('Monday')];
  onPage.input.markMounted();
  onPage.input.set('Tuesday');
  send(onPage.input.edit);
  const close = inTray.input.markMounted();
  inTray.input.set('Friday');
  close();
  const requestBeforeChoice = request();
  send(inTray.input.edit);
  onPage.update('Tuesday', requestBeforeChoice);
  expect(day()).toBe('Friday');

  onPage.update('Sunday');
  expect(day()).toBe('Sunday');
  // The tray opens with a new control, which the shopper doesn't touch.
  createControl('Sunday').input.markMounted()();
  expect(day()).toBe('Sunday');
});

test('an order is not kept back when the page changes to the day that was chosen in a tray', () => {
  const { createControl, timeline } = openPage();
  const [onPage, inTray] = [createControl('Monday'), createControl('Monday')];
  onPage.input.markMounted();
  inTray.input.markMounted();
  inTray.input.set('Friday');
  const pressedAt = new Edit().createdAt;
  onPage.update('Friday');
  expect(timeline.hasChangedUnexpectedly(pressedAt)).toBe(false);
  onPage.update('Sunday');
  expect(timeline.hasChangedUnexpectedly(pressedAt)).toBe(true);
});

test('an order is kept back only by changes of values that were visible at the tap, and not by search filters', () => {
  const { createControl, timeline } = openPage();
  const [onPage, inTray, filter] = [createControl('Monday'), createControl('Monday'), createControl('any day')];
  onPage.input.markMounted();
  inTray.input.markMounted()();
  filter.input.markMounted();
  const pressedAt = new Edit().createdAt;
  inTray.input.markMounted();
  inTray.update('Friday');
  filter.input.set('Sunday');
  const { edit } = filter.input;
  timeline.startRoundTrip(false, [], edit);
  edit?.noteSearchResult(true);
  filter.update('Saturday');
  expect(timeline.hasChangedUnexpectedly(pressedAt)).toBe(false);
  onPage.update('Friday');
  expect(timeline.hasChangedUnexpectedly(pressedAt)).toBe(true);
});
