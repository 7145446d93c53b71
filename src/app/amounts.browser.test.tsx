/*
 * Runs a test shop against backends that live in memory, and moves a fake clock forward instead of
 * waiting. In the random test, one seeded generator drives both the shopper and the backend, so
 * that a failing seed can be played again. Each round acts through the screen, lets the traffic
 * settle and then compares what is shown with the backend's cart. The tests after it play fixed
 * sequences against small backends of their own, and check which amounts were shown, sent or
 * ordered.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Random } from '../../tests/random';
import {
  type ActionResult,
  emptyResult,
  failedResult,
  TimedAction,
  unansweredResult,
} from '../engine/actions/response';
import type { BackendCall } from '../network/network';
import { delay } from '../platform/timeLimits';
import { advanceTime, loseResponse, openTestShop, type Screen, seeds } from './testShop';

/*
 * Plays random shoppers in a hurry on a poor network. They tap, type numbers, choose suggestions, and open and close
 * pages, while requests are late, lost or refused. After each round, the screen, the page's state and the backend must
 * have the same amounts. No request may ever contain an amount outside the limits.
 */
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

/** The smallest and the largest amount of each product. */
const products: Readonly<Record<string, readonly [start: number, end: number]>> = {
  cola: [0, 9999],
  beer: [3, 9],
  milk: [1, 20],
  wine: [2, 12],
};
const names = Object.keys(products);

/**
 * Holds the true cart and answers the app's requests. Broken rules are collected in `mistakes` and
 * checked at the end of a round, instead of being thrown into the code that sends the request.
 */
class Backend {
  readonly cart = new Map(names.map((name) => [name, 0]));
  readonly mistakes: string[] = [];
  /** The amounts that were on the screen at each press of "Order". */
  readonly amountsAtOrders: ReadonlyMap<string, number>[] = [];
  /**
   * The products whose last change was ignored: the response was successful, but contained the old amount. An order
   * that waits for such a response is sent with the amount that the screen then shows.
   */
  private readonly ignoredChanges = new Set<string>();
  isOnline = true;
  losesSome = true;

  constructor(private readonly random: Random) {}

  /**
   * An arrow function, because it is handed over as `backend.request` and must keep its `this`.
   * The cart changes between the two delays: a request lost before that never reaches the cart,
   * while one lost after it has changed the cart without the app knowing.
   */
  readonly request = async ({ url, fromPath = '', parameters }: BackendCall): Promise<ActionResult> => {
    // All pages use the same URLs, so the route tells which page has sent the request.
    const [what = '', page = fromPath.slice(1)] = url.split('/');
    const isPage = what === 'backend:';
    if (!this.isOnline) return unansweredResult;
    await delay(this.random.integerUpTo(2000));
    if (!isPage && this.isLost()) return loseResponse();
    const result = isPage ? this.whole(page) : this.take(what, page, parameters);
    await delay(this.random.integerUpTo(2000));
    return !isPage && this.isLost() ? loseResponse() : result;
  };

  /**
   * Checked twice per request, so going offline also loses requests that are already on their way.
   * With `losesSome` off, neither chance nor a missing network loses them.
   */
  private isLost(): boolean {
    return this.losesSome && (!this.isOnline || this.random.chance(0.1));
  }

  private take(what: string, page: string, parameters: BackendCall['parameters']): ActionResult {
    const { identifier = '', quantity = '', agregated } = parameters;
    // Changes in a named queue arrive together, and are accepted or refused together.
    if (agregated) return this.takeAll(what, page, JSON.parse(agregated));
    const [start = 0, end = 0] = products[identifier] ?? [];
    const amount = Number(quantity);
    if (what === 'like') return this.partly(page, this.random.of(names));
    if (what === 'poll') return { ...this.partly(page, this.random.of(names)), pollings: this.pollings(page) };
    if (what === 'order') return this.order();
    // Zero is valid for every product, because it takes the product out of the cart. For beer, 0
    // and 3 to 9 pass, but 2 and 10 are mistakes. The negated range also catches NaN, which fails
    // both comparisons. The check comes before the return for `look`, so amounts that don't change
    // the cart are checked too.
    if (amount !== 0 && !(amount >= start && amount <= end)) this.mistakes.push(`${identifier}: ${quantity}`);
    if (what === 'look') return emptyResult;
    if (this.random.chance(0.1)) return failedResult;
    const isIgnored = this.random.chance(0.1);
    // Only the latest accepted or ignored change of a product counts: a later accepted one removes
    // the mark again.
    if (isIgnored) this.ignoredChanges.add(identifier);
    else this.ignoredChanges.delete(identifier);
    if (isIgnored) return this.partly(page, identifier);
    this.cart.set(identifier, amount);
    // Built after the cart has changed, so the row and the page contain the new amount. The empty
    // answer leaves the app to rely on what it has sent.
    const responses = [emptyResult, this.partly(page, identifier), this.whole(page)];
    return this.random.of(responses);
  }

