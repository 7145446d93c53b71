// What random shoppers do in the cart, and the checks of the cart.
import { setTimeout as wait } from 'node:timers/promises';
import { branches, calculateSum, formatDollars, payments, vouchers } from './goods.mjs';
import { findTextAfter } from './screen.mjs';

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

async function amount(shopper) {
  const at = shopper.dice((await readCart(shopper)).amounts.length);
  const { id } = shopper.customer().lines[at];
  for (let taps = 1 + shopper.dice(3); taps > 0; taps--) {
    const by = shopper.dice(3) ? 1 : -1;
    const read = async () => (await readCart(shopper)).amounts[at];
    const next = Math.min(9, Math.max(0, (await read()) + by));
    const sign = shopper.page.getByRole('button', { name: by > 0 ? /^\+/ : /^−/ }).nth(at);
    await shopper.tapAndRememberIfShown(`amount ${id}`, next, sign, read);
  }
}

const payment = (shopper) => {
  const way = shopper.pickFrom(payments);
  return shopper.tapAndRememberIfShown(
    'payment',
    way,
    shopper.findText(way),
    async () => (await readCart(shopper)).payment,
  );
};

async function branch(shopper) {
  const key = shopper.pickFrom(Object.keys(branches));
  if (!(await shopper.tap(shopper.page.getByRole('button', { name: /^Where do you collect it/ })))) return;
  await wait(600);
  await shopper.tapAndRememberIfShown(
    'branch',
    key,
    shopper.findText(branches[key]),
    async () => (await readCart(shopper)).branch,
  );
  await wait(400);
}

async function day(shopper) {
  if (!(await shopper.tap(shopper.page.getByText('Day', { exact: true })))) return;
  await wait(700);
  const days = shopper.page.locator('[data-testid^=cell_]:not([disabled])');
  const one = days.nth(shopper.dice(8));
  const name = await one.getAttribute('aria-label', { timeout: 3000 }).catch(() => undefined);
  if (name && (await shopper.tap(one))) shopper.rememberChoice('day', name);
  // The response closes the tray. Some shoppers don't wait for it and close the tray themselves.
  await shopper.waitUntil(async () => (await readCart(shopper)).day, 1000 + shopper.dice(9000));
  if ((await days.count()) > 0) await shopper.closeTray();
  await wait(400);
}

async function inTray(shopper, act) {
  const isOpen = async () => 'Note' in (await shopper.screen()).fields;
  if (!(await shopper.tapText('Anything else?')) || !(await shopper.waitUntil(isOpen))) return;
  await wait(500);
  await act();
  await shopper.closeTray();
  await shopper.waitUntil(async () => !(await isOpen()));
  await wait(400);
}
const isCalled = async (shopper) => String((await shopper.screen()).boxes['Call me before']);
const noteOf = async (shopper) => (await shopper.screen()).fields.Note;
const wishes = (shopper) =>
  inTray(shopper, async () => {
    for (let taps = shopper.dice(4); taps > 0; taps--) {
      const next = (await isCalled(shopper)) === 'true' ? 'false' : 'true';
      await shopper.tapAndRememberIfShown('call', next, shopper.page.getByRole('switch'), () => isCalled(shopper));
    }
    if (shopper.dice(2)) {
      const words = shopper.pickFrom(['ring twice', 'at the back', 'for Zoe']);
      if (await shopper.enterText(shopper.page.getByRole('textbox', { name: 'Note' }), words))
        shopper.rememberChoice('note', words);
    }
  });

async function voucher(shopper) {
  const code = shopper.pickFrom([...Object.keys(vouchers), 'NOPE']);
  const field = shopper.page.getByRole('textbox', { name: 'Voucher' });
  if (!(await field.count()) || !(await shopper.enterText(field, code))) return;
  if ((await shopper.tapText('Use it')) && code !== 'NOPE') shopper.rememberChoice('voucher', code);
}

/** Before ordering, most shoppers fill in what is missing, such as the branch and the day. */
async function order(shopper) {
  const { branch: isChosen, day: chosen } = await readCart(shopper);
  if (!isChosen && shopper.dice(5)) await branch(shopper);
  if (chosen === 'Choose a day' && shopper.dice(5)) await day(shopper);
  const cart = { ...(await readCart(shopper)), call: shopper.choices.call?.value, note: shopper.choices.note?.value };
  shopper.note('orders', JSON.stringify(cart));
  if (!(await shopper.tapText('Order for', 1500))) return;
  shopper.pressedOrders.push({ ...cart, at: Date.now() });
  // Some shoppers wait for the result of the order, and some go on immediately.
  if (shopper.dice(3)) await shopper.waitUntil(async () => (await shopper.screen()).title !== 'Your cart', 14_000);
}

/** Leaves the cart. The branch and the note are only sent with the order, so the next cart begins without them. */
export const leaveCart = (shopper) => {
  shopper.forgetChoices('branch', 'note');
  return shopper.page.goBack();
};

export const cartActions = [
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
  leaveCart,
];

export async function checkCartAgainstShopAndChoices(shopper) {
  const cart = await readCart(shopper);
  const { lines, day, payment, call } = shopper.customer();
  if (!lines.length) return;
  const agree = (what, shown, stored) => {
    if (shown !== stored) shopper.faults.push(`the screen has ${what} ${shown}, the shop ${stored}`);
  };
  agree('amounts', cart.amounts.join(), lines.map(({ amount }) => amount).join());
  agree('payment', cart.payment, payment);
  agree('the sum', cart.sum, formatDollars(calculateSum(shopper.customer())));
  if (day) agree('the day', new Date(cart.day).toDateString(), new Date(`${day}T00:00`).toDateString());
  await inTray(shopper, async () => {
    const shown = await isCalled(shopper);
    agree('"Call me before"', shown, call);
    shopper.compareWithChoice('call', shown);
    shopper.compareWithChoice('note', await noteOf(shopper));
  });
  shopper.compareWithChoice('payment', cart.payment);
  shopper.compareWithChoice('branch', cart.branch);
  shopper.compareWithChoice('day', cart.day, 'Choose a day');
  shopper.compareWithChoice('voucher', shopper.customer().voucher);
  for (const [at, { id }] of lines.entries()) shopper.compareWithChoice(`amount ${id}`, cart.amounts[at]);
}
