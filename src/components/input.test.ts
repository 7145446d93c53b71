/*
 * Tests how an Input decides between the shopper's choice and the value in the latest document,
 * and what it then sends. `openPage` builds a page whose controls share one timeline and one set
 * of input values. A test sets a value, passes the edit to a round trip and then updates the
 * control with a document that belongs to a certain request. The order of these calls is what is
 * tested, since it decides whether a document can already reflect a choice.
 */
import { expect, test } from 'vitest';
import { RequestValues } from '../engine/actions/requestValues';
import { ContextDataStore } from '../engine/state/contextDataStore';
import { Edit, Timeline } from '../engine/state/timeline';
import { Input } from './input';

/** Opens a page on which several controls set the delivery day. */
function openPage(more: Partial<Input<string>['options']> = {}) {
  // Shared by the controls of a page, so that a choice in one of them shows in the sent day and in
  // the timeline of the others.
  const page = { inputValues: new RequestValues(), timeline: new Timeline(), states: new ContextDataStore() };
  const { timeline, inputValues } = page;
  const request = () => timeline.createRoundTripForRead();
  // Each call makes a new document object and registers the request it came from. Without a given
  // source, the request is created at this moment, so the document counts as newer than the
  // choices made before.
  const createOptions = (day: string, source = request()) => {
    const document = {};
    timeline.setDocumentSource(document, source);
    return {
      readGivenValue: () => day,
      toSentValues: (value: string) => ({ day: value }),
      document,
      ...more,
    };
  };
  const createControl = (day: string) => {
    const input = new Input(page, createOptions(day));
    /** Replaces the document of the control. */
    const update = (...document: Parameters<typeof createOptions>) => {
      input.options = createOptions(...document);
      // The result is dropped. The call is needed because tests look at the timeline or the sent
      // day right afterwards, and the control takes note of a new document when its value is read.
      input.current();
    };
    return { input, update };
  };
  return {
    ...{ request, createControl, timeline, inputValues },
    /** Sends the edit to the backend, which accepts or refuses it. */
    send(edit: Edit | undefined, isRefused = false) {
      // The edit is the second argument here, as the change itself. The tests of orders pass edits
      // in the list, as values that are sent along.
      const roundTrip = timeline.createRoundTripForChange([], edit);
      roundTrip.recordResult(isRefused ? 'refused' : 'accepted');
      timeline.recordAnswer(roundTrip);
      if (isRefused) edit?.rollBack();
    },
    /** Searches with the edit. Returns the request. */
    search(edit: Edit | undefined) {
      const roundTrip = timeline.createRoundTripForRead(edit);
      roundTrip.searchedAt = edit?.createdAt;
      // Marks the response as one that knows the searches up to this edit. Without an edit, it
      // knows none.
      roundTrip.reflectsSearchesUntil = edit?.createdAt ?? 0;
      return roundTrip;
    },
    day: () => inputValues.getActionValueOrElseInputValue('day'),
  };
}

test('a day that was chosen in a tray is sent until a document that reflects the choice has another day', () => {
  const { createControl, request, send, day } = openPage();
  const [onPage, inTray] = [createControl('Monday'), createControl('Monday')];
  onPage.input.mount();
  onPage.input.set('Tuesday');
  send(onPage.input.edit);
  const close = inTray.input.mount();
  inTray.input.set('Friday');
  close();
  // Created before Friday is sent, so its document can't reflect that choice. Its "Tuesday"
  // therefore leaves Friday as the day to send, while "Sunday" from a later request replaces it.
  const requestBeforeChoice = request();
  send(inTray.input.edit);
  onPage.update('Tuesday', requestBeforeChoice);
  expect(day()).toBe('Friday');

  onPage.update('Sunday');
  expect(day()).toBe('Sunday');
  // The tray opens with a new control, which the shopper doesn't touch.
  createControl('Sunday').input.mount()();
  expect(day()).toBe('Sunday');
});

test('an order is not kept back when the page changes to the day that was chosen in a tray', () => {
  const { createControl, timeline } = openPage();
  const [onPage, inTray] = [createControl('Monday'), createControl('Monday')];
  onPage.input.mount();
  inTray.input.mount();
  inTray.input.set('Friday');
  // A new edit serves as a clock: its creation time stands for the moment of the tap.
  const pressedAt = new Edit().createdAt;
  // The page now shows what the shopper chose in the tray before the tap, so the order still
  // matches. Sunday below is a day the shopper had not seen.
  onPage.update('Friday');
  expect(timeline.wasPageOutdatedAt(pressedAt)).toBe(false);
  onPage.update('Sunday');
  expect(timeline.wasPageOutdatedAt(pressedAt)).toBe(true);
});

// The tray is closed at the time of the tap and opens only afterwards, so its change to Friday
// doesn't count. The filter is on the screen, but its value was used for a search. Only the change
// of the control on the page makes the tap outdated.
test('an order is kept back only by changes of values that were visible at the tap, and not by search filters', () => {
  const { createControl, timeline } = openPage();
  const [onPage, inTray, filter] = [createControl('Monday'), createControl('Monday'), createControl('any day')];
  onPage.input.mount();
  inTray.input.mount()();
  filter.input.mount();
  const pressedAt = new Edit().createdAt;
  inTray.input.mount();
  inTray.update('Friday');
  filter.input.set('Sunday');
  const { edit } = filter.input;
  timeline.createRoundTripForRead(edit);
  edit?.recordSearchResult(true);
  filter.update('Saturday');
  expect(timeline.wasPageOutdatedAt(pressedAt)).toBe(false);
  onPage.update('Friday');
  expect(timeline.wasPageOutdatedAt(pressedAt)).toBe(true);
});

