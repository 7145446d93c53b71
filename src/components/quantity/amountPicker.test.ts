/*
 * Checks how a quantity picker reacts to taps, typing, limits, backend answers and redrawn
 * documents, and how it shares its amount with products and lists. Most tests mount a picker on a
 * page of its own, perform steps as a shopper would, and compare the view with the changes
 * reported through `onChange`. No request leaves the tests: they take the callbacks for a request
 * and call them by hand, while a `Timeline` records which document was requested before or after
 * which change. The order in which round trips are created is therefore part of each scenario and
 * can't be rearranged freely.
 */
import { expect, test } from 'vitest';
import { CallQueue } from '../../engine/actions/callQueue';
import { PageOutbox } from '../../engine/actions/pageOutbox';
import { RequestValues } from '../../engine/actions/requestValues';
import { ContextDataStore } from '../../engine/state/contextDataStore';
import { RoundTrip, Timeline } from '../../engine/state/timeline';
import type { JsonMap } from '../../records/codecs';
import { amountFormat } from './amountFormat';
import { type AmountChange, AmountPicker, type PickerOptions } from './amountPicker';
import { CustomQuantityAddDefinition } from './definitions';
import { Product } from './product';
import { ProductList } from './productList';
import { ReturnableModel } from './returnableModel';
import { SharedAmount } from './sharedAmount';

/**
 * Spreading these options keeps the same `parameters` object, while `optionsFromNewDocument`
 * creates a new one on each call. The tests use this difference: the same object stands for a
 * repeated state of the page, and a new object for another document.
 */
const defaultOptions: PickerOptions = {
  identifier: 'cola',
  parameters: {},
  amount: 0,
  amountInCart: 0,
  start: 0,
  end: 9999,
  allowOverflow: false,
};

/** The settings from a new document with this amount. */
const optionsFromNewDocument = (amount: number): PickerOptions => ({
  ...defaultOptions,
  parameters: {},
  amount,
  amountInCart: amount,
});

/**
 * Each call creates separate state. Pickers that should share a timeline and stored states must
 * get the same page object, as the tray test does.
 */
const createPage = () => ({
  outbox: new PageOutbox(
    new CallQueue(
      async () => [],
      () => {},
    ),
  ),
  inputValues: new RequestValues(),
  timeline: new Timeline(),
  states: new ContextDataStore(),
});

/**
 * Each call creates its own page, so two pickers mounted this way can share an amount only through
 * the `product`, `list` or options that the test passes to both.
 */
function mountPicker(
  options: Partial<PickerOptions> = {},
  { product, list }: { product?: Product; list?: ProductList } = {},
) {
  const page = createPage();
  // The amount in the cart follows `amount` unless a test sets it, because `options` is spread
  // last. `{ amount: 2 }` gives 2 in the cart, and `{ amount: 2, amountInCart: 0 }` keeps 0.
  const picker = new AmountPicker(
    { ...defaultOptions, amountInCart: options.amount ?? 0, ...options },
    { product, list },
    page,
  );
  const changes: [number, AmountChange['method']][] = [];
  // The listener is attached before mounting, so a change that is reported while the picker mounts
  // would also end up in `changes`. Tests that expect an empty list rely on this.
  picker.onChange = ({ amount, method }) => void changes.push([amount, method]);
  picker.mountWithLatestAmount();
  return { picker, ...page, changes, product, list };
}