  /**
   * Runs each change through `take`, which writes to the cart at once, and puts the copied amounts
   * back if one is refused. If cola goes from 2 to 3 and milk is then refused, cola is 2 again.
   */
  private takeAll(what: string, page: string, changes: readonly BackendCall['parameters'][]): ActionResult {
    const before = new Map(this.cart);
    const results = changes.map((change) => this.take(what, page, change));
    const refusal = results.find(({ outcome }) => outcome !== 'done');
    if (refusal) for (const [name, amount] of before) this.cart.set(name, amount);
    // The response contains the row of each changed product, also of those whose change was ignored.
    const partialUpdates = changes.flatMap(({ identifier = '' }) => this.partly(page, identifier).partialUpdates);
    return refusal ?? { ...emptyResult, partialUpdates };
  }

  /**
   * An order may arrive long after the press, and "Order" may have been pressed again since, so it
   * is enough that the cart matches one of the recorded presses. An order without a recorded press
   * is a mistake, because `some` is false for an empty list.
   */
  private order(): ActionResult {
    const isExpected = this.amountsAtOrders.some((amounts) =>
      [...amounts].every(([name, amount]) => this.ignoredChanges.has(name) || this.cart.get(name) === amount),
    );
    if (!isExpected)
      this.mistakes.push(`ordered ${[...this.cart]}, not ${this.amountsAtOrders.map((amounts) => [...amounts])}`);
    return emptyResult;
  }

  private partly(page: string, name: string): ActionResult {
    return { ...emptyResult, partialUpdates: [{ targetNodeId: name, widget: this.row(page, name) }] };
  }

  private whole(page: string): ActionResult {
    return { ...emptyResult, render: this.page(page), pollings: this.pollings(page) };
  }

  /** Makes the page send a request by itself after a while. */
  private pollings(page: string): ActionResult['pollings'] {
    // The answer to `poll` contains the next polling, so the requests go on. The page's name is
    // part of the URL, so that the answer has rows for that page.
    return [
      TimedAction.read({ action: `poll/${page}`, type: 'get', timeInMilliseconds: this.random.integerUpTo(20_000) }),
    ];
  }

  private page(page: string) {
    const button = (text: string, url: string) => ({
      type: 'button',
      key: text,
      parameters: { text, onTap: { type: 'post', url } },
    });
    const buttons = [button('Like', `like/${page}`), ...(page === 'cart' ? [button('Order', 'order')] : [])];
    // Changes the layout of the page now and then.
    const rows = names
      .map((name) => this.row(page, name))
      .map((row) => (this.random.chance(0.3) ? { type: 'column', parameters: { children: [row] } } : row));
    return { type: 'page', body: [...buttons, ...(this.random.chance(0.3) ? rows.reverse() : rows)] };
  }

  private row(page: string, name: string) {
    const [start, end] = products[name] ?? [];
    const initialValue = this.cart.get(name);
    // Cola and milk share a queue, so their changes can arrive together in `takeAll`. The other
    // products have no queue.
    const queue = name === 'cola' || name === 'milk' ? 'cart' : undefined;
    const send = (what: string) => ({ type: 'post', url: what, queue });
    // The row of beer is replaced as a whole, so its node ID belongs to the provider around the
    // picker and not to the picker.
    const picker = { nodeId: name === 'beer' ? undefined : name, identifier: name, start, end, initialValue };
    if (page === 'home' && name === 'wine') {
      // 50 is above the maximum of wine, 12, so sending it unchanged would be recorded as a
      // mistake.
      const suggestedItems = [2, 6, 50].map((value) => ({ label: `${value}`, value }));
      const actions = { onAddPressed: send('set'), onChanged: send('look') };
      return { type: 'quantityAdd', key: name, parameters: { ...picker, suggestedItems, ...actions } };
    }
    const quantity = { type: 'quantity', key: name, parameters: { ...picker, onChanged: send('set') } };
    if (name !== 'beer') return quantity;
    // Puts the provider's `quantity` in place of `{{n}}`, so an amount of 4 gives the text "4",
    // which `compare` can read as a number.
    const rule = { field: 'quantity', replace: 'n', provider: 'productProvider', widgetAttribute: 'text' };
    const text = { type: 'textViewTemplate', key: 'beer_text', parameters: { text: '{{n}}', provideValues: [rule] } };
    const child = { type: 'column', parameters: { children: [text, quantity] } };
    return { type: 'productProvider', parameters: { nodeId: name, initialValues: { quantity: initialValue }, child } };
  }
}

