// One shopper, from the first page to the last check.
import { setTimeout as wait } from 'node:timers/promises';
import { back, cartDeeds, checkCart } from './atCart.mjs';
import { checkPaint, paintDeeds, toCart } from './atPaint.mjs';
import { openVisit } from './visit.mjs';

/** Throws the same numbers for the same seed. */
function dicer(seed) {
  let state = (seed * 7919 + 17) % 2147483647;
  const throwOne = (sides) => {
    state = (state * 16807) % 2147483647;
    return state % sides;
  };
  for (let i = 0; i < 5; i++) throwOne(2);
  return throwOne;
}

/** Some answers take 6 seconds, some are lost, and what comes back from the authorization server may fail. */
function fateOf(seed) {
  const dice = dicer(seed + 5000);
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

/** What the shopper has set last, and how that compares with what is there. */
function remember(me) {
  Object.assign(me, { wants: {}, adds: [], presses: [] });
  me.wish = (about, value) => {
    me.note(`sets ${about}: ${value}`);
    me.wants[about] = { value, at: Date.now() };
  };
  me.forget = (...all) => {
    for (const about of all) delete me.wants[about];
  };
  /** Taps, and looks whether it shows: a page that has just come takes no taps for a moment. */
  me.sets = async (about, value, locator, read) => {
    if (!(await me.tap(locator, 2000))) return me.note(`can't reach ${about}`);
    const isShown = await me.until(async () => (await read()) === value, 3000);
    if (isShown) me.wish(about, value);
    else me.note(`NO EFFECT: ${about} ${value}`);
  };
  me.compare = (about, shown, otherwise = shown) => {
    const { value, at } = me.wants[about] ?? { value: otherwise, at: 0 };
    if (value === shown) return;
    const isTold = me.told.some((one) => one.at >= at);
    me.note(`finger ${about} ${value}, screen ${shown}, told: ${isTold}`);
    if (!isTold) me.faults.push(`${about}: finger ${value}, screen ${shown}`);
  };
}

/** What only the page knows is not there any more when it begins anew. */
const beginAnew = (me) => me.forget('colour', 'finish', 'litres', 'roller', 'tape', 'branch', 'note');

const loadAgain = async (me) => {
  // On a first visit the phone may not have the app yet.
  await me.isBack;
  me.note('loads the page again');
  beginAnew(me);
  await me.page.reload({ waitUntil: 'commit' });
};
const signIn = async (me) => {
  me.note('signs in');
  beginAnew(me);
  await me.tapWords(/^Sign in/);
};
const goOn = async (me) => {
  me.wants = {};
  await (me.dice(2) ? me.tapWords('Mix another paint') : me.page.goBack());
};

const mix = (me) => me.of(paintDeeds)(me);
const shop = (me) => me.of(cartDeeds)(me);

/** By what they can read there, shoppers know where they are and what they can do. */
const places = [
  [/^I am Alex$/, (me) => me.tapWords('I am Alex')],
  [/^Try again$/, (me) => me.tapWords('Try again')],
  [/^Sign in/, signIn],
  [/^Check$/, (me) => me.tapWords(/^(Check|Dismiss)$/)],
  [/^Add to cart$/, mix],
  [/^Order for/, shop],
  [/^Mix another paint$/, goOn],
  [/^It is empty$/, (me) => me.page.goBack()],
];

async function findPlace(me) {
  let place;
  const isSomewhere = await me.until(async () => {
    // The way back has led out of the app.
    if (me.page.url() === 'about:blank') await me.page.goForward();
    const { words } = await me.screen();
    place = places.find(([pattern]) => words.some((line) => pattern.test(line)));
    if (!place) await me.closeTray();
    return place;
  }, 60_000);
  if (!isSomewhere) throw new Error('There is no way on');
  return { act: place[1], isPaint: place[1] === mix, isCart: place[1] === shop };
}

async function step(me) {
  const { act, isPaint, isCart } = await findPlace(me);
  if ((isPaint || isCart) && me.dice(25) === 0) return loadAgain(me);
  return act(me);
}

/** The network is a good one now, and all must agree: where the shopper is, and on the other page, too. */
async function checkAll(me) {
  for (let checks = 0; checks < 2; ) {
    await me.network.quiet();
    const { act, isPaint, isCart } = await findPlace(me);
    if (!isPaint && !isCart) {
      await act(me);
      continue;
    }
    me.note(`looks whether all is right ${isPaint ? 'with the paint' : 'in the cart'}`);
    await (isPaint ? checkPaint(me) : checkCart(me));
    checks++;
    await (isPaint ? toCart(me) : back(me));
    await wait(1000);
  }
}

/** What was added is in the cart or ordered, once, unless the shopper has read that something went wrong. */
function checkLines(me) {
  const { orders, lines } = me.customer();
  const say = ({ colour, finish, litres, withExtras }) => [colour, finish, `${litres} l`, ...withExtras].join(' ');
  // A second press on the same may say nothing new.
  const isAgain = (add) =>
    me.adds.some((other) => say(other) === say(add) && other.at < add.at && other.at > add.at - 12_000);
  const missing = me.adds.toSorted((one, other) => isAgain(one) - isAgain(other));
  for (const line of [...orders.flatMap((order) => order.lines), ...lines]) {
    const at = missing.findIndex((add) => say(add) === say(line));
    if (at < 0) me.faults.push(`${say(line)} is in the cart, but nobody has added it`);
    else missing.splice(at, 1);
  }
  for (const add of missing) {
    const isTold = me.told.some(({ at }) => at > add.at && at < add.at + 30_000);
    if (!isAgain(add) && !isTold) me.faults.push(`${say(add)} was added, and is not in the cart`);
  }
}

/** An order says what the screen has shown when it was pressed. */
function checkOrders(me) {
  for (const order of me.customer().orders) {
    const press = me.presses.findLast(({ at }) => at <= order.at);
    me.note(`order ${JSON.stringify(order)}, pressed with ${JSON.stringify(press)}`);
    for (const about of ['branch', 'payment', 'call', 'note']) {
      const isKnown = press[about] !== undefined;
      if (isKnown && order[about] !== press[about]) {
        me.faults.push(`ORDER: ${about} is ${order[about]}, the shopper had ${press[about]}`);
      }
    }
  }
}

export async function walk({ seed, browser, app }) {
  const began = Date.now();
  const log = [];
  const note = (...words) => {
    log.push(`${((Date.now() - began) / 1000).toFixed(1).padStart(6)} ${words.join(' ')}`);
  };
  const dice = dicer(seed);
  const signIns = dicer(seed + 9000);
  const tokens = { life: 90, refuses: () => signIns(4) === 0 };
  const me = { faults: [] };
  let picture;
  try {
    const visit = await openVisit({ browser, app, tokens, isSecond: seed % 2 === 1, note });
    Object.assign(me, visit, { note, dice, of: (list) => list[dice(list.length)] });
    remember(me);
    me.page.on('pageerror', (error) => me.faults.push(`page error: ${error.message}`));
    // The sign-in comes first, and all that is bad after it.
    while (!(await me.screen()).words.includes('Add to cart')) await step(me);
    me.network.fate = fateOf(seed);

    for (let steps = 25 + dice(25); steps > 0; steps--) {
      if (dice(25) === 0) loseNetwork(me, 500 + dice(12_000));
      await step(me);
      await wait(50 + dice(900));
    }
    await me.isBack;
    me.network.fate = () => ({});
    await checkAll(me);
    checkLines(me);
    checkOrders(me);
  } catch (error) {
    me.faults.push(`STOPPED ${error.stack.split('\n').slice(0, 4).join(' ')}`);
  }
  if (me.faults.length) picture = await me.page?.screenshot().catch(() => undefined);
  await me.isBack;
  await me.stop?.();
  return { faults: me.faults, log, picture };
}

function loseNetwork(me, ms) {
  if (me.network.isDown) return;
  me.note(`the network is away for ${ms} ms`);
  me.isBack = (async () => {
    await me.setOffline(true);
    await wait(ms);
    await me.setOffline(false);
    me.note('the network is back');
  })();
}