// The bar marks the caret, and a text without a bar has it at the end. Undone edits return
// `before`: "99991" is above 9999, so "9999" comes back with its caret. For "0|12", one zero is
// removed and two characters stay behind the caret, which gives 2 - 2 = 0 and thus "|12".
test.each<[before: string, text: string, after: string]>([
  ['3', '', '0|'],
  ['3', '.|', '0|'],
  ['0', '05|', '5|'],
  ['0', '5|0', '5|'],
  ['0', '50|', '50|'],
  ['0', '1234|0', '1234|'],
  ['0', '0100|', '100|'],
  ['12', '1|2', '1|2'],
  ['12', '0|12', '|12'],
  ['9999', '99991|', '9999|'],
  ['0', '00|', '0|'],
  ['0', '12.00|', '12.00|'],
  ['0', ' ١٢ |', '12|'],
  ['0', '0۵|', '5|'],
  ['5', 'a few|', '5|'],
  ['0', '0.|', '0.|'],
  ['1.', '1.5|', '1.|'],
  ['5', '1.000|', '5|'],
  ['5', '-2|', '5|'],
])('a field with the text "%s" that changes to "%s" then contains "%s"', (before, text, after) => {
  const caret = text.includes('|') ? text.indexOf('|') : text.length;
  const now = { text: text.replace('|', ''), caret };
  // The earlier caret is at the end of the earlier text, so the rows with an undone edit expect
  // the bar there, wherever it was in the new text.
  const typed = amountFormat.whileTyping(now, { text: before, caret: before.length });
  expect(`${typed.text.slice(0, typed.caret)}|${typed.text.slice(typed.caret)}`).toBe(after);
});

/** Shows the amount on all pages, and returns the callbacks for the request that sends it. */
function startSending({ amount }: AmountPicker) {
  // The amount is shown everywhere before the callbacks are created, as if a request started now.
  // The caller decides whether it is accepted, refused or never answered.
  amount.showEditedQuantityOnAllPages();
  return amount.createRequestCallbacks();
}

/**
 * Typed numbers and suggested amounts differ only in their type: 6 is typed digit by digit, but
 * '6' is selected in one go.
 */
type Step = '+' | '-' | number | `${number}`;

/**
 * A tap on plus or minus, a number that is typed before the shopper leaves the field, or a suggested amount (in
 * quotes).
 */
function performSteps(picker: AmountPicker, steps: readonly Step[]): void {
  for (const step of steps) {
    // The signs must be compared before the check for a string, because `Number('+')` is NaN.
    if (step === '+') picker.plus();
    else if (step === '-') picker.minus();
    else if (typeof step === 'string') picker.changeAmountWithinLimitsAndSend(Number(step));
    else {
      const text = String(step);
      // Enters each beginning of the number, as a keyboard does: 12 arrives as "1" and then "12".
      // This is why a step of 12 with `end: 10` reports 1 before 10, whereas with `start: 6` the 1
      // is too small and only 12 is reported.
      for (let end = 1; end <= text.length; end++) picker.enterText(text.slice(0, end));
      picker.endTyping();
    }
  }
}

// `reported` lists the amounts passed to `onChange`, in order. The result of a typed 0 depends on
// the amount before it: with `start: 6`, 7 becomes 6, but 0 stays 0 and reports nothing. If
// `start` is 6 and `end` is 4, clamping 5 gives 4, which is below the smallest amount, so the
// result is 0.
test.each<[what: string, options: Partial<PickerOptions>, steps: readonly Step[], amount: number, reported: number[]]>([
  ['plus and minus change the amount by 1', { amount: 2 }, ['+', '+', '-'], 3, [3, 4, 3]],
  ['plus leads from 0 to the smallest amount, and minus back to 0', { start: 6 }, ['+', '-'], 0, [6, 0]],
  ['minus leads from the smallest amount in the cart to 0', { start: 6, amount: 6 }, ['-'], 0, [0]],
  ['plus leads from an amount that is too small to the smallest amount', { start: 6, amount: 3 }, ['+'], 6, [6]],
  ['a number that is too small during typing is not selected', { start: 6 }, [12], 12, [12]],
  ['a typed number that is too small becomes the smallest amount', { start: 6, amount: 7 }, [3], 6, [6]],
  ['a typed 0 becomes the smallest amount', { start: 6, amount: 7 }, [0], 6, [6]],
  ['a typed 0 is selected if there is no smallest amount', { amount: 7 }, [0], 0, [0]],
  ['leaving a field that contains 0 changes nothing', { start: 6 }, [0], 0, []],
  ['a typed number that is too large becomes the largest amount', { end: 10 }, [12], 10, [1, 10]],
  ['allowOverflow allows more than the largest amount', { end: 10, allowOverflow: true }, [12, '+'], 13, [1, 12, 13]],
  ['plus has no effect at the largest amount', { end: 5, amount: 5 }, ['+'], 5, []],
  ['only 0 is possible if the smallest amount is above the largest', { start: 6, end: 4 }, ['+', 5, '7'], 0, []],
  [
    'a suggested amount can be selected again after a change, and is limited',
    { end: 20 },
    ['6', '+', '6', '99'],
    20,
    [6, 7, 6, 20],
  ],
  ['an amount in the cart above the largest one stays until it is changed', { amount: 12, end: 10 }, ['-'], 11, [11]],
])('%s', (_, options, steps, amount, reported) => {
  const { picker, changes } = mountPicker(options);
  performSteps(picker, steps);
  expect(picker.view()).toMatchObject({ amount, text: String(amount) });
  expect(changes.map(([to]) => to)).toEqual(reported);
});

