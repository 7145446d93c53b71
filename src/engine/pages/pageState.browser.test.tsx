/*
 * Mounts real pages in the browser, answers their requests through a test host and compares the
 * screen or the sent requests with what the test expects. The random test keeps a model of the
 * rows beside the page: a step changes both, and `isRight` then waits until the screen has caught
 * up. The other tests play fixed sequences of taps and answers. Pages that are open in the same
 * test share one `ContextDataStore`, so a value that leaks from one page into another shows up as
 * a wrong text or request.
 */
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { Random } from '../../../tests/random';
import { components } from '../../components/testing';
import { ThemeScope } from '../../design/ThemeScope';
import { getBuiltInTheme } from '../../design/theme';
import type { JsonMap } from '../../records/codecs';
import { ActionDefinition } from '../actions/records';
import { StoredTemplate } from '../nodes/templates';
import { ContextDataStore } from '../state/contextDataStore';
import { RoundTrip } from '../state/timeline';
import { PageHost } from './PageHost';
import { openPage } from './testing';

/** What a row should show, as the test calculates it. */
interface Row {
  count: number;
  /**
   * The start value in the backend's latest version of the row. An update that repeats it must
   * leave `count` as it is.
   */
  declared: number;
  version: number;
  /**
   * True for rows that `change` doesn't replace: the copies made from a template, and the row that
   * is sent as JSON text.
   */
  readonly isFixed: boolean;
}

/**
 * The closing functions of all pages that `show` has mounted. A page that the test closed itself
 * stays in the list, so its function runs a second time after the test.
 */
const opened: (() => void)[] = [];
afterEach(() => {
  while (opened.length > 0) opened.pop()?.();
});

test.each([1, 2, 3])(
  'shows the right values in all rows after random taps, updates, new parts and pages (seed %i)',
  async (seed) => {
    // The steps and the pages draw from this one generator, so a seed that fails repeats the same
    // choices.
    const random = new Random(seed);
    const states = new ContextDataStore();
    const pages = [await Shop.open(states, random)];
    const steps: string[] = [];
    for (let step = 0; step < 30; step++) {
      const top = pages.at(-1) as Shop;
      const below = pages.at(-2);
      // With two pages open, about 1/8 of the steps open a third, 7/8 × 1/8 (about 11 %) go back,
      // and the rest change the top page.
      if (random.chance(1 / 8) && pages.length < 3) {
        top.host.page.pauseAndSendChanges();
        pages.push(await Shop.open(states, random));
        steps.push('open');
      } else if (random.chance(1 / 8) && below) {
        pages.pop()?.close();
        below.host.page.resumeAndReloadIfNeeded();
        steps.push('back');
      } else {
        steps.push(top.change());
      }
      await new Promise(requestAnimationFrame);
      // Pages below the top one are checked too. Every shop starts with "part0" and keeps its sum
      // under the id "page", so the same names occur in several pages, and a tap in one must not
      // change the others.
      for (const page of pages) await page.isRight(`seed ${seed}, after ${steps.join(', ')}`);
    }
    expect(pages.flatMap(({ host }) => host.problems)).toEqual([]);
  },
);

test('keeps the amounts of two products apart when one page opens above the other', async () => {
  const states = new ContextDataStore();
  const post = { type: 'post', url: '/amount', parameters: { fromContext: 'product' } };
  const observer = { pathToListen: 'amount', logicReactions: [{ ...when('product', 'amount'), whenTrue: post }] };
  const product = (name: string) => {
    const contextData = ['name', 'amount'].map((path) => ({ path, value: path === 'name' ? name : 1 }));
    const parameters = { context: { id: 'product', contextData }, stateObservers: [observer], children: [] };
    return { body: [{ type: 'column', key: name, parameters }] };
  };
  const open = async (name: string) => {
    const shown = show(states);
    await shown.host.answer('action:load_page', { render: product(name) });
    // The observer belongs to this column, so the test waits for the column before it changes the
    // amount.
    await expect.poll(() => shown.element.querySelector(`[data-testid="${name}"]`)).toBeTruthy();
    const choose = (value: number) =>
      shown.host.page.scope.run(
        ActionDefinition.read({ type: 'internal', reactions: [set('product', 'amount', value)] }),
        {},
      );
    return { ...shown, choose, posted: () => shown.host.sent().map(([, { name, amount }]) => `${amount} ${name}`) };
  };

  const cola = await open('cola');
  cola.choose(3);
  await expect.poll(cola.posted).toEqual(['3 cola']);
  // An answered request leaves `sent()`. Without this answer, the last check would find "3 cola"
  // before "4 cola".
  await cola.host.answer('/amount', {});
  cola.host.page.pauseAndSendChanges();
  const water = await open('water');
  water.choose(2);
  await expect.poll(water.posted).toEqual(['2 water']);
  water.close();
  cola.host.page.resumeAndReloadIfNeeded();
  cola.choose(4);
  await expect.poll(cola.posted).toEqual(['4 cola']);
});

