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

const terms: PickerOptions = {
  identifier: 'cola',
  parameters: {},
  amount: 0,
  confirmed: 0,
  start: 0,
  end: 9999,
  allowOverflow: false,
};

/** A document comes with so many. */
const says = (amount: number): PickerOptions => ({ ...terms, parameters: {}, amount, confirmed: amount });

const somePage = () => ({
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

function picker(given: Partial<PickerOptions> = {}, { product, list }: { product?: Product; list?: ProductList } = {}) {
  const page = somePage();
  const made = new AmountPicker({ ...terms, confirmed: given.amount ?? 0, ...given }, { product, list }, page);
  const changes: [number, AmountChange['method']][] = [];
  made.onChange = ({ amount, method }) => void changes.push([amount, method]);
  made.mount();
  return { picker: made, ...page, changes, product, list };
}

test.each<[before: string, text: string, after: string]>([
  ['3', '', '0|'],
  ['3', '.|', '0|'],
  ['0', '05|', '5|'],
  ['0', '5|0', '5|'],
  ['0', '50|', '50|'],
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
])('a field with %s that is made "%s" holds "%s"', (before, text, after) => {
  const caret = text.includes('|') ? text.indexOf('|') : text.length;
  const now = { text: text.replace('|', ''), caret };
  const typed = amountFormat.whileTyping(now, { text: before, caret: before.length });
  expect(`${typed.text.slice(0, typed.caret)}|${typed.text.slice(typed.caret)}`).toBe(after);
});

type Step = '+' | '-' | number | `${number}`;

/** A number is typed and left; one in quotes is an amount that is offered. */
function act(picker: AmountPicker, steps: readonly Step[]): void {
  for (const step of steps) {
    if (step === '+') picker.plus();
    else if (step === '-') picker.minus();
    else if (typeof step === 'string') picker.setToNearestPossible(Number(step));
    else {
      const text = String(step);
      for (let end = 1; end <= text.length; end++) picker.handleTyping(text.slice(0, end));
      picker.endTyping();
    }
  }
}

test.each<[what: string, given: Partial<PickerOptions>, steps: readonly Step[], amount: number, reported: number[]]>([
  ['plus and minus go by one', { amount: 2 }, ['+', '+', '-'], 3, [3, 4, 3]],
  ['plus leads to the smallest amount, minus from there to none', { start: 6 }, ['+', '-'], 0, [6, 0]],
  ['a cart line at its smallest amount can go', { start: 6, amount: 6 }, ['-'], 0, [0]],
  ['an amount below the smallest goes up to it', { start: 6, amount: 3 }, ['+'], 6, [6]],
  ['typing passes numbers that are too small', { start: 6 }, [12], 12, [12]],
  ['a typed number that stays too small is raised', { start: 6, amount: 7 }, [3], 6, [6]],
  ['a typed 0 is raised, too', { start: 6, amount: 7 }, [0], 6, [6]],
  ['a typed 0 takes the product away where that is an amount', { amount: 7 }, [0], 0, [0]],
  ['a look into an empty field orders nothing', { start: 6 }, [0], 0, []],
  ['a typed number that is too large is lowered', { end: 10 }, [12], 10, [1, 10]],
  ['more is fine where the document says so', { end: 10, allowOverflow: true }, [12, '+'], 13, [1, 12, 13]],
  ['there is no plus at the largest amount', { end: 5, amount: 5 }, ['+'], 5, []],
  ['nothing fits between limits that exclude each other', { start: 6, end: 4 }, ['+', 5, '7'], 0, []],
  ['an offer sets the amount, again after another choice', { end: 20 }, ['6', '+', '6', '99'], 20, [6, 7, 6, 20]],
  ['an amount beyond the largest stays until it is changed', { amount: 12, end: 10 }, ['-'], 11, [11]],
])('%s', (_, given, steps, amount, reported) => {
  const { picker: made, changes } = picker(given);
  act(made, steps);
  expect(made.view()).toMatchObject({ amount, text: String(amount) });
  expect(changes.map(([to]) => to)).toEqual(reported);
});

test('an amount is lowered when the largest one falls, but not while the shopper is on another page', () => {
  const { picker: made, changes, outbox } = picker({ amount: 12, end: 10 });
  const document = says(12);
  made.update({ ...document, end: 10 });
  expect([made.view().amount, changes]).toEqual([12, []]);
  made.update({ ...document, end: 9 });
  expect([made.view().amount, changes]).toEqual([9, [[9, 'edit']]]);
  outbox.markLeftAndSendAll();
  made.update({ ...document, end: 5 });
  expect([made.view().amount, changes]).toEqual([9, [[9, 'edit']]]);
});

test('while a number is too small, only the field has it', () => {
  const { picker: made, changes, product } = picker({ start: 6, amount: 7 }, { product: new Product() });
  made.handleTyping('3');
  expect([made.view().text, made.view().amount, product?.quantity, changes]).toEqual(['3', 7, 7, []]);
  made.handleTyping('30');
  expect([made.view().text, made.view().amount, product?.quantity]).toEqual(['30', 30, 30]);
});

function end(timeline: Timeline, roundTrip: RoundTrip, isRefused = false): void {
  roundTrip.markAnswered(isRefused);
  timeline.noteAnswer(roundTrip);
}

type Fate = 'untold' | 'waiting' | 'on its way' | 'arrived' | 'refused';

test.each<[fate: Fate, asked: 'before' | 'after', says: number, shown: number]>([
  ['untold', 'before', 5, 3],
  ['untold', 'after', 5, 5],
  ['untold', 'after', 1, 3],
  ['waiting', 'after', 5, 3],
  ['on its way', 'after', 5, 3],
  ['arrived', 'before', 5, 3],
  ['arrived', 'before', 1, 3],
  ['arrived', 'after', 1, 1],
  ['arrived', 'after', 3, 3],
  ['refused', 'after', 1, 1],
])('the shopper makes 3 of 1; that is %s when a document, asked for %s it, says %i: %i', (fate, asked, told, shown) => {
  const { picker: made, timeline, product } = picker({ amount: 1 }, { product: new Product() });
  const before = timeline.startRoundTrip(false, []);
  act(made, ['+', '+']);
  const { edits = [], onAccepted, onRefused } = made.amount.shareAndCreateCallbacks();
  if (fate === 'waiting') for (const edit of edits) edit.isPostponed = true;
  else if (fate !== 'untold') {
    const telling = timeline.startRoundTrip(true, [], edits[0]);
    if (fate !== 'on its way') end(timeline, telling, fate === 'refused');
    if (fate === 'arrived') onAccepted?.();
    if (fate === 'refused') onRefused?.();
  }
  const source = asked === 'before' ? before : timeline.startRoundTrip(false, []);
  timeline.drawWithSource(source, undefined, () => made.update(says(told)));
  expect([made.view().amount, product?.quantity]).toEqual([shown, shown]);
});

test('a document that says what the shopper has told the backend undoes nothing that they have chosen since', () => {
  const { picker: made, timeline } = picker({ amount: 1 });
  act(made, ['+', '+']);
  const { edits = [], onAccepted } = made.amount.shareAndCreateCallbacks();
  end(timeline, timeline.startRoundTrip(true, edits));
  onAccepted?.();
  act(made, ['+', '+']);
  timeline.drawWithSource(timeline.startRoundTrip(false, []), undefined, () => made.update(says(3)));
  expect(made.view()).toMatchObject({ amount: 5, confirmed: 3 });
});

test('an amount that the page’s state repeats goes back, too, when the backend refuses it', () => {
  const { picker: cola } = picker({ amount: 4 });
  cola.setToNearestPossible(9);
  const { edits, onRefused } = cola.amount.shareAndCreateCallbacks();
  for (const edit of edits ?? []) edit.markSent(new RoundTrip(true), true);
  cola.update({ ...terms, parameters: terms.parameters, amount: 9, confirmed: 9 });
  onRefused?.();
  expect(cola.view().amount).toBe(4);
});

test('an amount that came to nothing while its tray was closed is not there when that opens again', () => {
  const page = somePage();
  const given = { ...says(0), sharedAmount: new SharedAmount() };
  page.timeline.setDocumentSource(given.parameters, page.timeline.startRoundTrip(false, []));
  const [onPage, inTray] = [new AmountPicker(given, {}, page), new AmountPicker(given, {}, page)];
  onPage.mount();
  onPage.setToNearestPossible(3);
  onPage.amount.shareAndCreateCallbacks();
  inTray.mount()();
  expect(inTray.view().amount).toBe(3);
  // The shop hears only of the latest, and refuses that.
  onPage.setToNearestPossible(4);
  onPage.amount.shareAndCreateCallbacks().onRefused?.();
  inTray.mount();
  expect([onPage.view().amount, inTray.view().amount]).toEqual([0, 0]);
});

test('what the backend refuses goes back to what it has, as far as documents have told meanwhile', () => {
  const { picker: made, timeline } = picker({ amount: 2 });
  act(made, ['+']);
  const first = made.amount.shareAndCreateCallbacks();
  act(made, ['+', '+']);
  const second = made.amount.shareAndCreateCallbacks();
  first.onAccepted?.();
  second.onRefused?.();
  expect(made.view().amount).toBe(3);

  act(made, ['+']);
  const { edits = [], onRefused } = made.amount.shareAndCreateCallbacks();
  timeline.startRoundTrip(true, edits);
  const like = timeline.startRoundTrip(false, []);
  timeline.drawWithSource(like, undefined, () => made.update(says(7)));
  expect(made.view().amount).toBe(4);
  onRefused?.();
  expect(made.view().amount).toBe(7);

  act(made, ['+']);
  const adding = made.amount.createCallbacksForAddingToCart();
  expect(made.view()).toMatchObject({ amount: 8, confirmed: 8 });
  adding.onRefused?.();
  expect(made.view()).toMatchObject({ amount: 7, confirmed: 7 });
});

test.each([
  ['late', 3],
  ['new', 1],
])('a %s document that has another amount of the product, and one crate that goes back, leaves %i', (when, shown) => {
  const page = somePage();
  const given = (initialValue: number, initialReturnableQuantity: number) => {
    const parameters = { identifier: 'cola', initialValue, initialReturnableQuantity };
    return { ...CustomQuantityAddDefinition.read(parameters), parameters } as never;
  };
  const model = new ReturnableModel(given(4, 2), page, {});
  model.mount({});
  const before = page.timeline.startRoundTrip(false, []);
  model.returnedPicker.plus();
  const source = when === 'late' ? before : page.timeline.startRoundTrip(false, []);
  page.timeline.drawWithSource(source, undefined, () => model.update(given(5, 1)));
  expect(model.returnedPicker.view().amount).toBe(shown);
});

const group = (limits: JsonMap) => ({ combinations: [{ products: [{ id: 'cola' }, { id: 'beer' }], ...limits }] });
const points = { enablePoints: true, maxPoints: 10 };

/** A list of cola, which the steps are for, and so much beer. */
test.each<
  [what: string, data: JsonMap, cola: JsonMap, beer: number, steps: readonly Step[], amount: number, canPlus: boolean]
>([
  ['a group takes what it has room for', group({ maxQuantity: 6 }), {}, 2, [4], 4, false],
  ['a group refuses a rise above its room', group({ maxQuantity: 6 }), { quantity: 3 }, 2, [15], 3, true],
  ['a group that is too full lets go', group({ maxQuantity: 4 }), { quantity: 4 }, 2, [3], 3, false],
  ['a group without an upper limit', group({ maxQuantity: 0 }), {}, 2, [50], 50, true],
  ['points pay for as many as they can', points, { points: 2, quantity: 1 }, 3, [9], 2, false],
  ['what costs no points ends with them, too', points, { quantity: 1 }, 5, ['+'], 1, false],
  ['points that others have overspent leave nothing', points, { points: 2, quantity: 1 }, 9, [3], 0, false],
  ['points don’t matter where they are off', { maxPoints: 1 }, { points: 2 }, 3, [9], 9, true],
])('%s', (_, data, cola, beer, steps, amount, canPlus) => {
  const list = new ProductList(data);
  picker({ identifier: 'beer' }, { list, product: new Product({ groupIndex: 0, points: 2, quantity: beer }) });
  const { picker: made } = picker({}, { list, product: new Product({ groupIndex: 0, ...cola }) });
  act(made, steps);
  expect(made.view()).toMatchObject({ amount, canPlus });
});

test('a plus that jumps to the smallest amount has to find room for all of it', () => {
  const list = new ProductList({ ...points });
  const { picker: made } = picker({ start: 6 }, { list, product: new Product({ points: 2 }) });
  expect(made.view().canPlus).toBe(false);
});

test('the pickers of a product go by one amount, wherever they stand', () => {
  const list = new ProductList({});
  const product = new Product({ quantity: 2 });
  const [first, second] = [picker({}, { list, product }), picker({}, { list, product })];
  const elsewhere = picker({}, { list, product: new Product({ quantity: 2 }) });
  for (const { picker: made } of [first, second, elsewhere]) act(made, ['+']);
  expect([first, second, elsewhere].map(({ picker: made }) => made.view().amount)).toEqual([5, 5, 5]);
  expect(elsewhere.product?.quantity).toBe(5);
});

test('a list has a product that stands in it by itself once the shopper changes it', () => {
  const list = new ProductList({ productsQuantity: { beer: 1 } });
  const [cola, beer] = [picker({ amount: 2 }, { list }), picker({ identifier: 'beer', amount: 1 }, { list })];
  picker({ identifier: 'wine', amount: 5 }, { list });
  act(cola.picker, ['+']);
  act(beer.picker, ['+', '+']);
  expect(list.state()).toBe('enabled');
  expect(list.markAsSent().values).toMatchObject({ itemIdentifiers: 'beer,cola', cola: '3', beer: '3' });
  expect(list.state()).toBe('pressed');
  act(cola.picker, ['-']);
  expect(list.state()).toBe('update');
  // The page brings another list, and the same pickers.
  const next = new ProductList({});
  cola.picker.mount({ list: next });
  expect([next.state(), next.markAsSent().values.cola]).toEqual(['enabled', '2']);
});

test.each<[what: string, quantity: JsonMap, shown: number]>([
  ['of its own wins', { quantity: 5 }, 5],
  ['that it does not have leaves the picker its own', {}, 3],
])('a product’s amount %s', (_, values, shown) => {
  const { picker: made, product } = picker({ amount: 3 }, { product: new Product(values) });
  expect([made.view().amount, product?.quantity]).toEqual([shown, shown]);
});

test('what a picker suggests stands until the product has another amount than the picker knows of', () => {
  const product = new Product({ quantity: 0 });
  const { picker: made } = picker({ amount: 2, confirmed: 0 }, { product });
  const seen = () => [made.view().amount, made.view().confirmed];
  expect(seen()).toEqual([2, 0]);
  act(made, ['+']);
  product.updateFromDocument({ quantity: 0 });
  expect(seen()).toEqual([3, 0]);
  product.updateFromDocument({ quantity: 4 });
  expect(seen()).toEqual([4, 4]);
});

test('a product that the document brings again keeps what the shopper has chosen, unless its amount is another', () => {
  const product = new Product({ quantity: 1, name: 'Cola' });
  const { picker: made } = picker({}, { product });
  act(made, ['+']);
  product.updateFromDocument({ quantity: 1, name: 'Cola Zero' });
  expect([made.view().amount, product.current().name]).toEqual([2, 'Cola Zero']);
  product.updateFromDocument({ quantity: 4 });
  expect([made.view().amount, product.quantity]).toEqual([4, 4]);
});

test('an amount that is no whole number counts as none', () => {
  const list = new ProductList({ productsQuantity: { cola: 1.5 } });
  const { picker: made, product } = picker({ amount: 3 }, { list, product: new Product({ quantity: 2.5 }) });
  expect([made.view().amount, product?.quantity]).toEqual([0, 0]);
});