// The 12 survives an update that repeats `end: 10`, and becomes 9 only when the limit drops to 9.
// After the page is marked as left, a limit of 5 no longer changes the amount or reports anything.
test('a lower limit reduces the amount, but not while the shopper is on another page', () => {
  const { picker, changes, outbox } = mountPicker({ amount: 12, end: 10 });
  const document = optionsFromNewDocument(12);
  picker.update({ ...document, end: 10 });
  expect([picker.view().amount, changes]).toEqual([12, []]);
  picker.update({ ...document, end: 9 });
  expect([picker.view().amount, changes]).toEqual([9, [[9, 'limit']]]);
  outbox.markPageLeftAndNotifyListeners();
  outbox.sendPendingChanges();
  picker.update({ ...document, end: 5 });
  expect([picker.view().amount, changes]).toEqual([9, [[9, 'limit']]]);
});

// `endTyping` isn't called here, so the 3 isn't corrected to 6. The amount and the product keep 7
// until the text reaches a number within the limits.
test('a number that is too small during typing is only shown in the field', () => {
  const { picker, changes, product } = mountPicker({ start: 6, amount: 7 }, { product: new Product() });
  picker.enterText('3');
  expect([picker.view().text, picker.view().amount, product?.shownQuantity, changes]).toEqual(['3', 7, 7, []]);
  picker.enterText('30');
  expect([picker.view().text, picker.view().amount, product?.shownQuantity]).toEqual(['30', 30, 30]);
});

/**
 * The result is recorded on the round trip first, so that it is already known when the timeline
 * receives the answer.
 */
function completeRoundTrip(timeline: Timeline, roundTrip: RoundTrip, isRefused = false): void {
  roundTrip.recordResult(isRefused ? 'refused' : 'accepted');
  timeline.recordAnswer(roundTrip);
}

type RequestState = 'not sent' | 'waiting' | 'being sent' | 'accepted' | 'refused';

