/*
 * Checks which state entries are kept for the time after a sign-in. Each case changes a fresh
 * pizza page, serializes its input and compares the paths of the kept entries, joined by spaces.
 * The pizza's two entries come from one edit and the voucher's from a separate call on another
 * state, so the results show that one unusable value drops its whole state but not its neighbour.
 */
import { expect, test } from 'vitest';
import { ComponentRegistry } from '../nodes/componentRegistry';
import type { NodeScope } from '../nodes/nodeScope';
import { Edit, RoundTrip } from '../state/timeline';
import { serializeInputToRestoreAfterSignIn } from './captureUserInput';
import { createStandaloneScope } from './testing';

/** A page on which the shopper has pressed buttons that set the size and the price of a pizza, and a voucher. */
function pizzaPage() {
  const scope = createStandaloneScope({ components: new ComponentRegistry() });
  const [pizza, voucher] = ['pizza', 'voucher'].map((id) => {
    const state = scope.states.takeOverOrCreateStateForNode({ id, keepState: false, contextData: [] });
    scope.states.keepStateWhileMounted(state);
    return state;
  });
  const press = new Edit();
  // Passing the same edit for both entries ties `size` to `price`.
  pizza?.setAllAllowingRollBack(Object.entries({ size: 'large', price: 12 }), press);
  voucher?.set('code', 'SUMMER');
  return { ...scope, press, pizza };
}

type Pizza = ReturnType<typeof pizzaPage>;
/** Mounts an input that doesn't reveal its value, such as a password field. */
const show = ({ memory }: NodeScope, kind: string, value: object) =>
  memory.rememberAfterUnmount(() => ({ kind, name: 'one', value }));

// An unconfirmed amount drops even the voucher, because no input has set these entries and a
// picker might set them again.
test.each<[what: string, happens: (page: Pizza) => void, kept: string]>([
  ['set by buttons', () => {}, 'size price code'],
  ['already sent to the backend', ({ press }) => press.markSentInOwnCall(new RoundTrip(true, press)), 'code'],
  [
    'possibly calculated from an amount',
    (page) => show(page, 'pickers', { pickers: [{ amount: { unconfirmedQuantity: 2 } }] }),
    '',
  ],
  [
    'set by an input whose value is not kept',
    (page) => {
      // This input has no restorable value, so its holder is never collected. The edit is then
      // incomplete, which drops `price` and, with the same state, `size`.
      const [holder, edit] = [{ rollBack() {} }, new Edit()];
      show(page, 'inputs', { restorableValue: undefined, holder });
      edit.holders.add(holder);
      page.pizza?.set('price', 13, edit);
    },
    'code',
  ],
  [
    'contains a secret',
    ({ inputValues, pizza }) => {
      inputValues.markSecret('pin');
      inputValues.addFromAction({ pin: '4711' });
      // The entry is recognised as secret by its value, although its name differs from `pin`.
      pizza?.set('note', '4711');
    },
    'code',
  ],
])('keeps the entries of a state together or not at all: %s', (_, happens, kept) => {
  const page = pizzaPage();
  happens(page);
  expect(
    serializeInputToRestoreAfterSignIn(page)
      .entries.map(({ path }) => path)
      .join(' '),
  ).toBe(kept);
});
