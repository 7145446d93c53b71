/*
 * One `Random` drives both the simulated backend and the shopper, so a seed replays the same run.
 * `act` presses a button or sets a control and then lets a little time pass, so that requests
 * overlap inside `Backend`, which may drop them, refuse them or answer late. A round ends with the
 * backend made reliable, failed calls resent and the page reloaded. Then what the controls read is
 * compared with `valueOf` for the products in cart order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Random } from '../../tests/random';
import { type Control, controls } from '../../tests/rowControls';
import { type ActionResult, emptyResult, failedResult } from '../engine/actions/response';
import type { BackendCall } from '../network/network';
import { delay } from '../platform/timeLimits';
import { advanceTime, loseResponse, openTestShop, type Screen, seeds } from './testShop';

/*
 * Plays random shoppers with a cart whose rows have no keys: only the requests of the controls name the product. Rows
 * are removed, added and sorted, the shop changes values, and a poor network delays and loses responses. After each
 * round, the screen must show the shop's values for each product.
 */
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

const sendingControls = Object.entries(controls).filter(([, { isLocal }]) => !isLocal);

class Backend {
  /**
   * The order here is the order of the rows. No name occurs twice, because `add` picks one that is
   * missing.
   */
  cart: string[] = ['rice', 'beans', 'corn', 'milk'];
  /**
   * The keys join product and control name. `remove` leaves the values in place, so a product that
   * is added again comes back with its former ones.
   */
  readonly values = new Map<string, string>();
  isReliable = false;

  constructor(private readonly random: Random) {}

  /**
   * An arrow function, because the test passes it on without its object. A request lost before
   * `respond` changes nothing, but one lost after it has changed the cart or a value without the
   * shopper hearing of it. The result is built before the second delay, so it can be outdated on
   * arrival.
   */
  readonly request = async ({ url, parameters }: BackendCall): Promise<ActionResult> => {
    await delay(this.random.integerUpTo(2000));
    if (this.isLost()) return loseResponse();
    const result = this.respond(url, parameters);
    await delay(this.random.integerUpTo(2000));
    return this.isLost() ? loseResponse() : result;
  };

  valueOf(product: string, what: string): string {
    return this.values.get(`${product} ${what}`) ?? controls[what]?.values[0] ?? '';
  }

  private isLost(): boolean {
    return !this.isReliable && this.random.chance(0.1);
  }

  /**
   * `set/x` splits into the action `set` and the control `x`. An address that begins with
   * `backend:/` yields `backend:` and gets the page, before the chance of a refusal.
   */
  private respond(url: string, parameters: BackendCall['parameters']): ActionResult {
    const { random } = this;
    const [action = '', what = ''] = url.split('/');
    const { product = '' } = parameters;
    if (action === 'backend:') return { ...emptyResult, render: this.page() };
    // A refusal comes before any change, so the screen has to return to the old value.
    if (!this.isReliable && random.chance(0.1)) return failedResult;
    if (action === 'set') {
      const value = parameters[controls[what]?.name ?? 'value'] ?? '';
      this.values.set(`${product} ${what}`, value);
    } else if (action === 'remove') this.cart = this.cart.filter((name) => name !== product);
    else if (action === 'sort') this.cart.sort(() => random.integerUpTo(2) - 1);
    else if (action === 'add')
      this.cart.splice(
        random.integerUpTo(this.cart.length),
        0,
        ...['tea', 'salt', 'rice', 'beans'].filter((name) => !this.cart.includes(name)).slice(0, 1),
      );
    else if (action === 'other') {
      // The shopper changes something on another phone.
      const [name, { values }] = random.of(sendingControls);
      this.values.set(`${random.of(this.cart)} ${name}`, random.of(values));
    }
    const update = { ...emptyResult, partialUpdates: [{ targetNodeId: 'cart', widget: this.list() }] };
    const page = { ...emptyResult, render: this.page() };
    // Only `set` may be answered with nothing, as the control already shows the choice. The other
    // actions can change rows or values that the screen does not know yet.
    return action === 'set' ? random.of([emptyResult, update, page]) : random.of([update, page]);
  }

