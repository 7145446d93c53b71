import { type ReactNode, useSyncExternalStore } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { components } from '../components/testing';
import { ThemeScope } from '../design/ThemeScope';
import { builtInTheme } from '../design/theme';
import { itemCall } from '../engine/actions/call';
import { ActionQueues } from '../engine/actions/queue';
import { type ActionResult, emptyResult, failedResult, unansweredResult } from '../engine/actions/response';
import { PageController } from '../engine/pages/PageController';
import { PageHost } from '../engine/pages/PageHost';
import type { BackendCall } from '../network/network';
import { testApp } from '../services/testing';
import { OpenPages } from './openPages';

/*
 * A shopper in a hurry on a poor network: taps, typed numbers, suggestions, pages that open and close, while requests are
 * late, lost or refused. Whenever all is quiet, the screen, the page's state and the backend have the same amounts, and
 * no request has ever asked for one outside the limits.
 *
 * `VITE_SEED=7 VITE_RUNS=500` runs others, and more of them.
 */
const firstSeed = Number(import.meta.env.VITE_SEED ?? Math.floor(Math.random() * 1e6));
const runs = Number(import.meta.env.VITE_RUNS ?? 5);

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

class Random {
  constructor(private seed: number) {}

  next(): number {
    this.seed = (this.seed + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.seed ^ (this.seed >>> 15), 1 | this.seed);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }

  upTo(limit: number): number {
    return Math.floor(this.next() * (limit + 1));
  }

  chance(part: number): boolean {
    return this.next() < part;
  }

  of<T>(items: readonly T[]): T {
    return items[this.upTo(items.length - 1)] as T;
  }
}

class Backend {
  readonly cart = new Map(names.map((name) => [name, 0]));
  readonly faults: string[] = [];
  isOnline = true;
  losesSome = true;

  constructor(private readonly random: Random) {}

  readonly request = async ({ url, parameters }: BackendCall): Promise<ActionResult> => {
    const [what = '', page = ''] = url.split('/');
    const isPage = what === 'backend:';
    // The page for times without a network is none of this test's business.
    if (!this.isOnline && (!isPage || parameters.reload)) return unansweredResult;
    await pause(this.random.upTo(2000));
    if (!isPage && this.isLost()) return lose();
    const result = isPage ? { ...emptyResult, render: this.page(page) } : this.take(what, page, parameters);
    await pause(this.random.upTo(2000));
    return !isPage && this.isLost() ? lose() : result;
  };

  private isLost(): boolean {
    return this.losesSome && (!this.isOnline || this.random.chance(0.1));
  }

  private take(what: string, page: string, parameters: BackendCall['parameters']): ActionResult {
    const { identifier = '', quantity = '' } = parameters;
    const [start = 0, end = 0] = products[identifier] ?? [];
    const amount = Number(quantity);
    if (what === 'like') return this.partly(page, this.random.of(names));
    if (amount !== 0 && !(amount >= start && amount <= end)) this.faults.push(`${identifier}: ${quantity}`);
    if (what === 'look') return emptyResult;
    if (this.random.chance(0.1)) return failedResult;
    // It may say so politely, too.
    if (this.random.chance(0.1)) return this.partly(page, identifier);
    this.cart.set(identifier, amount);
    const answers = [emptyResult, this.partly(page, identifier), { ...emptyResult, render: this.page(page) }];
    return this.random.of(answers);
  }

  private partly(page: string, name: string): ActionResult {
    return { ...emptyResult, partialUpdates: [{ targetNodeId: name, widget: this.row(page, name) }] };
  }

  private page(page: string) {
    const like = {
      type: 'button',
      key: 'like',
      parameters: { text: 'Like', onTap: { type: 'post', url: `like/${page}` } },
    };
    return { type: 'page', body: [like, ...names.map((name) => this.row(page, name))] };
  }

  private row(page: string, name: string) {
    const [start, end] = products[name] ?? [];
    const initialValue = this.cart.get(name);
    const tell = (what: string) => ({ type: 'post', url: `${what}/${page}` });
    const picker = { nodeId: name === 'beer' ? undefined : name, identifier: name, start, end, initialValue };
    if (page === 'home' && name === 'wine') {
      const suggestedItems = [2, 6, 50].map((value) => ({ label: `${value}`, value }));
      const actions = { onAddPressed: tell('set'), onChanged: tell('look') };
      return { type: 'quantityAdd', key: name, parameters: { ...picker, suggestedItems, ...actions } };
    }
    const quantity = { type: 'quantity', key: name, parameters: { ...picker, onChanged: tell('set') } };
    if (name !== 'beer') return quantity;
    const rule = { field: 'quantity', replace: 'n', provider: 'productProvider', widgetAttribute: 'text' };
    const text = { type: 'textViewTemplate', key: 'beer_text', parameters: { text: '{{n}}', provideValues: [rule] } };
    const child = { type: 'column', parameters: { children: [text, quantity] } };
    return { type: 'productProvider', parameters: { nodeId: name, initialValues: { quantity: initialValue }, child } };
  }
}

