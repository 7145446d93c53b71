// Simulates one random shopper, from the first page to the final checks.
import { setTimeout as wait } from 'node:timers/promises';
import { cartActions, checkCartAgainstShopAndChoices, leaveCart } from './cartActions.mjs';
import { checkPaintChoicesAndPrice, openCart, paintActions } from './paintActions.mjs';
import { openShopOnPhone } from './visit.mjs';

/** Creates a random number generator. The same seed always gives the same numbers. */
function createDice(seed) {
  let state = (seed * 7919 + 17) % 2147483647;
  const throwOne = (sides) => {
    state = (state * 16807) % 2147483647;
    return state % sides;
  };
  for (let i = 0; i < 5; i++) throwOne(2);
  return throwOne;
}

/**
 * Decides for each request how the network treats it: delays of up to 6 seconds, lost requests and responses, and
 * failing token requests.
 */
function createFateChooser(seed) {
  const dice = createDice(seed + 5000);
  return ({ url }) => {
    const slow = dice(4) ? 1500 : 6000;
    const total = 100 + dice(slow);
    const before = dice(total);
    const luck = dice(100);
    const lost = luck < 3 ? 'question' : luck < 6 ? 'answer' : undefined;
    const status = url.endsWith('/token') && luck > 80 ? 503 : undefined;
    return { before, after: total - before, lost, status };
  };
}

/** Adds functions to the shopper that remember their latest choices and compare them with the screen. */
function trackChoices(shopper) {
  Object.assign(shopper, { choices: {}, addedPaints: [], pressedOrders: [] });
  shopper.rememberChoice = (about, value) => {
    shopper.note(`sets ${about}: ${value}`);
    shopper.choices[about] = { value, at: Date.now() };
  };
  shopper.forgetChoices = (...all) => {
    for (const about of all) delete shopper.choices[about];
  };
  /**
   * Taps an element, and remembers the choice only if the screen shows it. A page that has just appeared ignores taps
   * for a moment.
   */
  shopper.tapAndRememberIfShown = async (about, value, locator, read) => {
    if (!(await shopper.tap(locator, 2000))) return shopper.note(`can't reach ${about}`);
    const isShown = await shopper.waitUntil(async () => (await read()) === value, 3000);
    if (isShown) shopper.rememberChoice(about, value);
    else shopper.note(`NO EFFECT: ${about} ${value}`);
  };
  shopper.compareWithChoice = (about, shown, otherwise = shown) => {
    const { value, at } = shopper.choices[about] ?? { value: otherwise, at: 0 };
    if (value === shown) return;
    const isTold = shopper.readMessages.some((one) => one.at >= at);
    shopper.note(`finger ${about} ${value}, screen ${shown}, told: ${isTold}`);
    if (!isTold) shopper.faults.push(`${about}: finger ${value}, screen ${shown}`);
  };
}

/** Forgets the choices that are only stored on the page, because they are lost when the page is loaded again. */
const forgetUnsentChoices = (shopper) =>
  shopper.forgetChoices('colour', 'finish', 'litres', 'roller', 'tape', 'branch', 'note');

const reloadPage = async (shopper) => {
  // While the network is down, a browser without the service worker couldn't load the app.
  await shopper.isBack;
  shopper.note('loads the page again');
  forgetUnsentChoices(shopper);
  await shopper.page.reload({ waitUntil: 'commit' });
};
const signIn = async (shopper) => {
  shopper.note('signs in');
  forgetUnsentChoices(shopper);
  await shopper.tapText(/^Sign in/);
};
const leaveOrders = async (shopper) => {
  shopper.choices = {};
  await (shopper.dice(2) ? shopper.tapText('Mix another paint') : shopper.page.goBack());
};

const doOnPaintPage = (shopper) => shopper.pickFrom(paintActions)(shopper);
const doInCart = (shopper) => shopper.pickFrom(cartActions)(shopper);

/** What the shopper does on each page. The pages are recognised by a text on the screen. */
const places = [
  [/^I am Alex$/, (shopper) => shopper.tapText('I am Alex')],
  [/^Try again$/, (shopper) => shopper.tapText('Try again')],
  [/^Sign in/, signIn],
  [/^Check$/, (shopper) => shopper.tapText(/^(Check|Dismiss)$/)],
  [/^Add to cart$/, doOnPaintPage],
  [/^Order for/, doInCart],
  [/^Mix another paint$/, leaveOrders],
  [/^It is empty$/, (shopper) => shopper.page.goBack()],
];

async function findCurrentPage(shopper) {
  let place;
  const isSomewhere = await shopper.waitUntil(async () => {
    // Going back has left the app.
    if (shopper.page.url() === 'about:blank') await shopper.page.goForward();
    const { words } = await shopper.screen();
    place = places.find(([pattern]) => words.some((line) => pattern.test(line)));
    if (!place) await shopper.closeTray();
    return place;
  }, 60_000);
  if (!isSomewhere) throw new Error('There is no way on');
  return { act: place[1], isPaint: place[1] === doOnPaintPage, isCart: place[1] === doInCart };
}