/**
 * Starts with an empty field and adds one character at a time: "15" gives "", "1" and "15". The
 * setter of the prototype is needed because React puts its own `value` property on the field, and
 * would ignore an event whose value it has already seen.
 */
function type(field: HTMLInputElement, text: string): void {
  for (let end = 0; end <= text.length; end++) {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text.slice(0, end));
    field.dispatchEvent(new Event('input', { bubbles: true }));
  }
}

async function leaveFields({ all }: Screen): Promise<void> {
  for (const field of all<HTMLInputElement>('input'))
    field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  await advanceTime(0);
}

async function act(screen: Screen, backend: Backend, random: Random): Promise<void> {
  // About 25% of the actions type, 60% press a button, 8% change the page and 7% switch the
  // network. Typing doesn't leave the fields first, so an entry can still be unfinished when the
  // next action begins.
  const what = random.next();
  if (what > 0.25) await leaveFields(screen);
  if (what < 0.25) {
    const field = random.of(screen.all<HTMLInputElement>('input:enabled'));
    // The bounds give amounts that are below some minimum, within most ranges, or far above every
    // maximum.
    if (field) type(field, String(random.integerUpTo(random.of([3, 15, 99999]))));
  } else if (what < 0.85) {
    const button = random.of(screen.all<HTMLButtonElement>('button:enabled'));
    // Recorded before the click, because the click may already change the screen.
    if (button?.textContent === 'Order') backend.amountsAtOrders.push(cartOn(screen));
    button?.click();
    // The button may have closed a page, because the offline page has a back button.
    screen.pages.endTransition();
  } else if (what < 0.93) {
    if (screen.navigation.pagesInStack.length > 1) screen.back();
    else screen.go('/cart');
  } else {
    backend.isOnline = !backend.isOnline;
    if (backend.isOnline) screen.pages.resendFailedCallsAndReloadOutdatedPages();
  }
  // With 0, the next action comes before a delayed response. 5000 is longer than the two backend
  // delays of up to 2000 together.
  await advanceTime(random.of([0, 50, 300, 1200, 5000]));
}

/** The shopper puts the phone down, and the network is good again. */
async function waitUntilQuiet(screen: Screen, backend: Backend): Promise<void> {
  // Ends unfinished entries first, so that their amounts are also sent before the comparison.
  await leaveFields(screen);
  await advanceTime(60_000);
  backend.isOnline = true;
  backend.losesSome = false;
  // The app retries as long as a change has no response. Requests that were sent before this moment may still get lost.
  for (let tries = 0; tries < 2; tries++) {
    screen.pages.resendFailedCallsAndReloadOutdatedPages();
    await advanceTime(60_000);
  }
  backend.losesSome = true;
}

/**
 * A missing field gives NaN, which equals nothing, so `compare` reports it. An empty field counts
 * as 0.
 */
function amountsOn({ all }: Screen): ReadonlyMap<string, number> {
  return new Map(
    names.map((name) => [name, Number(all<HTMLInputElement>(`[data-testid^="${name}_"] input`)[0]?.value)]),
  );
}

/**
 * Returns the amounts on the screen, without those of products that are not in the cart yet. They may have any value.
 */
function cartOn(screen: Screen): ReadonlyMap<string, number> {
  // A button without `aria-pressed` gives null, and the product is left out. If there is no such
  // button, the result is undefined, not null, and the amount is kept.
  const isOpen = (name: string) => screen.all(`[data-testid="${name}_upsert"]`)[0]?.ariaPressed === null;
  return new Map([...amountsOn(screen)].filter(([name]) => !isOpen(name)));
}