test('resets an amount on the screen when a button resets it before the page’s state has changed', async () => {
  const { host, element } = show(new ContextDataStore());
  const context = { id: 'cart', contextData: [{ path: 'amount', value: 0 }] };
  const change = (value: unknown) => ({ type: 'internal', reactions: [set('cart', 'amount', value)] });
  const initialValue = { value: 0, reactivePath: 'amount' };
  const onChanged = change('[var:system:inputResult]');
  const body = [
    { type: 'quantity', key: 'cola', parameters: { context, initialValue, onChanged } },
    { type: 'button', key: 'none', parameters: { text: 'None', onTap: change(0) } },
  ];
  await host.answer('action:load_page', { render: { body } });
  const find = (name: string) => element.querySelector<HTMLInputElement>(`[data-testid="${name}"]`);
  const amount = () => find('cola_quantifier_input')?.value;
  await expect.poll(amount).toBe('0');
  find('cola_quantifier_plus')?.click();
  await expect.poll(amount).toBe('1');
  // This click comes as soon as 1 is on the screen. If the amount in the state is still 0 then,
  // the button sets the value that is already there, and the field must go back to 0 all the same.
  find('none_button')?.click();
  await expect.poll(amount).toBe('0');
});

test('sends one order for a button that a response has replaced, but one for each of several buttons with the same id', async () => {
  const { host, element } = show(new ContextDataStore());
  const button = (key: string, nodeId: string) => {
    const onTap = { type: 'post', url: '/order', parameters: { key } };
    return { type: 'button', key, parameters: { nodeId, text: key, onTap } };
  };
  const body = [button('cola', 'add'), button('beer', 'add'), button('27', 'pay'), button('more', 'rest')];
  await host.answer('action:load_page', { render: { body } });
  const press = async (key: string) => {
    const find = () => element.querySelector<HTMLElement>(`[data-testid="${key}_button"]`);
    await expect.poll(find).toBeTruthy();
    find()?.click();
  };
  // This request stays open while the three buttons are pressed, so its answer replaces "27" when
  // the order of "27" is already on its way.
  host.page.scope.run(ActionDefinition.read({ type: 'get', url: '/sum' }), {});
  for (const key of ['cola', 'beer', '27']) await press(key);
  // "31" takes the place of "27" and keeps its id, so pressing it must not order again. "wine"
  // replaces "more" but has the id of "cola" and "beer". It is another button, so its order must
  // be sent.
  const widgets = { pay: button('31', 'pay'), rest: button('wine', 'add') };
  const partialUpdates = Object.entries(widgets).map(([targetNodeId, widget]) => ({ targetNodeId, widget }));
  await host.answer('/sum', { partialUpdates });
  await press('31');
  await press('wine');
  for (const key of ['cola', 'beer', '27', 'wine']) expect(await host.answer('/order', {})).toEqual({ key });
  expect(host.sent()).toEqual([]);
});

/**
 * A page together with the model of what it should show. Changes to the page go through `change`,
 * which updates the model in the same step.
 */
class Shop {
  readonly rows = new Map<string, Row>();
  private sum = 0;
  private documents = 0;
  private readonly first: JsonMap;
  private readonly element: HTMLElement;
  readonly host: ReturnType<typeof openPage>;
  readonly close: () => void;

  static async open(states: ContextDataStore, random: Random): Promise<Shop> {
    const shop = new Shop(states, random);
    await shop.host.answer('action:load_page', { render: shop.first });
    await shop.isRight('at first');
    return shop;
  }

  private constructor(
    states: ContextDataStore,
    private readonly random: Random,
  ) {
    ({ host: this.host, element: this.element, close: this.close } = show(states));
    this.first = this.part();
  }

  /**
   * A row reads "1 v0 0 0" at first and "2 v0 1 1" after one tap on it. The sum is expected twice
   * because the last number is the echo, which follows a moment later; polling allows for that.
   */
  async isRight(when: string): Promise<void> {
    const shown = () =>
      [...this.rows.keys()].map((name) => this.element.querySelector(`[data-testid="${name}"]`)?.textContent);
    const expected = [...this.rows.values()].map(
      ({ count, version }) => `${count} v${version} ${this.sum} ${this.sum}`,
    );
    await expect.poll(shown, { message: when, interval: 10, timeout: 10_000 }).toEqual(expected);
  }

  /** Changes the page once, like a shopper or the backend would. Returns a description of the change. */
  change(): string {
    const { content, scope } = this.host.page;
    const [name, row] = this.random.of([...this.rows]);
    // Repeated names are weights: "tap" and "update" each come up in 2 of 7 cases, the others in 1
    // of 7.
    const kind = this.random.of(['tap', 'tap', 'update', 'update', 'both', 'again', 'more']);
    if (kind === 'again') {
      // The model stays as it is, so taps and updates must survive: a row at v2 still shows v2,
      // although this document says v0.
      content.showUnlessScreenAlreadyMatches(structuredClone(this.first));
    } else if (kind === 'more') {
      // The new rows declare a sum of 0 but must show the current one. After four parts with 12
      // rows each, this step does nothing.
      if (this.documents < 4) content.appendPartUnlessPageIsNewer(this.part(), new RoundTrip(false));
    } else {
      // The order matters for "both", because the update is expected to win. From a count of 1,
      // the tap sets 2; the update then either repeats the old start value and leaves 2, or brings
      // 100 as the new one.
      const reactions = kind === 'update' ? [] : [set(name, 'count', ++row.count), set('page', 'sum', ++this.sum)];
      const partialUpdates =
        kind === 'tap' || row.isFixed ? [] : [{ targetNodeId: name, widget: this.update(name, row) }];
      scope.run(ActionDefinition.read({ type: 'internal', reactions, partialUpdates }), {});
    }
    return `${kind} ${name}`;
  }