async function doNextStep(shopper) {
  const { act, isPaint, isCart } = await findCurrentPage(shopper);
  if ((isPaint || isCart) && shopper.dice(25) === 0) return reloadPage(shopper);
  return act(shopper);
}

/**
 * Checks the paint page and the cart. The network is good by now, so the screen, the shop and the shopper's choices
 * must agree.
 */
async function checkAll(shopper) {
  for (let checks = 0; checks < 2; ) {
    await shopper.network.waitUntilQuiet();
    const { act, isPaint, isCart } = await findCurrentPage(shopper);
    if (!isPaint && !isCart) {
      await act(shopper);
      continue;
    }
    shopper.note(`looks whether all is right ${isPaint ? 'with the paint' : 'in the cart'}`);
    await (isPaint ? checkPaintChoicesAndPrice(shopper) : checkCartAgainstShopAndChoices(shopper));
    checks++;
    await (isPaint ? openCart(shopper) : leaveCart(shopper));
    await wait(1000);
  }
}

/**
 * Checks that each added paint was put into the cart exactly once, unless the shopper has read a message about a
 * problem.
 */
function checkAddedPaints(shopper) {
  const { orders, lines } = shopper.customer();
  const say = ({ colour, finish, litres, withExtras }) => [colour, finish, `${litres} l`, ...withExtras].join(' ');
  // A second press with the same paint may count as a repetition of the first, which the shop ignores.
  const isAgain = (add) =>
    shopper.addedPaints.some((other) => say(other) === say(add) && other.at < add.at && other.at > add.at - 12_000);
  const missing = shopper.addedPaints.toSorted((one, other) => isAgain(one) - isAgain(other));
  for (const line of [...orders.flatMap((order) => order.lines), ...lines]) {
    const at = missing.findIndex((add) => say(add) === say(line));
    if (at < 0) shopper.faults.push(`${say(line)} is in the cart, but nobody has added it`);
    else missing.splice(at, 1);
  }
  for (const add of missing) {
    const isTold = shopper.readMessages.some(({ at }) => at > add.at && at < add.at + 30_000);
    if (!isAgain(add) && !isTold) shopper.faults.push(`${say(add)} was added, and is not in the cart`);
  }
}

/** Checks that each order contains what the screen showed when the shopper pressed the button. */
function checkOrders(shopper) {
  for (const order of shopper.customer().orders) {
    const press = shopper.pressedOrders.findLast(({ at }) => at <= order.at);
    shopper.note(`order ${JSON.stringify(order)}, pressed with ${JSON.stringify(press)}`);
    for (const about of ['branch', 'payment', 'call', 'note']) {
      const isKnown = press[about] !== undefined;
      if (isKnown && order[about] !== press[about]) {
        shopper.faults.push(`ORDER: ${about} is ${order[about]}, the shopper had ${press[about]}`);
      }
    }
  }
}

export async function simulateShopper({ seed, browser, app }) {
  const began = Date.now();
  const log = [];
  const note = (...words) => {
    log.push(`${((Date.now() - began) / 1000).toFixed(1).padStart(6)} ${words.join(' ')}`);
  };
  const dice = createDice(seed);
  const signIns = createDice(seed + 9000);
  const tokens = { accessTokenSeconds: 90, refusesRefreshToken: () => signIns(4) === 0 };
  const shopper = { faults: [] };
  let picture;
  try {
    const visit = await openShopOnPhone({ browser, app, tokens, isSecond: seed % 2 === 1, note });
    Object.assign(shopper, visit, { note, dice, pickFrom: (list) => list[dice(list.length)] });
    trackChoices(shopper);
    shopper.page.on('pageerror', (error) => shopper.faults.push(`page error: ${error.message}`));
    // The shopper signs in on a good network. The bad one starts after that.
    while (!(await shopper.screen()).words.includes('Add to cart')) await doNextStep(shopper);
    shopper.network.chooseFate = createFateChooser(seed);

    for (let steps = 25 + dice(25); steps > 0; steps--) {
      if (dice(25) === 0) loseNetwork(shopper, 500 + dice(12_000));
      await doNextStep(shopper);
      await wait(50 + dice(900));
    }
    await shopper.isBack;
    shopper.network.chooseFate = () => ({});
    await checkAll(shopper);
    checkAddedPaints(shopper);
    checkOrders(shopper);
  } catch (error) {
    shopper.faults.push(`STOPPED ${error.stack.split('\n').slice(0, 4).join(' ')}`);
  }
  if (shopper.faults.length) picture = await shopper.page?.screenshot().catch(() => undefined);
  await shopper.isBack;
  await shopper.stop?.();
  return { faults: shopper.faults, log, picture };
}

function loseNetwork(shopper, ms) {
  if (shopper.network.isDown) return;
  shopper.note(`the network is away for ${ms} ms`);
  shopper.isBack = (async () => {
    await shopper.setOffline(true);
    await wait(ms);
    await shopper.setOffline(false);
    shopper.note('the network is back');
  })();
}