  private page() {
    const button = (text: string, onTap: object) => ({ type: 'button', key: text, parameters: { text, onTap } });
    const again = button('again', { type: 'get', url: 'action:reload_page' });
    const others = ['sort', 'add', 'other'].map((name) => button(name, { type: 'post', url: name }));
    return { type: 'page', body: [again, ...others, this.list()] };
  }

  private list() {
    return { type: 'column', parameters: { nodeId: 'cart', children: this.cart.map((product) => this.row(product)) } };
  }

  private row(product: string) {
    const children = sendingControls.map(([what, { node }]) =>
      node(this.valueOf(product, what), { type: 'post', url: `set/${what}`, parameters: { product } }),
    );
    const onTap = { type: 'post', url: 'remove', parameters: { product } };
    return {
      type: 'column',
      parameters: { children: [...children, { type: 'button', parameters: { text: 'Remove', onTap } }] },
    };
  }
}

const elementsOf = ({ all }: Screen, { selector }: Control) => all<HTMLElement>(selector);

async function act(screen: Screen, random: Random): Promise<string> {
  const buttons = screen
    .all<HTMLButtonElement>('button:enabled')
    .filter(({ textContent }) => /^(Remove|sort|add|other|again)$/.test(textContent ?? ''));
  let what = '';
  if (random.chance(0.7)) {
    const [name, control] = random.of(sendingControls);
    const found = elementsOf(screen, control);
    const element = random.of(found);
    // The first value is left out unless it is `false`: a list of `false` and `true` stays whole,
    // while one of three values keeps the last two. The next line also drops the value shown now,
    // so that setting the control is a real change.
    const values = control.values.slice(control.values[0] === 'false' ? 0 : 1);
    const value = element && random.of(values.filter((value) => value !== control.read(element)));
    what = `${name} ${found.indexOf(element)} ${value}`;
    if (element && value) await control.set(element, value);
    // A tap on anything else takes the focus from the field.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  } else {
    const button = random.of(buttons);
    what = `${button?.textContent} ${buttons.indexOf(button as HTMLButtonElement)}`;
    button?.click();
  }
  // The backend's two delays can add up to about 4000 ms, so even after the longest pause an
  // answer may be outstanding at the next step.
  await advanceTime(random.of([0, 90, 200, 600, 3000]));
  return what;
}

test.each(seeds)('seed %i', async (seed) => {
  const random = new Random(seed);
  const backend = new Backend(random);
  const screen = await openTestShop(backend.request);
  await advanceTime(20_000);
  for (let round = 0; round < 6; round++) {
    backend.isReliable = false;
    const steps: string[] = [];
    for (let step = random.integerUpTo(12); step >= 0; step--) steps.push(await act(screen, random));
    // This must precede the waiting: requests still under way read the flag when their delay ends,
    // and so are no longer lost.
    backend.isReliable = true;
    await advanceTime(30_000);
    screen.pages.resendFailedCallsAndReloadOutdatedPages();
    await advanceTime(30_000);
    screen.all('[data-testid="again_button"]')[0]?.click();
    await advanceTime(30_000);
    // One list per control: its name, then its values from the top row down. A missing, extra or
    // misplaced row therefore fails the comparison too.
    const shown = sendingControls.map(([what, control]) => [
      what,
      ...elementsOf(screen, control).map((element) => control.read(element)),
    ]);
    const wanted = sendingControls.map(([what]) => [
      what,
      ...backend.cart.map((product) => backend.valueOf(product, what)),
    ]);
    expect(shown, `in round ${round}, after ${steps.join(', ')}`).toEqual(wanted);
  }
  expect(screen.report).not.toHaveBeenCalled();
  screen.close();
});
