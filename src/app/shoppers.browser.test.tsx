/*
 * Runs a simulated shop page against an in-memory backend and compares the two after each of six
 * rounds. One seeded generator supplies the shopper's actions as well as the backend's delays,
 * losses and refusals. The backend keeps the true state and builds widgets from it, both for its
 * responses and for the expected texts. In each round the backend is unreliable while `act` taps
 * and types, then reliable, so that the page can catch up before the comparison.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Random } from '../../tests/random';
import { type ActionResult, emptyResult } from '../engine/actions/response';
import type { BackendCall } from '../network/network';
import { delay } from '../platform/timeLimits';
import { advanceTime, openTestShop, type Screen, seeds } from './testShop';

/*
 * Plays random shoppers who count products, like them, type, move to another city and reload the page, faster than a
 * poor network can follow. Responses arrive late and in any order, and some requests are refused or get lost. After
 * each round, the page must show what the backend has. Each tap must have got a result, and the backend must have
 * counted each accepted tap exactly once.
 */
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

/**
 * These serve as product names, node ids and map keys. Their order is also the order of the rows
 * in both lists of shown texts.
 */
const names = ['cola', 'beer'];
const cities = ['Lisbon', 'Porto', 'Braga'];

class Backend {
  readonly counts = new Map(names.map((name) => [name, 0]));
  readonly likes = new Map(names.map((name) => [name, 'no']));
  city = 0;
  note = '';
  /** How many taps on "plus" the backend has received, and how many of them it has refused. */
  receivedTaps = 0;
  refusedTaps = 0;
  isReliable = false;

  constructor(private readonly random: Random) {}

  /**
   * An arrow function in a field, so that the test can pass on `backend.request` without losing
   * `this`. The delays before and after the handling let requests and responses overtake one
   * another.
   */
  readonly request = async ({ url, parameters, method }: BackendCall): Promise<ActionResult> => {
    // Counts the taps before anything can go wrong, so that each ends up either in `counts` or in
    // `refusedTaps`.
    if (url === 'plus') this.receivedTaps += splitIntoCalls(parameters).length;
    await delay(this.random.integerUpTo(2000));
    // Lost on the way to the backend: nothing changes, so the taps count as refused.
    if (this.isLost()) {
      this.refuse(url, parameters);
      return this.lose(method === 'post');
    }
    // The state changes and the response is built before the second delay. A response can
    // therefore be outdated when it arrives, and if it gets lost, the change still stands and its
    // taps stay counted.
    const result = this.respond(url, parameters);
    await delay(this.random.integerUpTo(2000));
    return this.isLost() ? this.lose(method === 'post') : result;
  };

  private refuse(url: string, parameters: BackendCall['parameters']): void {
    if (url === 'plus') this.refusedTaps += splitIntoCalls(parameters).length;
  }

  private isLost(): boolean {
    return !this.isReliable && this.random.chance(0.05);
  }

  /**
   * Ends the same way whether the request or the response was lost, so the page can't tell whether
   * a change was made.
   */
  private async lose(isChange: boolean): Promise<ActionResult> {
    await delay(10_000);
    return { ...emptyResult, outcome: isChange ? 'garbled' : 'unanswered' };
  }

  private respond(url: string, parameters: BackendCall['parameters']): ActionResult {
    if (url === 'backend:/home') return { ...emptyResult, render: this.page() };
    if (url === 'prices') return this.update('prices');
    if (url === 'look') return this.update(this.random.of([...names, 'total']));
    // Reads have returned above, so only changes can be refused. A refusal leaves the state alone
    // but sends the current widgets.
    if (!this.isReliable && this.random.chance(0.1)) {
      this.refuse(url, parameters);
      return { ...this.update(...names, 'total', 'note'), outcome: 'refused' };
    }
    const { product = '', liked = '', note = this.note } = parameters;
    // An accepted change may bring the note along, whatever its URL. If the parameters have none,
    // the stored note stays, but an empty one replaces it.
    this.note = note;
    if (url === 'city') {
      this.city = (this.city + 1) % cities.length;
      return { ...emptyResult, reload: true };
    }
    if (url === 'note') return this.update('note');
    if (url === 'like') {
      this.likes.set(product, liked);
      // The like is sometimes confirmed without a widget, so the page has to show the new value by
      // itself.
      return this.random.of([emptyResult, this.update(product)]);
    }
    for (const { product = '' } of splitIntoCalls(parameters))
      this.counts.set(product, (this.counts.get(product) ?? 0) + 1);
    // The first choice leaves out the new count, so the page's own addition must be right. If the
    // request names no product itself, the widget of cola is sent, the only product whose taps
    // have a queue.
    return this.random.of([
      this.update('total'),
      this.update(product || 'cola', 'total'),
      { ...emptyResult, render: this.page() },
    ]);
  }

