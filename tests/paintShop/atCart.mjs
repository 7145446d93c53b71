// What shoppers do in the cart, and what has to be right there.
import { setTimeout as wait } from 'node:timers/promises';
import { branches, money, payments, sumOf, vouchers } from './goods.mjs';
import { behind } from './screen.mjs';

/**
 * Takes all values from one reading of the screen, so they belong to the same moment. The branch
 * is shown by name and turned back into its key; it is undefined if the text matches no branch.
 */
async function readCart(me) {
  const { chosen, numbers, words } = await me.screen();
  const branch = behind(words, 'Where do you collect it?');
  return {
    amounts: numbers,
    payment: chosen.Payment,
    branch: Object.keys(branches).find((key) => branches[key] === branch),
    day: behind(words, 'Day'),
    sum: words.find((line) => line.startsWith('Order for '))?.slice('Order for '.length),
  };
}

/**
 * Changes one line of the cart by up to three taps, with "+" twice as likely as "−". The position
 * on the screen serves as the index into the customer's lines, so both must have the same order.
 */
async function amount(me) {
  const at = me.dice((await readCart(me)).amounts.length);
  const { id } = me.customer().lines[at];
  for (let taps = 1 + me.dice(3); taps > 0; taps--) {
    const by = me.dice(3) ? 1 : -1;
    const read = async () => (await readCart(me)).amounts[at];
    // Amounts stay between 0 and 9: at 9, a tap on "+" is expected to leave 9.
    const next = Math.min(9, Math.max(0, (await read()) + by));
    const sign = me.page.getByRole('button', { name: by > 0 ? /^\+/ : /^−/ }).nth(at);
    await me.sets(`amount ${id}`, next, sign, read);
  }
}

const payment = (me) => {
  const way = me.of(payments);
  return me.sets('payment', way, me.words(way), async () => (await readCart(me)).payment);
};

async function branch(me) {
  const key = me.of(Object.keys(branches));
  if (!(await me.tap(me.page.getByRole('button', { name: /^Where do you collect it/ })))) return;
  await wait(600);
  await me.sets('branch', key, me.words(branches[key]), async () => (await readCart(me)).branch);
  await wait(400);
}

async function day(me) {
  if (!(await me.tap(me.page.getByText('Day', { exact: true })))) return;
  await wait(700);
  const days = me.page.locator('[data-testid^=cell_]:not([disabled])');
  const one = days.nth(me.dice(8));
  // The name is read before the tap, since the tray may close afterwards. The wish is noted only
  // if the tap succeeded.
  const name = await one.getAttribute('aria-label', { timeout: 3000 }).catch(() => undefined);
  if (name && (await me.tap(one))) me.wish('day', name);
  // Its answer closes the tray. Some don't wait for it.
  await me.until(async () => (await readCart(me)).day, 1000 + me.dice(9000));
  // Days that are still present mean that the tray is open, so it is closed by hand.
  if ((await days.count()) > 0) await me.closeTray();
  await wait(400);
}

/**
 * Opens the tray, runs `act` in it and waits until it is gone. The "Note" field serves as the sign
 * that the tray is open. If it doesn't open, `act` is skipped.
 */
async function inTray(me, act) {
  const isOpen = async () => 'Note' in (await me.screen()).fields;
  if (!(await me.tapWords('Anything else?')) || !(await me.until(isOpen))) return;
  await wait(500);
  await act();
  await me.closeTray();
  await me.until(async () => !(await isOpen()));
  await wait(400);
}
const isCalled = async (me) => String((await me.screen()).boxes['Call me before']);
const noteOf = async (me) => (await me.screen()).fields.Note;
const wishes = (me) =>
  inTray(me, async () => {
    for (let taps = me.dice(4); taps > 0; taps--) {
      // Reads the switch before each tap, so that the expected value is the opposite of what is
      // shown.
      const next = (await isCalled(me)) === 'true' ? 'false' : 'true';
      await me.sets('call', next, me.page.getByRole('switch'), () => isCalled(me));
    }
    if (me.dice(2)) {
      const words = me.of(['ring twice', 'at the back', 'for Zoe']);
      if (await me.write(me.page.getByRole('textbox', { name: 'Note' }), words)) me.wish('note', words);
    }
  });

async function voucher(me) {
  const code = me.of([...Object.keys(vouchers), 'NOPE']);
  const field = me.page.getByRole('textbox', { name: 'Voucher' });
  if (!(await field.count()) || !(await me.write(field, code))) return;
  // "NOPE" is typed and sent like a real code, but never becomes a wish, as the shop isn't
  // expected to keep it.
  if ((await me.tapWords('Use it')) && code !== 'NOPE') me.wish('voucher', code);
}

/** Most see to it first that nothing is missing. */
async function order(me) {
  const { branch: isChosen, day: chosen } = await readCart(me);
  if (!isChosen && me.dice(5)) await branch(me);
  if (chosen === 'Choose a day' && me.dice(5)) await day(me);
  // The call and the note lie in the tray and can't be read here, so they come from the wishes.
  // The record is made before the tap, because the screen may change after it.
  const cart = { ...(await readCart(me)), call: me.wants.call?.value, note: me.wants.note?.value };
  me.note('orders', JSON.stringify(cart));
  if (!(await me.tapWords('Order for', 1500))) return;
  me.presses.push({ ...cart, at: Date.now() });
  // Some look on what comes of it, and some go on.
  if (me.dice(3)) await me.until(async () => (await me.screen()).title !== 'Your cart', 14_000);
}

/** The next cart is a new page, and the shop knows only what it was told. */
export const back = (me) => {
  me.forget('branch', 'note');
  return me.page.goBack();
};

/**
 * Repeated entries make a deed more likely if one is drawn evenly: three of the fifteen are
 * `amount`, and one is `voucher`.
 */
export const cartDeeds = [
  amount,
  amount,
  amount,
  payment,
  payment,
  branch,
  branch,
  day,
  day,
  wishes,
  wishes,
  voucher,
  order,
  order,
  back,
];

/**
 * Compares the screen with the shop's own record through `agree`, and hands values to `me.compare`
 * under the names that the deeds used for their wishes. An empty cart has nothing to compare.
 */
export async function checkCart(me) {
  const cart = await readCart(me);
  const { lines, day, payment, call } = me.customer();
  if (!lines.length) return;
  const agree = (what, shown, stored) => {
    if (shown !== stored) me.faults.push(`the screen has ${what} ${shown}, the shop ${stored}`);
  };
  agree('amounts', cart.amounts.join(), lines.map(({ amount }) => amount).join());
  agree('payment', cart.payment, payment);
  agree('the sum', cart.sum, money(sumOf(me.customer())));
  // A date with a time but no zone is read as local time, while a bare date would be UTC and could
  // fall on the day before.
  if (day) agree('the day', new Date(cart.day).toDateString(), new Date(`${day}T00:00`).toDateString());
  await inTray(me, async () => {
    const shown = await isCalled(me);
    agree('"Call me before"', shown, call);
    me.compare('call', shown);
    me.compare('note', await noteOf(me));
  });
  me.compare('payment', cart.payment);
  me.compare('branch', cart.branch);
  me.compare('day', cart.day, 'Choose a day');
  // The voucher comes from the shop's record, as `readCart` doesn't read it from the screen.
  me.compare('voucher', me.customer().voucher);
  for (const [at, { id }] of lines.entries()) me.compare(`amount ${id}`, cart.amounts[at]);
}
