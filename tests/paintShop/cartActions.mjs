// What random shoppers do in the cart, and the checks of the cart.
import { setTimeout as wait } from 'node:timers/promises';
import { branches, calculateSum, formatDollars, payments, vouchers } from './goods.mjs';
import { findTextAfter } from './screen.mjs';

/**
 * Takes all values from one reading of the screen, so that they belong together. The branch's name
 * is turned back into its key, because `chooseBranch` remembers keys; the placeholder "Choose a
 * branch" matches no name and gives undefined. The sum keeps its format, so "Order for $25.20"
 * gives "$25.20".
 */
async function readCart(shopper) {
  const { chosen, numbers, words } = await shopper.screen();
  const branch = findTextAfter(words, 'Where do you collect it?');
  return {
    amounts: numbers,
    payment: chosen.Payment,
    branch: Object.keys(branches).find((key) => branches[key] === branch),
    day: findTextAfter(words, 'Day'),
    sum: words.find((line) => line.startsWith('Order for '))?.slice('Order for '.length),
  };
}

/**
 * Expects at least one line in the cart. The same index finds the line in the shop's data, its
 * amount on the screen and its buttons, so the page has to list the lines in the shop's order.
 */
async function changeAmount(shopper) {
  const lineIndex = shopper.randomBelow((await readCart(shopper)).amounts.length);
  const { id } = shopper.customer().lines[lineIndex];
  const readAmount = async () => (await readCart(shopper)).amounts[lineIndex];
  for (let taps = 1 + shopper.randomBelow(3); taps > 0; taps--) {
    const step = shopper.randomBelow(3) ? 1 : -1;
    // The amount is read again before each tap, because an earlier tap may have had no effect. The
    // limit of 9 is the `end` of the quantity widget in the cart: at 9, a tap on plus is expected
    // to leave 9.
    const nextAmount = Math.min(9, Math.max(0, (await readAmount()) + step));
    const button = shopper.page.getByRole('button', { name: step > 0 ? /^\+/ : /^−/ }).nth(lineIndex);
    // The choice is remembered under the line's ID, which is also the name that
    // `checkCartAgainstShopAndChoices` compares.
    await shopper.tapAndRememberIfShown(`amount ${id}`, nextAmount, button, readAmount);
  }
}

function choosePayment(shopper) {
  const payment = shopper.pickFrom(payments);
  const readPayment = async () => (await readCart(shopper)).payment;
  return shopper.tapAndRememberIfShown('payment', payment, shopper.findText(payment), readPayment);
}

async function chooseBranch(shopper) {
  const branch = shopper.pickFrom(Object.keys(branches));
  const isOpening = await shopper.tap(shopper.page.getByRole('button', { name: /^Where do you collect it/ }));
  if (!isOpening) return;
  await wait(600);
  const readBranch = async () => (await readCart(shopper)).branch;
  // The option is found by its name, but the key is remembered, which is what `readBranch`
  // returns.
  await shopper.tapAndRememberIfShown('branch', branch, shopper.findText(branches[branch]), readBranch);
  await wait(400);
}

async function chooseDay(shopper) {
  if (!(await shopper.tap(shopper.page.getByText('Day', { exact: true })))) return;
  await wait(700);
  const days = shopper.page.locator('[data-testid^=cell_]:not([disabled])');
  // Picks one of the first eight days that can be selected. If there are fewer and the index is
  // too high, reading the label below times out and the shopper taps nothing.
  const day = days.nth(shopper.randomBelow(8));
  // The calendar may not have opened. Then the shopper taps nothing.
  const name = await day.getAttribute('aria-label', { timeout: 3000 }).catch(() => undefined);
  // The remembered label is later compared with the day that the cart shows, so both need the same
  // wording.
  if (name && (await shopper.tap(day))) shopper.rememberChoice('day', name);
  // The response closes the tray. Some shoppers don't wait for it and close the tray themselves.
  await shopper.waitUntil(async () => (await readCart(shopper)).day, 1000 + shopper.randomBelow(9000));
  // Days that are still on the page mean that the tray is still open.
  if ((await days.count()) > 0) await shopper.closeTray();
  await wait(400);
}

/** Opens the tray with further wishes, calls `act`, and closes the tray. Does nothing if the tray doesn't open. */
async function doInTray(shopper, act) {
  // The note is a field inside the tray, so its presence shows that the tray is open. `in` looks
  // for the name and not the value, so an empty note counts too.
  const isOpen = async () => 'Note' in (await shopper.screen()).fields;
  if (!(await shopper.tapText('Anything else?')) || !(await shopper.waitUntil(isOpen))) return;
  await wait(500);
  await act();
  await shopper.closeTray();
  await shopper.waitUntil(async () => !(await isOpen()));
  await wait(400);
}

/**
 * The shop stores this wish as the text "true" or "false", so the state of the box is turned into
 * text before it is compared.
 */
const readCallMeBefore = async (shopper) => String((await shopper.screen()).boxes['Call me before']);