// The shopper goes from 1 to 3, and each row tells whether the 3 or the document wins. Before
// sending, a document requested later wins only if its amount is no longer 1: 5 replaces the 3,
// but 1 doesn't. Once the change is accepted, a document requested afterwards wins even with 1,
// while one requested earlier loses with any amount listed here.
test.each<[requestState: RequestState, requested: 'before' | 'after', documentAmount: number, expected: number]>([
  ['not sent', 'before', 5, 3],
  ['not sent', 'after', 5, 5],
  ['not sent', 'after', 1, 3],
  ['waiting', 'after', 5, 3],
  ['being sent', 'after', 5, 3],
  ['accepted', 'before', 5, 3],
  ['accepted', 'before', 1, 3],
  ['accepted', 'after', 1, 1],
  ['accepted', 'after', 3, 3],
  ['refused', 'after', 1, 1],
])(
  'after a change from 1 to 3 that is %s, a document that was requested %s the change and has %i leads to %i',
  (requestState, requested, documentAmount, expected) => {
    const { picker, timeline, product } = mountPicker({ amount: 1 }, { product: new Product() });
    // Must be created before the taps, because it represents a document that was requested before
    // the change.
    const before = timeline.createRoundTripForRead();
    performSteps(picker, ['+', '+']);
    const { edits = [], onAccepted, onRefused } = startSending(picker);
    if (requestState === 'waiting') for (const edit of edits) edit.isPostponed = true;
    else if (requestState !== 'not sent') {
      const roundTrip = timeline.createRoundTripForChange([], edits[0]);
      // A change that is "being sent" keeps its round trip without an answer, and neither callback
      // is called.
      if (requestState !== 'being sent') completeRoundTrip(timeline, roundTrip, requestState === 'refused');
      if (requestState === 'accepted') onAccepted?.();
      if (requestState === 'refused') onRefused?.();
    }
    // A document requested "after" gets its round trip only now, behind the round trip of the
    // change and its answer, if there are any.
    const source = requested === 'before' ? before : timeline.createRoundTripForRead();
    // `update` isn't told where the options come from. Running it inside `drawWithSource` connects
    // them to the round trip of their document.
    timeline.drawWithSource(source, undefined, () => picker.update(optionsFromNewDocument(documentAmount)));
    expect([picker.view().amount, product?.shownQuantity]).toEqual([expected, expected]);
  },
);

// The document confirms the 3 that was sent, but the shopper has reached 5 by then. Only
// `amountInCart` takes the 3.
test('a document that confirms an earlier amount does not undo a later change', () => {
  const { picker, timeline } = mountPicker({ amount: 1 });
  performSteps(picker, ['+', '+']);
  const { edits = [], onAccepted } = startSending(picker);
  completeRoundTrip(timeline, timeline.createRoundTripForChange(edits));
  onAccepted?.();
  performSteps(picker, ['+', '+']);
  timeline.drawWithSource(timeline.createRoundTripForRead(), undefined, () => picker.update(optionsFromNewDocument(3)));
  expect(picker.view()).toMatchObject({ amount: 5, amountInCart: 3 });
});

test('a late document with an old amount changes nothing, and blocks no orders', () => {
  const { picker, timeline } = mountPicker({ amount: 1 });
  // The round trip created first is drawn last, so its amount of 5 is older than what the page
  // already shows.
  const [late, latest] = [timeline.createRoundTripForRead(), timeline.createRoundTripForRead()];
  timeline.drawWithSource(latest, undefined, () => picker.update(optionsFromNewDocument(1)));
  timeline.drawWithSource(late, undefined, () => picker.update(optionsFromNewDocument(5)));
  expect(picker.view().amount).toBe(1);
  expect(timeline.wasPageOutdatedAt(timeline.currentLogicalTime)).toBe(false);
});

test('an amount is rolled back after a refusal, even if the state of the page has repeated it', () => {
  const { picker: cola } = mountPicker({ amount: 4 });
  cola.changeAmountWithinLimitsAndSend(9);
  const { edits, onRefused } = startSending(cola);
  for (const edit of edits ?? []) edit.markSentInOwnCall(new RoundTrip(true));
  // Passes the `parameters` that the picker was mounted with, so the 9 is only the shopper's own
  // amount repeated by the page. If it counted as confirmed, the refusal would lead to 9 instead
  // of 4.
  cola.update({ ...defaultOptions, parameters: defaultOptions.parameters, amount: 9, amountInCart: 9 });
  onRefused?.();
  expect(cola.view().amount).toBe(4);
});

