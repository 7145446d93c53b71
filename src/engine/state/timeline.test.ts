/*
 * Checks which edits a response already reflects, and which value is left after late responses and
 * refusals. The tests create edits and round trips in a certain order and record results on them.
 * This order is the real input, so moving a line can change what a test checks. `changeCount`
 * plays such a sequence through a whole state.
 */
import { expect, test, vi } from 'vitest';
import { NodeContext } from '../nodes/node';
import { ContextState } from './contextState';
import { createValueWithRollBackIfEdit, findLatestUnrefusedValue, insertIntoRollBackChain } from './optimisticValue';
import { Edit, RoundTrip, type Source, Timeline } from './timeline';

/** Requests before, with and after an edit in which the shopper changes a count from 0 to 3. */
function changeCount(sent: 'alone' | 'with an order' | 'not at all') {
  const timeline = new Timeline();
  const context = (count: number) => NodeContext.read({ id: 'row', contextData: [{ path: 'count', value: count }] });
  const state = new ContextState(context(0), undefined, timeline);
  state.applyStartValuesOncePerMount(context(0));
  const before = timeline.createRoundTripForRead();
  const edit = new Edit();
  state.set('count', 3, edit);
  // With "not at all", the change is still sent, but without the edit. Its response then says
  // nothing about the count of 3.
  const includedEdits = sent === 'with an order' ? [edit] : [];
  const change = timeline.createRoundTripForChange(includedEdits, sent === 'alone' ? edit : undefined);
  const during = timeline.createRoundTripForRead();
  change.recordResult('accepted');
  timeline.recordAnswer(change);
  const sources = {
    before,
    change,
    during,
    after: timeline.createRoundTripForRead(),
    'later edit': new Edit(),
  };
  return {
    edit,
    /** Returns the count after a document from this source has declared one. */
    declareCount(from: keyof typeof sources, count: number) {
      const source: Source = sources[from];
      timeline.drawWithSource(source, undefined, () => state.applyStartValuesOncePerMount(context(count)));
      return state.get('count');
    },
  };
}

// The last document declared 0, so another 0 is only a repetition, while 5 is new. Documents
// requested before or during the change leave 3 in place either way. If the 3 was sent, the
// response to the change and later ones win even with 0, because the backend has received the 3.
// If it wasn't sent, a 0 can't replace it, but a new 5 can.
test.each<
  [
    sent: Parameters<typeof changeCount>[0],
    from: Parameters<ReturnType<typeof changeCount>['declareCount']>[0],
    afterOldValue: number,
    afterNewValue: number,
  ]
>([
  ['alone', 'before', 3, 3],
  ['alone', 'change', 0, 5],
  ['alone', 'during', 3, 3],
  ['alone', 'after', 0, 5],
  ['alone', 'later edit', 3, 5],
  ['with an order', 'during', 3, 3],
  ['with an order', 'change', 0, 5],
  ['with an order', 'after', 0, 5],
  ['not at all', 'before', 3, 3],
  ['not at all', 'change', 3, 5],
  ['not at all', 'after', 3, 5],
])(
  'a count of 3 that was sent %s: a document from "%s" with the old count 0 leads to %i, and one with 5 to %i',
  (sent, from, afterOldValue, afterNewValue) => {
    // Each count needs its own scenario, because a document can change the state.
    const counts = [0, 5].map((count) => changeCount(sent).declareCount(from, count));
    expect(counts).toEqual([afterOldValue, afterNewValue]);
  },
);

test('a count from another phone replaces that of a control when the order with the control has a response', () => {
  const { edit, declareCount } = changeCount('with an order');
  edit.isInputValue = true;
  // Both documents go into the same state. The 5 that came too early must not keep the later 5
  // from being shown.
  expect([declareCount('during', 5), declareCount('after', 5)]).toEqual([3, 5]);
});

/** Creates an edit of a control, which an order has sent along. */
function createSentEdit(isReplaced: boolean): Edit {
  const edit = Object.assign(new Edit(), { isInputValue: true, isReplaced });
  new Timeline().createRoundTripForChange([edit]).recordResult('accepted');
  return edit;
}

