// Simulates one random shopper, from the first page to the final checks.
import { setTimeout as wait } from 'node:timers/promises';
import { cartActions, checkCartAgainstShopAndChoices, leaveCart } from './cartActions.mjs';
import { checkPaintChoicesAndPrice, openCart, paintActions } from './paintActions.mjs';
import { openShopOnPhone } from './visit.mjs';

/** Creates a random number generator. The same seed always gives the same numbers. */
function createRandomBelow(seed) {
  let state = (seed * 7919 + 17) % 2147483647;
  const randomBelow = (limit) => {
    state = (state * 16807) % 2147483647;
    return state % limit;
  };
  // The first numbers of similar seeds are similar, so they are skipped.
  for (let i = 0; i < 5; i++) randomBelow(2);
  return randomBelow;
}

/**
 * Decides for each request how the network treats it: delays of up to 6 seconds, lost requests and responses, and
 * failing token requests.
 */
function createFateChooser(seed) {
  const randomBelow = createRandomBelow(seed + 5000);
  return ({ url }) => {
    const maxDelayMs = randomBelow(4) ? 1500 : 6000;
    const delayMs = 100 + randomBelow(maxDelayMs);
    const beforeMs = randomBelow(delayMs);
    const percentile = randomBelow(100);
    const fate = { beforeMs, afterMs: delayMs - beforeMs };
    if (percentile < 3) return { ...fate, lost: 'request' };
    if (percentile < 6) return { ...fate, lost: 'response' };
    if (percentile > 80 && url.endsWith('/token')) return { ...fate, status: 503 };
    return fate;
  };
}

/** Adds functions to the shopper that remember their latest choices and compare them with the screen. */
function trackChoices(shopper) {
  Object.assign(shopper, { choices: {}, addedPaints: [], pressedOrders: [] });
  shopper.rememberChoice = (name, value) => {
    shopper.note(`sets ${name}: ${value}`);
    shopper.choices[name] = { value, at: Date.now() };
  };
  shopper.forgetChoices = (...names) => {
    for (const name of names) delete shopper.choices[name];
  };
  /**
   * Taps an element, and remembers the choice only if the screen shows it. A page that has just appeared ignores taps
   * for a moment.
   */
  shopper.tapAndRememberIfShown = async (name, value, locator, readValue) => {
    if (!(await shopper.tap(locator, 2000))) return shopper.note(`can't reach ${name}`);
    const isShown = await shopper.waitUntil(async () => (await readValue()) === value, 3000);
    if (isShown) shopper.rememberChoice(name, value);
    else shopper.note(`NO EFFECT: ${name} ${value}`);
  };
  // Adds a fault if the screen shows another value than the shopper has chosen, and no message has told them why.
  // Without a choice, the screen must show the `initialValue`, if there is one.
  shopper.compareWithChoice = (name, shownValue, initialValue = shownValue) => {
    const { value, at } = shopper.choices[name] ?? { value: initialValue, at: 0 };
    if (value === shownValue) return;
    const hasReadMessage = shopper.readMessages.some((message) => message.at >= at);
    shopper.note(`chose ${name} ${value}, screen ${shownValue}, has read a message: ${hasReadMessage}`);
    if (!hasReadMessage) shopper.faults.push(`${name}: chose ${value}, screen ${shownValue}`);
  };
}

/** Forgets the choices that are only stored on the page, because they are lost when the page is loaded again. */
const forgetUnsentChoices = (shopper) =>
  shopper.forgetChoices('colour', 'finish', 'litres', 'roller', 'tape', 'branch', 'note');

const reloadPage = async (shopper) => {
  // While the network is down, a browser without the service worker couldn't load the app.
  await shopper.networkReturn;
  shopper.note('loads the page again');
  forgetUnsentChoices(shopper);
  await shopper.page.reload({ waitUntil: 'commit' });
};
const signIn = async (shopper) => {
  shopper.note('signs in');
  forgetUnsentChoices(shopper);
  await shopper.tapText(/^Sign in/);
};
async function leaveOrders(shopper) {
  const { colour, finish, litres, roller, tape } = shopper.choices;
  const goesBack = shopper.randomBelow(2) === 0;
  // After going back, the earlier paint page still has its choices. A new paint page has none.
  shopper.choices = goesBack ? { colour, finish, litres, roller, tape } : {};
  await (goesBack ? shopper.page.goBack() : shopper.tapText('Mix another paint'));
}

const actOnPaintPage = (shopper) => shopper.pickFrom(paintActions)(shopper);
const actInCart = (shopper) => shopper.pickFrom(cartActions)(shopper);

/** What the shopper does on each page. The pages are recognised by a text on the screen. */
const actionsByText = [
  [/^I am Alex$/, (shopper) => shopper.tapText('I am Alex')],
  [/^Try again$/, (shopper) => shopper.tapText('Try again')],
  [/^Sign in/, signIn],
  [/^Check$/, (shopper) => shopper.tapText(/^(Check|Dismiss)$/)],
  [/^Add to cart$/, actOnPaintPage],
  [/^Order for/, actInCart],
  [/^Mix another paint$/, leaveOrders],
  [/^It is empty$/, (shopper) => shopper.page.goBack()],
];