test('an amount that was refused while a tray was closed is not shown when the tray opens again', () => {
  const page = createPage();
  // Both pickers get the same `SharedAmount`, which is how the tray learns of an amount that was
  // selected on the page.
  const options = { ...optionsFromNewDocument(0), sharedAmount: new SharedAmount() };
  page.timeline.setDocumentSource(options.parameters, page.timeline.createRoundTripForRead());
  const [onPage, inTray] = [new AmountPicker(options, {}, page), new AmountPicker(options, {}, page)];
  onPage.mountWithLatestAmount();
  onPage.changeAmountWithinLimitsAndSend(3);
  // The callbacks are dropped, so the 3 is never confirmed. The later refusal of 4 must therefore
  // lead back to 0, not to 3.
  startSending(onPage);
  // Mounting returns a function that is called at once, which closes the tray again. The picker
  // keeps the 3 it has seen, and must replace it when it is mounted next.
  inTray.mountWithLatestAmount()();
  expect(inTray.view().amount).toBe(3);
  // Only the latest amount is sent to the backend, which refuses it.
  onPage.changeAmountWithinLimitsAndSend(4);
  startSending(onPage).onRefused?.();
  inTray.mountWithLatestAmount();
  expect([onPage.view().amount, inTray.view().amount]).toEqual([0, 0]);
});

test('a refused amount goes back to the latest one that the backend has confirmed', () => {
  const { picker, timeline } = mountPicker({ amount: 2 });
  performSteps(picker, ['+']);
  const first = startSending(picker);
  performSteps(picker, ['+', '+']);
  const second = startSending(picker);
  // Confirms the 3 while the 5 is still open. The refusal of 5 then leads to 3 rather than to the
  // initial 2.
  first.onAccepted?.();
  second.onRefused?.();
  expect(picker.view().amount).toBe(3);

  performSteps(picker, ['+']);
  const { edits = [], onRefused } = startSending(picker);
  timeline.createRoundTripForChange(edits);
  const sourceOfNewDocument = timeline.createRoundTripForRead();
  // The request for 4 has no answer yet, so the picker keeps showing 4. The 7 is remembered as the
  // confirmed amount and appears after the refusal.
  timeline.drawWithSource(sourceOfNewDocument, undefined, () => picker.update(optionsFromNewDocument(7)));
  expect(picker.view().amount).toBe(4);
  onRefused?.();
  expect(picker.view().amount).toBe(7);

  performSteps(picker, ['+']);
  // Counts the 8 as in the cart before any answer arrives. A refusal has to take back both values,
  // so the amount and `amountInCart` return to 7.
  picker.amount.markAsInCart();
  expect(picker.view()).toMatchObject({ amount: 8, amountInCart: 8 });
  picker.amount.createRequestCallbacks().onRefused?.();
  expect(picker.view()).toMatchObject({ amount: 7, amountInCart: 7 });
});

test.each([
  ['late', 3],
  ['new', 1],
])('after a %s document with another amount, the shopper returns %i containers', (when, shown) => {
  const page = createPage();
  const createProperties = (initialValue: number, initialReturnableQuantity: number) => {
    const parameters = { identifier: 'cola', initialValue, initialReturnableQuantity };
    // `parameters` is a new object on each call, so each set of properties counts as a document of
    // its own.
    return { ...CustomQuantityAddDefinition.read(parameters), parameters } as never;
  };
  const model = new ReturnableModel(createProperties(4, 2), page, {});
  model.mount({});
  const before = page.timeline.createRoundTripForRead();
  // Raises the returned containers from 2 to 3. The late document was requested before this tap
  // and can't undo it, but the new one has 1 instead of 2 and replaces the 3.
  model.returnedContainersPicker.plus();
  const source = when === 'late' ? before : page.timeline.createRoundTripForRead();
  page.timeline.drawWithSource(source, undefined, () => model.update(createProperties(5, 1)));
  expect(model.returnedContainersPicker.view().amount).toBe(shown);
});

/**
 * The products of the tests below refer to this combination with `groupIndex: 0`. A `maxQuantity`
 * of 0 means that there is no upper limit.
 */