  /**
   * Creates the backend's new version of a row. It replaces the count only if the backend has changed the start value.
   */
  private update(name: string, row: Row): JsonMap {
    row.version++;
    // The version has just gone up, so a changed start value is always a new one: 100 for version
    // 1, 300 for version 3.
    if (this.random.chance(0.5)) row.count = row.declared = 100 * row.version;
    return rowNode(name, row.declared, row.version);
  }

  /** Creates a part of a page, with rows inside templates, forms, cards and other components. */
  private part(): JsonMap {
    const part = `part${this.documents++}`;
    // Enters the row in the model and returns its node, so that no row is on the page without an
    // expected value.
    const add = (name: string, isFixed = false) => {
      this.rows.set(`${part}_${name}`, { count: 1, declared: 1, version: 0, isFixed });
      return rowNode(`${part}_${name}`, 1, 0);
    };
    // Only the names of these rows go into the document. Their content comes from the stored
    // template, which therefore has to start with the same count and version as `add`.
    const copies = (name: string) => {
      const copy = (index: number) => ({ name: add(`${name}_${index}`, true).key });
      return { key: `${part}_${name}`, template: { identity, parameters: [copy(0), copy(1)] } };
    };
    const state = { id: part, contextData: [{ path: 'open', value: true }] };
    const column = (children: unknown[], more = {}) => ({
      type: 'column',
      parameters: { context: state, children },
      ...more,
    });
    return {
      body: [
        column([add('a'), copies('b'), add('c')]),
        column([add('d'), copies('e'), { type: 'center', parameters: { child: add('f') } }], { enableTemplates: true }),
        { type: 'form', context: state, parameters: { children: [add('g'), JSON.stringify(add('h', true))] } },
        { type: 'card', parameters: { child: add('i') } },
        { type: 'flipper', parameters: { front: column([add('j')]), back: column([]) } },
      ],
    };
  }
}

function show(states: ContextDataStore) {
  const host = openPage({ states, components, templates });
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  root.render(
    <ThemeScope theme={getBuiltInTheme()}>
      <PageHost controller={host.page} />
    </ThemeScope>,
  );
  // The page sends its changes while it is still mounted, and only then leaves the screen.
  const close = () => {
    host.page.sendChangesAndClose();
    root.unmount();
    element.remove();
  };
  opened.push(close);
  return { host, element, close };
}

const identity = { name: 'row', version: '1' };
const variable = { templateVariableName: 'name' };
/**
 * This runs while the module loads. It can call `rowNode`, and through it `set` and `when`, only
 * because these are function declarations.
 */
const templates = [StoredTemplate.read({ identity, value: rowNode(variable, 1, 0) })];

/** Creates a row that shows "count v version sum echo". An observer keeps the echo equal to the sum. */
function rowNode(name: unknown, count: number, version: number) {
  const own = { id: name, contextData: [{ path: 'count', value: count }] };
  const page = {
    id: 'page',
    contextData: [
      { path: 'sum', value: 0 },
      { path: 'echo', value: 0 },
    ],
  };
  const echo = { type: 'internal', reactions: [set('page', 'echo', '[path:sum]')] };
  const follow = (context: object, path: string, more = {}) => ({
    type: 'text',
    parameters: { text: { value: '', reactivePath: path }, context, ...more },
  });
  // While the sum is 0 the condition is false, but the echo starts at 0 as well. From the first
  // tap on, the sum is positive, and each change is copied.
  const observer = {
    pathToListen: 'sum',
    logicReactions: [{ ...when('page', 'sum'), whenTrue: echo }],
  };
  return {
    type: 'column',
    ...(typeof name === 'string' && { key: name }),
    parameters: {
      nodeId: name,
      context: own,
      children: [
        follow({ id: name }, 'count'),
        { type: 'text', parameters: { text: ` v${version} ` } },
        follow({ id: 'page' }, 'sum'),
        { type: 'text', parameters: { text: ' ' } },
        follow(page, 'echo', { stateObservers: [observer] }),
      ],
    },
  };
}

/** Creates a condition that is true as soon as the entry is greater than 0. */
function when(targetId: string, path: string) {
  return { targetId, path, operation: 'gt', value: 0 };
}

function set(targetId: string, path: string, value: unknown) {
  return { targetId, path, expression: { operation: 'set', value } };
}