/** Describes each amount that differs from what it should be. */
function compare(screen: Screen, { cart }: Backend): string[] {
  const shown = amountsOn(screen);
  // The last parameter is the expected amount: the cart's for the screen, and the screen's for the
  // text and the next request.
  const differs = (where: string, name: string, amount: unknown, amountsAtOrders: number | undefined) =>
    Number(amount) === amountsAtOrders ? [] : [`${where}: ${amount} ${name}, not ${amountsAtOrders}`];
  const text = screen.all('[data-testid="beer_text"]')[0];
  const values = screen.pages.topPage?.scope.inputValues;
  values?.clearActionValuesThatReplaceInputs();
  const last = values?.getActionValueOrElseInputValue('identifier');
  return [
    ...[...cartOn(screen)].flatMap(([name, amount]) => differs('on screen', name, amount, cart.get(name))),
    ...(text ? differs('in the text', 'beer', text.textContent, shown.get('beer')) : []),
    ...(last
      ? differs('in the next request', last, values?.getActionValueOrElseInputValue('quantity'), shown.get(last))
      : []),
  ];
}

test.each(seeds)('seed %i', async (seed) => {
  const random = new Random(seed);
  const backend = new Backend(random);
  const screen = await openTestShop(backend.request);
  await advanceTime(10_000);
  for (let round = 0; round < 8; round++) {
    // Counts down to 0 inclusive, so even a draw of 0 gives one action.
    for (let step = random.integerUpTo(12); step >= 0; step--) await act(screen, backend, random);
    await waitUntilQuiet(screen, backend);
    // Cleared only after the wait, so that late orders still find their press. Orders of the next
    // round can't match a press of this one.
    backend.amountsAtOrders.length = 0;
    expect([...compare(screen, backend), ...backend.mistakes], `in round ${round}`).toEqual([]);
  }
  expect(screen.report).not.toHaveBeenCalled();
  screen.close();
});

test('before a page has reloaded, it shows the amount that the shopper has set elsewhere, and plus counts from that', async () => {
  const sentAmounts: (string | undefined)[] = [];
  let isQuick = true;
  // The page always says 2, whatever was sent, so a 4 after going back can only come from what the
  // app remembers.
  const screen = await openTestShop(async ({ url, parameters }) => {
    if (url === 'set') sentAmounts.push(parameters.quantity);
    else if (!isQuick) await delay(60_000);
    if (url === 'set') return emptyResult;
    const onChanged = { type: 'post', url: 'set' };
    const row = (key: string) => ({
      type: 'quantity',
      key,
      parameters: { identifier: 'cola', initialValue: 2, onChanged },
    });
    // The second control for the same product is drawn later, when the shopper opens a section.
    const tray = {
      type: 'expansionTile',
      key: 'more',
      parameters: { title: { type: 'text', parameters: { text: 'More' } }, children: [row('late')] },
    };
    return { ...emptyResult, render: { type: 'page', body: [row('cola'), tray] } };
  });
  const tap = async (button: string) => {
    screen.all(`[data-testid="${button}"] button, button[data-testid="${button}"]`)[0]?.click();
    await advanceTime(1500);
  };
  const amount = (key: string) => screen.all<HTMLInputElement>(`[data-testid="${key}_quantifier_input"]`)[0]?.value;
  await advanceTime(1000);
  screen.go('/cart');
  await advanceTime(1000);
  await tap('cola_quantifier_plus');
  await tap('cola_quantifier_plus');
  isQuick = false;
  screen.back();
  // No time passes, so the slow reload of the page is still pending.
  await advanceTime(0);
  expect(amount('cola')).toBe('4');
  await tap('more_expansion_tile');
  expect(amount('late')).toBe('4');
  await tap('cola_quantifier_plus');
  // The last 5 shows that plus counted from 4. Counting from the page's 2 would have sent 3 again.
  expect([amount('cola'), amount('late'), sentAmounts]).toEqual(['5', '5', ['3', '4', '5']]);
  screen.close();
});