const createGroup = (limits: JsonMap) => ({
  combinations: [{ products: [{ id: 'cola' }, { id: 'beer' }], ...limits }],
});
const pointLimit = { enablePoints: true, maxPoints: 10 };

/**
 * Each list contains cola and beer. The amount of beer is given, and the steps change the amount of cola.
 */
test.each<
  [what: string, data: JsonMap, cola: JsonMap, beer: number, steps: readonly Step[], amount: number, canPlus: boolean]
>([
  ['a group limit allows an amount up to the limit', createGroup({ maxQuantity: 6 }), {}, 2, [4], 4, false],
  ['a group limit refuses a larger amount', createGroup({ maxQuantity: 6 }), { quantity: 3 }, 2, [15], 3, true],
  [
    'an amount can be reduced while its group is above the limit',
    createGroup({ maxQuantity: 4 }),
    { quantity: 4 },
    2,
    [3],
    3,
    false,
  ],
  ['a group without an upper limit allows any amount', createGroup({ maxQuantity: 0 }), {}, 2, [50], 50, true],
  ['an amount is reduced to what the points can pay for', pointLimit, { points: 2, quantity: 1 }, 3, [9], 2, false],
  [
    'a product that costs no points can not be added after all points are used',
    pointLimit,
    { quantity: 1 },
    5,
    ['+'],
    1,
    false,
  ],
  [
    'the amount is 0 if other products have used more than all points',
    pointLimit,
    { points: 2, quantity: 1 },
    9,
    [3],
    0,
    false,
  ],
  ['points have no effect without enablePoints', { maxPoints: 1 }, { points: 2 }, 3, [9], 9, true],
])('%s', (_, data, cola, beer, steps, amount, canPlus) => {
  const list = new ProductList(data);
  // Beer is mounted first, so that the list already counts it when the amount of cola changes.
  // With 10 points, 3 beers use 6 and leave 4, which pays for 2 colas at 2 points each, so a typed
  // 9 becomes 2. A group limit doesn't reduce an amount in this way: with 2 beers and a limit of
  // 6, typing 15 ends at the earlier 3.
  mountPicker({ identifier: 'beer' }, { list, product: new Product({ groupIndex: 0, points: 2, quantity: beer }) });
  const { picker } = mountPicker({}, { list, product: new Product({ groupIndex: 0, ...cola }) });
  performSteps(picker, steps);
  expect(picker.view()).toMatchObject({ amount, canPlus });
});

test('plus is disabled if the points do not pay for the smallest amount', () => {
  const list = new ProductList({ ...pointLimit });
  // The first tap on plus would lead to 6 pieces, which cost 12 of the 10 points.
  const { picker } = mountPicker({ start: 6 }, { list, product: new Product({ points: 2 }) });
  expect(picker.view().canPlus).toBe(false);
});

test('a new price in points limits the amount at once', () => {
  const list = new ProductList({ ...pointLimit });
  const { picker, product } = mountPicker({}, { list, product: new Product({ points: 2, quantity: 1 }) });
  // The list must use the new price without another tap: 1 piece now costs 5 points, and the typed
  // 9 is reduced to 10 / 5 = 2.
  product?.mergeDocumentChangesAndUpdateAmount({ points: 5, quantity: 1 });
  expect(list.current().points).toBe(5);
  performSteps(picker, [9]);
  expect(picker.view()).toMatchObject({ amount: 2, canPlus: false });
});

test('all pickers for a product in a list show the same amount', () => {
  const list = new ProductList({});
  const product = new Product({ quantity: 2 });
  const [first, second] = [mountPicker({}, { list, product }), mountPicker({}, { list, product })];
  // Has a `Product` object of its own, so it can follow the others only through the list and the
  // same identifier. Three taps, one on each picker, lead from 2 to 5 everywhere.
  const elsewhere = mountPicker({}, { list, product: new Product({ quantity: 2 }) });
  for (const { picker } of [first, second, elsewhere]) performSteps(picker, ['+']);
  expect([first, second, elsewhere].map(({ picker }) => picker.view().amount)).toEqual([5, 5, 5]);
  expect(elsewhere.product?.shownQuantity).toBe(5);
});

