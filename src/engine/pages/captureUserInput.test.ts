import { expect, test } from 'vitest';
import { ComponentRegistry } from '../nodes/componentRegistry';
import type { NodeScope } from '../nodes/nodeScope';
import { Edit, RoundTrip } from '../state/timeline';
import { captureUserInput } from './captureUserInput';
import { createStandaloneScope } from './testing';

/** The shopper has pressed buttons that set the size and the price of a pizza. */
function pizzaPage() {
  const scope = createStandaloneScope({ components: new ComponentRegistry() });
  const [pizza, voucher] = ['pizza', 'voucher'].map((id) => {
    const state = scope.states.getOrCreate({ id, keepState: false, contextData: [] });
    scope.states.keepStateWhileMounted(state);
    return state;
  });
  const press = new Edit();
  pizza?.setAll(Object.entries({ size: 'large', price: 12 }), press);
  voucher?.set('code', 'SUMMER');
  return { ...scope, press, pizza };
}

type Pizza = ReturnType<typeof pizzaPage>;
/** An input on screen that can't say what was set, such as a field for a password. */
const show = ({ memory }: NodeScope, kind: string, value: object) =>
  memory.addMounted(() => ({ kind, name: 'one', value }));

test.each<[what: string, happens: (page: Pizza) => void, kept: string]>([
  ['what buttons have set', () => {}, 'size price code'],
  ['what the shop has heard of', ({ press }) => press.markSent(new RoundTrip(true, press), true), 'code'],
  ['what may come from an amount', (page) => show(page, 'pickers', { pickers: [{ amount: { unconfirmed: 2 } }] }), ''],
  [
    'what comes from an input that is gone',
    (page) => {
      const [holder, edit] = [{ rollBack() {} }, new Edit()];
      show(page, 'inputs', { valueSetByUser: undefined, holder });
      edit.holders.add(holder);
      page.pizza?.set('price', 13, edit);
    },
    'code',
  ],
  [
    'what holds a hidden text',
    ({ inputValues, pizza }) => {
      inputValues.markSecret('pin');
      inputValues.addFromAction({ pin: '4711' });
      pizza?.set('note', '4711');
    },
    'code',
  ],
])('a state is kept whole or not at all: %s', (_, happens, kept) => {
  const page = pizzaPage();
  happens(page);
  expect(
    captureUserInput(page)
      .entries.map(({ path }) => path)
      .join(' '),
  ).toBe(kept);
});