test('an amount that was set without a network reaches the shop before an order on the next page', async () => {
  let isOnline = true;
  let cola = 2;
  const ordered: number[] = [];
  const screen = await openTestShop(async ({ url, parameters }) => {
    if (!isOnline) return unansweredResult;
    if (url === 'set') cola = Number(parameters.quantity);
    if (url === 'order') ordered.push(cola);
    if (url === 'set' || url === 'order') return emptyResult;
    const onChanged = { type: 'post', url: 'set' };
    const picker = { type: 'quantity', key: 'cola', parameters: { identifier: 'cola', initialValue: cola, onChanged } };
    // Shows the amount that the backend has, so "Order 3" proves that the change arrived before
    // the page was drawn.
    const text = `Order ${cola}`;
    const order = { type: 'button', key: 'order', parameters: { text, onTap: { type: 'post', url: 'order' } } };
    return { ...emptyResult, render: { type: 'page', body: [picker, order] } };
  });
  await advanceTime(1000);
  isOnline = false;
  screen.all('[data-testid="cola_quantifier_plus"]')[0]?.click();
  await advanceTime(1500);
  screen.go('/cart');
  await advanceTime(1500);
  // The shopper has already read that there is no network, and doesn't read it again.
  const say = vi.spyOn(screen.messages, 'showOrPostpone');
  screen.pages.resendFailedCallsAndReloadOutdatedPages();
  await advanceTime(1500);
  expect(say).not.toHaveBeenCalled();
  isOnline = true;
  screen.pages.resendFailedCallsAndReloadOutdatedPages();
  await advanceTime(1500);
  const order = screen.all('[data-testid="order_button"]')[0];
  expect(order?.textContent).toBe('Order 3');
  order?.click();
  await advanceTime(1500);
  expect(ordered).toEqual([3]);
  screen.close();
});

test.each<
  [what: string, meanwhile: (screen: Screen, tap: (sign: string) => Promise<void>) => Promise<void>, cola: number]
>([
  [
    'changed again on the page below',
    async (screen, tap) => {
      screen.back();
      await advanceTime(1500);
      await tap('minus');
    },
    3,
  ],
  [
    'requested by the page itself when the shopper returns to the app',
    async (screen) => {
      screen.pages.sendChangesAndRunLifecycleActions('onAppPaused');
      await advanceTime(1500);
    },
    4,
  ],
])(
  'an amount that was set without a network and %s is the last one that the shop receives',
  async (_, meanwhile, last) => {
    let isOnline = true;
    let cola = 2;
    const onChanged = { type: 'post', url: 'set', queue: 'cart' };
    const row = () => ({
      type: 'quantity',
      key: 'cola',
      parameters: { nodeId: 'cola', identifier: 'cola', initialValue: cola, onChanged },
    });
    const screen = await openTestShop(async ({ url, parameters }) => {
      if (!isOnline) return unansweredResult;
      // Answers with the backend's amount, which is old as long as the offline changes haven't
      // arrived. This row must not replace the shopper's later amount.
      if (url === 'show') return { ...emptyResult, partialUpdates: [{ targetNodeId: 'cola', widget: row() }] };
      if (url !== 'set')
        return {
          ...emptyResult,
          render: { type: 'page', body: [row()] },
          onAppResumed: [{ action: 'show', type: 'post', parameters: {} }],
        };
      // The last change in the list wins, so the order matters. From 2, two taps on plus give 4,
      // and the minus of the first case gives 3.
      for (const { quantity } of JSON.parse(parameters.agregated ?? '[]')) cola = Number(quantity);
      return emptyResult;
    });
    const tap = async (sign: string) => {
      screen.all(`[data-testid="cola_quantifier_${sign}"]`)[0]?.click();
      await advanceTime(1500);
    };
    await advanceTime(1000);
    screen.go('/cart');
    await advanceTime(1000);
    isOnline = false;
    await tap('plus');
    await tap('plus');
    await meanwhile(screen, tap);
    // Retries once without a network, then returns twice with one. The second return would reveal
    // an older change that is sent after the newest.
    for (const isBack of [false, true, true]) {
      isOnline = isBack;
      if (isBack) screen.pages.sendChangesAndRunLifecycleActions('onAppResumed');
      else screen.pages.resendFailedCallsAndReloadOutdatedPages();
      await advanceTime(1500);
    }
    expect([screen.all<HTMLInputElement>('input')[0]?.value, cola]).toEqual([String(last), last]);
    screen.close();
  },
);