function pause(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

async function lose(): Promise<ActionResult> {
  await pause(10_000);
  return unansweredResult;
}

function Layers({ pages }: { pages: OpenPages }): ReactNode {
  const layers = useSyncExternalStore(pages.subscribe, pages.layers);
  return layers.map(({ page, controller }) => (
    <section key={page.id}>
      <PageHost controller={controller} />
    </section>
  ));
}

/** The app without its frame: pages, requests and what is on screen. */
async function open(backend: Backend) {
  const app = await testApp();
  app.network.request.mockImplementation(backend.request);
  const queues = new ActionQueues(app.dispatcher.dispatch, app.report);
  const pages = new OpenPages(
    app.navigation,
    ({ id, path, parameters }) =>
      new PageController({
        ...{ id, path, parameters, components, queues, templates: [], states: app.engine.states },
        locale: { country: 'CO', language: 'es' },
        cover: (overlay) => app.navigation.cover(overlay, id),
        ground: app.navigation.groundOf(id),
        report: ({ error }) => app.report(error),
        follow: async () => {},
        standIn: () => ({ body: [] }),
        showAlert: () => {},
        placeholder: async () => undefined,
        closeLabel: 'Close',
        retryLabel: 'Try again',
        measure: () => () => {},
      }),
  );
  app.runOnPage.mockImplementation((action) => void pages.top?.run(itemCall(action, app.engine.states)));
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  flushSync(() =>
    root.render(
      <ThemeScope theme={builtInTheme}>
        <Layers pages={pages} />
      </ThemeScope>,
    ),
  );
  const go = (path: string) => {
    app.navigation.push({ path, address: path, parameters: {} });
    pages.arrived();
  };
  go('/home');
  return {
    ...app,
    pages,
    go,
    back() {
      const [below] = app.navigation.pages;
      if (below) app.navigation.update(below.id, { valid: false });
      app.navigation.back();
      pages.arrived();
    },
    /** What is on the page on top. */
    all: <E extends HTMLElement>(selector: string) => [
      ...element.querySelectorAll<E>(`section:last-of-type ${selector}`),
    ],
    close() {
      root.unmount();
      element.remove();
    },
  };
}

type Screen = Awaited<ReturnType<typeof open>>;

/** Time passes, and React draws. */
async function wait(milliseconds: number): Promise<void> {
  await vi.advanceTimersByTimeAsync(milliseconds);
  await new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(undefined);
  });
}

function type(field: HTMLInputElement, text: string): void {
  for (let end = 0; end <= text.length; end++) {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text.slice(0, end));
    field.dispatchEvent(new Event('input', { bubbles: true }));
  }
}

function leaveFields({ all }: Screen): void {
  for (const field of all<HTMLInputElement>('input'))
    field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
}

async function act(screen: Screen, backend: Backend, random: Random): Promise<void> {
  const what = random.next();
  if (what > 0.25) leaveFields(screen);
  if (what < 0.25) {
    const field = random.of(screen.all<HTMLInputElement>('input:enabled'));
    if (field) type(field, String(random.upTo(random.of([3, 15, 99999]))));
  } else if (what < 0.85) {
    random.of(screen.all<HTMLButtonElement>('button:enabled'))?.click();
  } else if (what < 0.93) {
    if (screen.navigation.pages.length > 1) screen.back();
    else if (backend.isOnline) screen.go('/cart');
  } else {
    backend.isOnline = !backend.isOnline;
    if (backend.isOnline) screen.pages.retry();
  }
  await wait(random.of([0, 50, 300, 1200, 5000]));
}

/** The shopper puts the phone down, and the network is good. */
async function rest(screen: Screen, backend: Backend): Promise<void> {
  leaveFields(screen);
  await wait(60_000);
  backend.isOnline = true;
  backend.losesSome = false;
  screen.pages.retry();
  await wait(60_000);
  backend.losesSome = true;
}

/** Each amount that is seen somewhere, beside the one in the cart. */
function compare({ all, pages }: Screen, { cart }: Backend): string[] {
  const shown = new Map(
    names.map((name) => [name, all<HTMLInputElement>(`[data-testid^="${name}_"] input`)[0]?.value]),
  );
  const differs = (where: string, name: string, amount: string | null | undefined, wanted: string | undefined) =>
    amount === wanted ? [] : [`${where}: ${amount} ${name}, not ${wanted}`];
  const onScreen = names.flatMap((name) => {
    // What has not been put into the cart yet may be any amount.
    const isOpen = all(`[data-testid="${name}_upsert"]`)[0]?.ariaPressed === null;
    return isOpen ? [] : differs('on screen', name, shown.get(name), String(cart.get(name)));
  });
  const text = all('[data-testid="beer_text"]')[0];
  const inText = text ? differs('in the text', 'beer', text.textContent, shown.get('beer')) : [];
  const values = pages.top?.scope.inputValues;
  values?.begin();
  const last = values?.get('identifier');
  const toSend = last ? differs('in the next request', last, values?.get('quantity'), shown.get(last)) : [];
  return [...onScreen, ...inText, ...toSend];
}

test.each(Array.from({ length: runs }, (_, run) => firstSeed + run))('seed %i', async (seed) => {
  const random = new Random(seed);
  const backend = new Backend(random);
  const screen = await open(backend);
  await wait(10_000);
  for (let round = 0; round < 8; round++) {
    for (let step = random.upTo(12); step >= 0; step--) await act(screen, backend, random);
    await rest(screen, backend);
    expect([...compare(screen, backend), ...backend.faults], `in round ${round}`).toEqual([]);
  }
  expect(screen.report).not.toHaveBeenCalled();
  screen.close();
});