  private update(...ids: readonly string[]): ActionResult {
    const partialUpdates = ids.map((id) => ({ targetNodeId: id, widget: this.node(id) }));
    return { ...emptyResult, partialUpdates };
  }

  private page() {
    // The prices come in a request of their own. Until then the skeleton has the node id that the
    // update for "prices" targets.
    const prices = {
      type: 'contentFragment',
      parameters: {
        ...{ nodeId: 'prices', event: { type: 'get', url: 'prices' }, visibilityThreshold: 0 },
        ...{ skeleton: text('prices', '...'), child: {} },
      },
    };
    const again = button('again', { type: 'get', url: 'action:reload_page' });
    const buttons = [
      again,
      button('save', { type: 'post', url: 'note' }),
      button('look', { type: 'get', url: 'look' }),
      button('move', { type: 'post', url: 'city' }),
    ];
    const nodes = ['city', ...names, 'total', 'note'].map((id) => this.node(id));
    return { type: 'page', body: [...buttons, prices, ...nodes] };
  }

  private node(id: string) {
    if (id === 'city') return text(id, cities[this.city]);
    if (id === 'prices') return text(id, `Prices of ${cities[this.city]}`);
    if (id === 'total') return text(id, `Total ${[...this.counts.values()].join(' + ')}`);
    if (id === 'note') {
      const onChanged = { type: 'post', url: 'note' };
      return { type: 'inputText', key: id, parameters: { nodeId: id, formId: id, initialValue: this.note, onChanged } };
    }
    return row(id, this.counts.get(id), this.likes.get(id));
  }

  /** The texts that the page must show. */
  shown(): string[] {
    const rows = names.map((name) => `${this.counts.get(name)} ${this.likes.get(name)}`);
    return [this.node('prices'), this.node('city'), this.node('total')]
      .map(({ parameters }) => String('text' in parameters && parameters.text))
      .concat(rows, this.note);
  }
}

/** Splits a request into its calls. Calls in a named queue are sent together. */
function splitIntoCalls(parameters: BackendCall['parameters']): readonly BackendCall['parameters'][] {
  return parameters.agregated ? JSON.parse(parameters.agregated) : [parameters];
}

function text(id: string, words: string | undefined) {
  return { type: 'text', key: id, parameters: { nodeId: id, text: words } };
}

function button(key: string, onTap: object) {
  return { type: 'button', key, parameters: { text: key, onTap } };
}

/**
 * A product with a counter and a like button. Both change the page at once, and then send the change to the backend.
 */