const changeWishes = (shopper) =>
  doInTray(shopper, async () => {
    // With 0 taps the toggle stays as it is, and the shopper may still write a note.
    for (let taps = shopper.randomBelow(4); taps > 0; taps--) {
      const nextValue = (await readCallMeBefore(shopper)) === 'true' ? 'false' : 'true';
      const toggle = shopper.page.getByRole('switch');
      await shopper.tapAndRememberIfShown('call', nextValue, toggle, () => readCallMeBefore(shopper));
    }
    if (shopper.randomBelow(2)) {
      const note = shopper.pickFrom(['ring twice', 'at the back', 'for Zoe']);
      const field = shopper.page.getByRole('textbox', { name: 'Note' });
      if (await shopper.enterText(field, note)) shopper.rememberChoice('note', note);
    }
  });

async function redeemVoucher(shopper) {
  const code = shopper.pickFrom([...Object.keys(vouchers), 'NOPE']);
  const field = shopper.page.getByRole('textbox', { name: 'Voucher' });
  // Once a voucher is redeemed, the page shows a text instead of this field, and there is nothing
  // left to do.
  if (!(await field.count()) || !(await shopper.enterText(field, code))) return;
  // "NOPE" is not among the vouchers, so it is not remembered as something the cart should have.
  if ((await shopper.tapText('Use it')) && code !== 'NOPE') shopper.rememberChoice('voucher', code);
}

/** Before ordering, most shoppers fill in what is missing, such as the branch and the day. */
async function placeOrder(shopper) {
  const { branch, day } = await readCart(shopper);
  // A 0 skips this step even though the branch is missing, so incomplete orders are tried as well.
  // The same goes for the day.
  if (!branch && shopper.randomBelow(5)) await chooseBranch(shopper);
  if (day === 'Choose a day' && shopper.randomBelow(5)) await chooseDay(shopper);
  // The cart is read again, because the steps above may have changed it. The wishes are in a
  // closed tray, so they come from the shopper's choices.
  const cart = { ...(await readCart(shopper)), call: shopper.choices.call?.value, note: shopper.choices.note?.value };
  shopper.note('orders', JSON.stringify(cart));
  if (!(await shopper.tapText('Order for', 1500))) return;
  // Only orders whose button was really tapped are recorded here, whereas the note above is
  // written before the tap.
  shopper.pressedOrders.push({ ...cart, at: Date.now() });
  // Some shoppers wait for the result of the order, and some go on immediately.
  if (shopper.randomBelow(3))
    await shopper.waitUntil(async () => (await shopper.screen()).title !== 'Your cart', 14_000);
}

/** Leaves the cart. The branch and the note are only sent with the order, so the next cart begins without them. */
export const leaveCart = (shopper) => {
  // Payment, day and amounts stay remembered, because the page sends them to the shop at once.
  shopper.forgetChoices('branch', 'note');
  return shopper.page.goBack();
};

/** The shopper picks one of these actions at random. Actions that are listed several times are picked more often. */
export const cartActions = [
  changeAmount,
  changeAmount,
  changeAmount,
  choosePayment,
  choosePayment,
  chooseBranch,
  chooseBranch,
  chooseDay,
  chooseDay,
  changeWishes,
  changeWishes,
  redeemVoucher,
  placeOrder,
  placeOrder,
  leaveCart,
];

/**
 * Compares the screen with what the shop has stored, and then with what the shopper has chosen.
 * Differences from the shop are collected in `shopper.faults` instead of being thrown, so one
 * check can report several. An empty cart has none of these parts and is skipped.
 */
export async function checkCartAgainstShopAndChoices(shopper) {
  const cart = await readCart(shopper);
  const { lines, day, payment, call } = shopper.customer();
  if (!lines.length) return;
  const checkSameAsShop = (name, shown, stored) => {
    if (shown !== stored) shopper.faults.push(`the screen has ${name} ${shown}, the shop ${stored}`);
  };
  // Joined texts compare all amounts and their order at once: amounts of 2 and 1 become "2,1".
  checkSameAsShop('amounts', cart.amounts.join(), lines.map(({ amount }) => amount).join());
  checkSameAsShop('payment', cart.payment, payment);
  checkSameAsShop('the sum', cart.sum, formatDollars(calculateSum(shopper.customer())));
  // Both sides are brought to the same form: "Friday, March 6, 2026" and "2026-03-06" both become
  // "Fri Mar 06 2026". Without `T00:00`, the shop's date would be read as midnight in UTC, which
  // is still the day before in time zones west of it.
  if (day) checkSameAsShop('the day', new Date(cart.day).toDateString(), new Date(`${day}T00:00`).toDateString());
  await doInTray(shopper, async () => {
    const shownCall = await readCallMeBefore(shopper);
    checkSameAsShop('"Call me before"', shownCall, call);
    shopper.compareWithChoice('call', shownCall);
    // The note is only compared with the choice, because it reaches the shop with the order and
    // not before.
    shopper.compareWithChoice('note', (await shopper.screen()).fields.Note);
  });
  shopper.compareWithChoice('payment', cart.payment);
  shopper.compareWithChoice('branch', cart.branch);
  shopper.compareWithChoice('day', cart.day, 'Choose a day');
  // This compares the voucher in the shop, not on the screen, with the one that the shopper
  // redeemed.
  shopper.compareWithChoice('voucher', shopper.customer().voucher);
  for (const [index, { id }] of lines.entries()) shopper.compareWithChoice(`amount ${id}`, cart.amounts[index]);
}