test('a refused choice gives way to a document that came before the refusal and reflects the earlier choice', () => {
  const { createControl, request, send } = openPage();
  const { input, update } = createControl('Monday');
  input.set('Tuesday');
  send(input.edit);
  const requestBeforeNextChoice = request();
  input.set('Friday');
  // The document was requested after Tuesday was sent but before Friday was chosen. Friday hides
  // it for now; once Friday is refused, Sunday is the newest known value, not Tuesday.
  update('Sunday', requestBeforeNextChoice);
  expect(input.current()).toBe('Friday');
  send(input.edit, true);
  expect(input.current()).toBe('Sunday');
});

test.each([
  [true, 'Monday'],
  [false, 'Tuesday'],
])(
  'without a name (%s), a choice that was sent with an order gives way to the next document: %s',
  (isNameless, day) => {
    const { createControl, timeline } = openPage({ isNameless });
    const { input, update } = createControl('Monday');
    input.set('Tuesday');
    // The choice travels with the order. The next document repeats Monday, the value from before
    // the choice: a control without a name returns to it, a named one keeps Tuesday.
    timeline.createRoundTripForChange(input.edit ? [input.edit] : []).recordResult('accepted');
    update('Monday');
    expect(input.current()).toBe(day);
  },
);

test('a value stays when the next document contains the earlier value that an order has sent', () => {
  const { createControl, timeline } = openPage();
  const { input, update } = createControl('Monday');
  input.set('Tuesday');
  timeline.createRoundTripForChange(input.edit ? [input.edit] : []).recordResult('accepted');
  input.set('Friday');
  // This document reflects the order with Tuesday, but Friday was chosen after that order was
  // created.
  update('Tuesday');
  expect(input.current()).toBe('Friday');
});

test('a choice in an order gives way to a value from another phone that first came while the order was on its way', () => {
  const { createControl, request, timeline } = openPage();
  const { input, update } = createControl('Monday');
  input.set('Tuesday');
  const order = timeline.createRoundTripForChange(input.edit ? [input.edit] : []);
  // Requested while the order has no result yet, so Tuesday stays. The same value in a document
  // requested after the acceptance wins.
  update('Friday', request());
  expect(input.current()).toBe('Tuesday');
  order.recordResult('accepted');
  update('Friday');
  expect(input.current()).toBe('Friday');
});

test('the value of a control on the screen is sent instead of that of the same control in a closed tray', () => {
  const { createControl, day } = openPage();
  const inTray = createControl('Monday');
  const closeTray = inTray.input.mount();
  inTray.input.set('Friday');
  closeTray();
  // A mounted control has precedence over an unmounted one. The tray's Friday isn't lost, though,
  // and is sent again as soon as the control on the page is gone.
  const removeFromPage = createControl('Sunday').input.mount();
  expect(day()).toBe('Sunday');
  removeFromPage();
  expect(day()).toBe('Friday');
});

test('a late document keeps back only orders from before the choice that is still on the screen', () => {
  const { createControl, request, timeline } = openPage();
  const { input, update } = createControl('Monday');
  input.mount();
  const requestBeforeChoice = request();
  const pressedBeforeChoice = new Edit().createdAt;
  input.set('Tuesday');
  const pressedAfterChoice = new Edit().createdAt;
  // The late document doesn't replace Tuesday. A tap before the choice was made while Monday was
  // visible and is outdated; a tap after it saw the Tuesday that is still there.
  update('Friday', requestBeforeChoice);
  const pressed = [pressedBeforeChoice, pressedAfterChoice];
  expect(pressed.map((time) => timeline.wasPageOutdatedAt(time))).toEqual([true, false]);
});

test('a value that a tap on "Clear" has replaced counts as new input, so that the next order is not a repeated tap', () => {
  const { createControl, inputValues } = openPage();
  const { input } = createControl('');
  input.set('Tuesday');
  let day = 'Monday';
  // Copying the options keeps the same document, so only the given value changes. It goes from
  // Monday to an empty text, which is also the control's first value and must still be recorded as
  // input.
  input.options = { ...input.options, readGivenValue: () => day };
  // Makes the control notice Monday. Without this read, it would never see a value that the empty
  // text replaces.
  input.current();
  day = '';
  input.current();
  expect(inputValues.userInput).toEqual({ day: '' });
});

// Here the given "Monday" doesn't come from the document, so even a request made after the
// accepted change can't take Tuesday back.
test('a choice stays when no document contains a value for its control', () => {
  const { createControl, send } = openPage({ hasValueInDocument: () => false });
  const { input, update } = createControl('Monday');
  input.set('Tuesday');
  send(input.edit);
  update('Monday');
  expect(input.current()).toBe('Tuesday');
});

test('a search filter follows the responses once one of them has changed it, and returns to its earlier value when refused', () => {
  const { createControl, search } = openPage();
  const { input, update } = createControl('any day');
  input.set('Tuesday');
  // Some shops always send the filter with its first value, which must not undo the shopper's choice.
  update('any day', search(input.edit));
  expect(input.current()).toBe('Tuesday');
  // The first response that contains something other than the initial value. From here on the
  // filter follows the responses, so "Tuesday" in the next one replaces the shopper's Friday.
  update('Tuesday', search(input.edit));
  input.set('Friday');
  update('Tuesday', search(input.edit));
  expect(input.current()).toBe('Tuesday');
  input.set('Sunday');
  search(input.edit);
  // The argument `true` reports the search as refused, which drops Sunday and brings back Tuesday.
  input.edit?.recordSearchResult(true);
  expect(input.current()).toBe('Tuesday');
});