test.each<[what: string, source: Edit, isOverwritten: boolean]>([
  ['a value that observers have calculated from a response', new Edit(undefined, new RoundTrip(false), 1), true],
  ['a value that belongs to the current value of a control', createSentEdit(false), false],
  ['a value that belongs to an earlier value of a control', createSentEdit(true), true],
])('whether a document that repeats an old value can overwrite %s', (_, source, isOverwritten) => {
  expect(source.canBeOverwrittenByUnchangedDocument).toBe(isOverwritten);
});

test('the response to a change may miss another change that was answered while it was on its way', () => {
  const timeline = new Timeline();
  const changes = [timeline.createRoundTripForChange([]), timeline.createRoundTripForChange([])];
  // Both changes are on their way before either has a result, so the second response may have been
  // written without the effects of the first change.
  for (const change of changes) change.markSent();
  for (const change of changes) {
    change.recordResult('accepted');
    timeline.recordAnswer(change);
  }
  expect(changes[1]?.mayMissRecentChange).toBe(true);
});

test('of two changes in one HTTP request, only the response to the second reflects the other change', () => {
  const [first, second] = [new RoundTrip(true), new RoundTrip(true)];
  const requestId = Symbol();
  // The shared id puts both changes in one HTTP request. Within it, the order of these calls
  // decides which response reflects the other change.
  for (const change of [first, second]) change.markSent(requestId);
  expect([first.reflects(second), second.reflects(first)]).toEqual([false, true]);
});

test('a search field is notified when a refused search is repeated with success, so that it is not marked as wrong', () => {
  const edit = new Edit();
  const rollBack = vi.fn();
  edit.holders.add({ rollBack });
  // True records a refusal. Holders are notified of the success too, hence two calls of
  // `rollBack`.
  edit.recordSearchResult(true);
  edit.recordSearchResult(false);
  expect([edit.isRefusedOrLost, rollBack.mock.calls.length]).toEqual([false, 2]);
});

test('a page that was requested right after a change reflects what observers calculate from the change a frame later', () => {
  const timeline = new Timeline();
  const change = new Edit();
  const page = timeline.createRoundTripForRead();
  // This edit is created after the page was requested, but it names `change` as its cause, and the
  // page reflects that one. The edit without a cause below is simply too new.
  const sum = new Edit(undefined, change, 1);
  expect(page.reflects(sum)).toBe(true);
  expect(page.reflects(new Edit())).toBe(false);
});

test('after a refusal, a value that was only sent along with an order is skipped', () => {
  const [before, refused] = [new Edit(), new Edit()];
  const sentWithOrder = createValueWithRollBackIfEdit({ value: 'Monday' }, 'Tuesday', before);
  // Because an order included Tuesday, it stays in the chain behind Friday, so that a later
  // document can be compared with it. A rollback still skips it, since it was replaced before it
  // had a request of its own. So Monday is restored.
  before.includingCall = answered('accepted');
  before.isReplaced = true;
  const latest = createValueWithRollBackIfEdit(sentWithOrder, 'Friday', refused);
  refused.markSentInOwnCall(answered('refused'));
  expect(findLatestUnrefusedValue(latest).value).toBe('Monday');
});

test('a response from before two choices is only shown if the backend refuses both', () => {
  const response = new RoundTrip(false);
  const [tuesday, wednesday] = [new Edit(), new Edit()];
  const [tuesdayCall, wednesdayCall] = [new RoundTrip(true), new RoundTrip(true)];
  tuesday.markSentInOwnCall(tuesdayCall);
  wednesday.markSentInOwnCall(wednesdayCall);
  const earlier = createValueWithRollBackIfEdit({ value: 'Monday' }, 'Tuesday', tuesday);
  const latest = createValueWithRollBackIfEdit(earlier, 'Wednesday', wednesday);
  // The response reflects neither choice, so Friday goes behind both. It takes the place of
  // Monday, which no edit had set: Wednesday, Tuesday, Friday. The chain isn't rebuilt after a
  // refusal. Each lookup asks the edits for their current result.
  const value = insertIntoRollBackChain(latest, 'Friday', response);
  wednesdayCall.recordResult('refused');
  expect(findLatestUnrefusedValue(value).value).toBe('Tuesday');
  tuesdayCall.recordResult('refused');
  expect(findLatestUnrefusedValue(value).value).toBe('Friday');
});

function answered(result: 'accepted' | 'refused'): RoundTrip {
  const roundTrip = new RoundTrip(true);
  roundTrip.recordResult(result);
  return roundTrip;
}