function row(name: string, count: number | undefined, liked: string | undefined) {
  const set = (path: string, value: unknown) => ({ targetId: name, path, expression: { operation: 'set', value } });
  // The fallback restores the value from before the tap: `like('yes', 'no')` sets "yes" at once
  // and has "no" to go back to.
  const like = (now: string, before: string) => ({
    ...{ type: 'post', url: 'like', parameters: { product: name, liked: now } },
    ...{ reactions: [set('liked', now)], reactionsFallback: [set('liked', before)] },
  });
  // With a count of 2, the sum puts 3 into `next`, and the reaction then writes it to `count`.
  // Only cola has a queue, so taps are tested both with and without one.
  const plus = {
    ...{ type: 'post', url: 'plus', parameters: { product: name }, queue: name === 'cola' ? 'cart' : undefined },
    mathematicalReactions: [{ targetId: name, path: 'count', operation: 'sum', value: 1, tempVarName: 'next' }],
    reactions: [set('count', '[var:next]')],
  };
  const isLiked = { targetId: name, path: 'liked', operation: 'eq', value: 'yes' };
  const heart = {
    type: 'internal',
    logicReactions: [{ ...isLiked, whenTrue: like('no', 'yes'), whenFalse: like('yes', 'no') }],
  };
  const context = { id: name, contextData: Object.entries({ count, liked }).map(([path, value]) => ({ path, value })) };
  const follow = (path: string) => ({
    type: 'text',
    key: `${name}_${path}`,
    parameters: { context: { id: name }, text: { value: '', reactivePath: path } },
  });
  const children = [follow('count'), follow('liked'), button(`${name}_plus`, plus), button(`${name}_heart`, heart)];
  return { type: 'column', parameters: { nodeId: name, context, children } };
}

/** Returns the texts on the page, in the same order as `Backend.shown`. */
function shown({ all }: Screen): string[] {
  // A missing element gives an empty text, so the comparison fails with a readable difference
  // instead of an exception here.
  const textOf = (key: string) => all(`[data-testid="${key}"]`)[0]?.textContent ?? '';
  const rows = names.map((name) => `${textOf(`${name}_count`)} ${textOf(`${name}_liked`)}`);
  return [...['prices', 'city', 'total'].map(textOf), ...rows, all<HTMLInputElement>('input')[0]?.value ?? ''];
}

/** Taps a button or types a digit. Returns how many taps on "plus" that were. */
async function act({ all }: Screen, random: Random): Promise<number> {
  let plus = 0;
  if (random.chance(0.3)) {
    const field = all<HTMLInputElement>('input')[0];
    field?.focus();
    // Inserts the digit at the cursor and fires input events as real typing does, which setting
    // `value` would not. It needs the focus from the line above.
    document.execCommand('insertText', false, String(random.integerUpTo(9)));
  } else {
    const button = random.of(all<HTMLButtonElement>('button'));
    if (button?.textContent?.endsWith('plus')) plus++;
    button?.click();
  }
  // The pauses are often shorter than the backend's delays, so the next action can come while
  // earlier requests are still open.
  await advanceTime(random.of([0, 90, 200, 600, 3000]));
  return plus;
}

test.each(seeds)('seed %i', async (seed) => {
  const random = new Random(seed);
  const backend = new Backend(random);
  const screen = await openTestShop(backend.request);
  // A request takes at most about 14 seconds: two delays of up to 2 seconds, and 10 more if it
  // gets lost.
  await advanceTime(20_000);
  let taps = 0;
  for (let round = 0; round < 6; round++) {
    backend.isReliable = false;
    // Acts at least once, even if the drawn number is 0.
    for (let step = random.integerUpTo(12); step >= 0; step--) taps += await act(screen, random);
    backend.isReliable = true;
    await advanceTime(30_000);
    // Comes after the wait, when lost calls have ended, and while the backend is reliable, so that
    // a repeated call gets through.
    screen.pages.resendFailedCallsAndReloadOutdatedPages();
    await advanceTime(30_000);
    // Sends the typed text.
    screen.all('[data-testid="save_button"]')[0]?.click();
    await advanceTime(30_000);
    expect(shown(screen), `in round ${round}`).toEqual(backend.shown());
    // Starts the sum with the refused taps: counts of 3 and 2 with 1 refusal make 6, which must
    // equal the taps received. All these numbers run on from round to round.
    const counted = [...backend.counts.values()].reduce((sum, count) => sum + count, backend.refusedTaps);
    const endedTaps = screen.endedCalls.filter((url) => url === 'plus').length;
    expect([counted, endedTaps], `in round ${round}`).toEqual([backend.receivedTaps, taps]);
  }
  expect(screen.report).not.toHaveBeenCalled();
  screen.close();
});