test('a picker outside a productProvider adds its product to the list when the shopper changes the amount', () => {
  const list = new ProductList({ productsQuantity: { beer: 1 } });
  const [cola, beer] = [mountPicker({ amount: 2 }, { list }), mountPicker({ identifier: 'beer', amount: 1 }, { list })];
  // Wine is mounted but never changed, so it must be absent from `itemIdentifiers` below, although
  // its picker shows 5.
  mountPicker({ identifier: 'wine', amount: 5 }, { list });
  performSteps(cola.picker, ['+']);
  performSteps(beer.picker, ['+', '+']);
  expect(list.state()).toBe('enabled');
  expect(list.createRequestValues()).toMatchObject({ itemIdentifiers: 'beer,cola', cola: '3', beer: '3' });
  list.markAsSent();
  expect(list.state()).toBe('pressed');
  performSteps(cola.picker, ['-']);
  expect(list.state()).toBe('update');
  // The page gets another list, but keeps its pickers.
  const next = new ProductList({});
  // Mounting with another list carries the selected amount over: the new list starts empty and
  // then contains the 2 that is left after the tap on minus.
  cola.picker.mountWithLatestAmount({ list: next });
  expect([next.state(), next.createRequestValues().cola]).toEqual(['enabled', '2']);
});

test.each<[what: string, quantity: JsonMap, shown: number]>([
  ['in its productProvider', { quantity: 5 }, 5],
  ['in the picker if the productProvider has none', {}, 3],
])('a picker shows the amount %s', (_, values, shown) => {
  // The amount of the product takes precedence over the 3 of the picker. Without one, the 3 is
  // also passed on to the product, so that both show the same number.
  const { picker, product } = mountPicker({ amount: 3 }, { product: new Product(values) });
  expect([picker.view().amount, product?.shownQuantity]).toEqual([shown, shown]);
});

test('a suggested amount stays until the productProvider has another amount than the picker', () => {
  const product = new Product({ quantity: 0 });
  const { picker } = mountPicker({ amount: 2, amountInCart: 0 }, { product });
  const seen = () => [picker.view().amount, picker.view().amountInCart];
  expect(seen()).toEqual([2, 0]);
  performSteps(picker, ['+']);
  // Repeats the 0 that is already in the cart, so the selected 3 stays. The 4 below is a real
  // change and replaces both the amount and `amountInCart`.
  product.mergeDocumentChangesAndUpdateAmount({ quantity: 0 });
  expect(seen()).toEqual([3, 0]);
  product.mergeDocumentChangesAndUpdateAmount({ quantity: 4 });
  expect(seen()).toEqual([4, 4]);
});

test('a new document only replaces the amount that the shopper has selected if its own amount has changed', () => {
  const product = new Product({ quantity: 1, name: 'Cola' });
  const { picker } = mountPicker({}, { product });
  performSteps(picker, ['+']);
  // The name is taken over although the amount isn't: the quantity is still 1, so the 2 that the
  // shopper has selected remains.
  product.mergeDocumentChangesAndUpdateAmount({ quantity: 1, name: 'Cola Zero' });
  expect([picker.view().amount, product.current().name]).toEqual([2, 'Cola Zero']);
  product.mergeDocumentChangesAndUpdateAmount({ quantity: 4 });
  expect([picker.view().amount, product.shownQuantity]).toEqual([4, 4]);
});

test('an amount that is not a whole number counts as missing', () => {
  const list = new ProductList({ productsQuantity: { cola: 1.5 } });
  // Neither fraction is rounded, and the 3 of the picker isn't used instead: the amount is 0.
  const { picker, product } = mountPicker({ amount: 3 }, { list, product: new Product({ quantity: 2.5 }) });
  expect([picker.view().amount, product?.shownQuantity]).toEqual([0, 0]);
});