async function findCurrentPage(shopper) {
  let found;
  const isFound = await shopper.waitUntil(async () => {
    // The shopper has gone back to before the first page, and has left the app.
    if (shopper.page.url() === 'about:blank') await shopper.page.goForward();
    const { words } = await shopper.screen();
    found = actionsByText.find(([pattern]) => words.some((line) => pattern.test(line)));
    // An open tray may cover the page.
    if (!found) await shopper.closeTray();
    return found;
  }, 60_000);
  if (!isFound) throw new Error('The shopper knows nothing to do on this page');
  const [, act] = found;
  return { act, isPaint: act === actOnPaintPage, isCart: act === actInCart };
}

async function doNextStep(shopper) {
  const { act, isPaint, isCart } = await findCurrentPage(shopper);
  if ((isPaint || isCart) && shopper.randomBelow(25) === 0) return reloadPage(shopper);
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
  const { addedPaints, readMessages, faults } = shopper;
  const { orders, lines } = shopper.customer();
  const isRepeated = (paint) => isRepeatedPress(paint, addedPaints);
  // The lines in the shop are matched with the first presses before the repetitions.
  const missing = addedPaints.toSorted((one, other) => isRepeated(one) - isRepeated(other));
  for (const line of [...orders.flatMap((order) => order.lines), ...lines]) {
    const index = missing.findIndex((paint) => describePaint(paint) === describePaint(line));
    if (index < 0) faults.push(`${describePaint(line)} is in the cart, but nobody has added it`);
    else missing.splice(index, 1);
  }
  const hasReadMessageSoonAfter = (paint) => readMessages.some(({ at }) => at > paint.at && at < paint.at + 30_000);
  for (const paint of missing) {
    if (!isRepeated(paint) && !hasReadMessageSoonAfter(paint))
      faults.push(`${describePaint(paint)} was added, and is not in the cart`);
  }
}

const describePaint = ({ colour, finish, litres, withExtras }) =>
  [colour, finish, `${litres} l`, ...withExtras].join(' ');

/** Whether the same paint was added shortly before. The shop may take the second press for a repeated request. */
const isRepeatedPress = (paint, addedPaints) =>
  addedPaints.some(
    (other) => describePaint(other) === describePaint(paint) && other.at < paint.at && other.at > paint.at - 12_000,
  );

/** Checks that each order contains what the screen showed when the shopper pressed the button. */
function checkOrders(shopper) {
  for (const order of shopper.customer().orders) {
    const press = shopper.pressedOrders.findLast(({ at }) => at <= order.at);
    shopper.note(`order ${JSON.stringify(order)}, pressed with ${JSON.stringify(press)}`);
    for (const name of ['branch', 'payment', 'call', 'note']) {
      const isKnown = press[name] !== undefined;
      if (isKnown && order[name] !== press[name])
        shopper.faults.push(`ORDER: ${name} is ${order[name]}, the shopper had ${press[name]}`);
    }
  }
}

export async function simulateShopper({ seed, browser, app }) {
  const { log, note } = createLog();
  const randomBelow = createRandomBelow(seed);
  const shopper = { faults: [], note, randomBelow, pickFrom: (list) => list[randomBelow(list.length)] };
  let screenshot;
  try {
    Object.assign(shopper, await openShopOnPhone({ ...createVisitOptions(seed), browser, app, note }));
    trackChoices(shopper);
    shopper.page.on('pageerror', (error) => shopper.faults.push(`page error: ${error.message}`));
    await signInOnGoodNetwork(shopper);
    await actOnBadNetwork(shopper, createFateChooser(seed));
    await checkAll(shopper);
    checkAddedPaints(shopper);
    checkOrders(shopper);
  } catch (error) {
    shopper.faults.push(`STOPPED ${error.stack.split('\n').slice(0, 4).join(' ')}`);
  }
  // The browser may have crashed. Then there is no screenshot.
  if (shopper.faults.length) screenshot = await shopper.page?.screenshot().catch(() => undefined);
  await shopper.networkReturn;
  await shopper.stop?.();
  return { faults: shopper.faults, log, screenshot };
}

function createLog() {
  const startedAt = Date.now();
  const log = [];
  const note = (...words) => {
    const seconds = ((Date.now() - startedAt) / 1000).toFixed(1);
    log.push(`${seconds.padStart(6)} ${words.join(' ')}`);
  };
  return { log, note };
}

/** Every shopper has short sessions, and one in four can't be renewed. Half of the shoppers have used the app before. */
function createVisitOptions(seed) {
  const randomBelow = createRandomBelow(seed + 9000);
  const tokens = { accessTokenSeconds: 90, refusesRefreshToken: () => randomBelow(4) === 0 };
  return { tokens, isSecond: seed % 2 === 1 };
}

async function signInOnGoodNetwork(shopper) {
  const isSignedIn = async () => (await shopper.screen()).words.includes('Add to cart');
  while (!(await isSignedIn())) await doNextStep(shopper);
}

async function actOnBadNetwork(shopper, chooseFate) {
  const { network, randomBelow } = shopper;
  network.chooseFate = chooseFate;
  for (let steps = 25 + randomBelow(25); steps > 0; steps--) {
    if (randomBelow(25) === 0) loseNetwork(shopper, 500 + randomBelow(12_000));
    await doNextStep(shopper);
    await wait(50 + randomBelow(900));
  }
  await shopper.networkReturn;
  network.chooseFate = () => ({});
}

/** Takes the network away for this time, while the shopper goes on. */
function loseNetwork(shopper, durationMs) {
  if (shopper.network.isDown) return;
  shopper.note(`the network is away for ${durationMs} ms`);
  const returnLater = async () => {
    await shopper.setOffline(true);
    await wait(durationMs);
    await shopper.setOffline(false);
    shopper.note('the network is back');
  };
  shopper.networkReturn = returnLater();
}
