/*
 * Checks on a drawn page that what the shopper has set stays with its row or product while the
 * page changes around it. The first test makes random changes both to the page and to a model of
 * it, the `Product` objects, and compares the two after each step. The other tests replay fixed
 * cases: a checked box in several kinds of lists, and the amounts of products that are removed and
 * come back. Each test stores its page in a shared variable, from which it is closed afterwards.
 */
import { afterEach, expect, test } from 'vitest';
import { Random } from '../../tests/random';
import { controls } from '../../tests/rowControls';
import { StoredTemplate } from '../engine/nodes/templates';
import { type Opened, openOnScreen } from './testing';

/**
 * The expected state of one row. `shown` and `heard` differ once the shopper has set a control
 * that sends no request: `shown` has the new value, `heard` still the default.
 */
interface Product {
  readonly name: string;
  price: number;
  /** The value that each control should show. */
  readonly shown: Map<string, string>;
  /** The value of each control that the backend knows. */
  readonly heard: Map<string, string>;
}

/** How a document identifies its rows. */
const identifications = ['by their actions', 'by a nodeId', 'by a key', 'by a key with their index', 'in a template'];

/**
 * Shared by the stored template and the node that refers to it, so that the two match.
 */
const identity = { name: 'row', version: '1' };
/** A template for rows. The document contains the content of each row. */
const template = {
  identity,
  value: { type: 'column', key: 'row', parameters: { children: { templateVariableName: 'content' } } },
};
/**
 * Puts all rows into a single template node, with one set of parameters for each row. Only the
 * children are passed on, so a row's own key and `nodeId` are dropped here.
 */
const inTemplate = (rows: readonly { parameters: { children: unknown } }[]) => ({
  template: { identity, parameters: rows.map(({ parameters }) => ({ content: parameters.children })) },
});

let page: Opened | undefined;
afterEach(() => page?.close());

test.each(identifications.flatMap((identification) => [1, 2].map((seed) => [identification, seed] as const)))(
  'rows identified %s keep what the shopper has set when the page changes (seed %i)',
  async (identification, seed) => {
    const random = new Random(seed);
    // Names are taken from the end, 'zzz' first, and the name of a removed product isn't used
    // again. So a new row can't be mistaken for an old one.
    const names = Array.from('abcdefghijklmnopqrstuvwxyz', (letter) => letter.repeat(3));
    const createProduct = (): Product => {
      const createDefaults = (): [string, string][] =>
        Object.entries(controls).map(([name, { values }]) => [name, values[0] ?? '']);
      return {
        name: names.pop() ?? '',
        price: random.integerUpTo(5),
        shown: new Map(createDefaults()),
        heard: new Map(createDefaults()),
      };
    };
    let rows = [createProduct(), createProduct(), createProduct(), createProduct()];
    /** Some backends send the values that they know, others send none. */
    const sendsValues = random.chance(0.5);
    // The price is part of both the text and the actions. A new price therefore changes the
    // actions of a row, and the product name in them is what stays the same.
    const rowOf = (product: Product, index: number) => {
      const { name, price, heard } = product;
      const children = [
        { type: 'text', parameters: { text: `$${price}.00` } },
        ...Object.entries(controls).map(([control, { node }]) => {
          const action = { type: 'post', url: `/set/${control}`, parameters: { product: name, price: String(price) } };
          // For a control that sends no request, this is still the default after the shopper has
          // changed it. The row must then keep the shopper's value although the document contains
          // another.
          return node(sendsValues ? heard.get(control) : undefined, action);
        }),
      ];
      // A key with an index moves to another product when rows change: if the first row is
      // removed, the second one changes from `row-1` to `row-0`. The other identifications find no
      // entry here and get no key.
      const keys: Readonly<Record<string, string>> = {
        'by a key': `row-${name}`,
        'by a key with their index': `row-${index}`,
      };
      return {
        type: 'column',
        key: keys[identification],
        parameters: { nodeId: identification === 'by a nodeId' ? name : undefined, children },
      };
    };
    const list = () => {
      const children = identification === 'in a template' ? [inTemplate(rows.map(rowOf))] : rows.map(rowOf);
      return { type: 'column', parameters: { nodeId: 'list', children } };
    };

    page = openOnScreen({ templates: [StoredTemplate.read(template)] });
    const { host, element, run } = page;
    await host.answer('action:load_page', { render: { body: [list()] } });
    const history: string[] = [];
    // Finds a control by the position of its product in `rows`, so the result is only right once
    // the screen has the same rows in the same order.
    const findControl = (control: string, product: Product) =>
      element.querySelectorAll<HTMLElement>(controls[control]?.selector ?? '')[rows.indexOf(product)];
    const expectValuesOnScreen = async () => {
      // Counts rows by their switches, which requires exactly one switch in each row.
      const areRowsDrawn = () => element.querySelectorAll('[role=switch]').length === rows.length;
      await expect.poll(areRowsDrawn, { message: history.join(', ') }).toBe(true);
      const read = () =>
        rows.map((product) => [
          product.name,
          ...Object.entries(controls).map(([control, { read }]) => {
            // A control that isn't found gives a text such as "name undefined", so polling
            // continues instead of failing with an exception.
            const found = findControl(control, product);
            return `${control} ${found && read(found)}`;
          }),
        ]);
      // Setting an existing key of a map keeps its position, so the values stay in the order of
      // `controls`, as in `read`.
      const expected = rows.map(({ name, shown }) => [
        name,
        ...[...shown].map(([control, value]) => `${control} ${value}`),
      ]);
      await expect.poll(read, { message: history.join(', '), interval: 10, timeout: 2000 }).toEqual(expected);
    };
    await expectValuesOnScreen();
    for (let step = 0; step < 40; step++) {
      const product = random.of(rows);
      const change = random.of(['set', 'set', 'set', 'remove', 'add', 'sort', 'price']);
      if (change === 'set' && product) {
        const [name, { values, set, isLocal }] = random.of(Object.entries(controls));
        // Leaves out the current value, so that each step is a real change. The first value is the
        // default and is only offered again where it is 'false': a switch that shows 'true' can be
        // turned off.
        const value = random.of(
          values.slice(values[0] === 'false' ? 0 : 1).filter((value) => value !== product.shown.get(name)),
        );
        history.push(`${name} of ${product.name} ${value}`);
        const found = findControl(name, product);
        if (!found || value === undefined) continue;
        await set(found, value);
        product.shown.set(name, value);
        // Exactly one request must be waiting before it is answered. An unanswered one would be
        // counted in the next step too.
        if (!isLocal) {
          await expect.poll(() => host.sent().length).toBe(1);
          product.heard.set(name, value);
          await host.answer(`/set/${name}`, {});
        }
      } else {
        // One row always remains, so that later steps have a product to change.
        if (change === 'remove' && rows.length > 1) rows = rows.filter((other) => other !== product);
        if (change === 'add') rows.splice(random.integerUpTo(rows.length), 0, createProduct());
        if (change === 'sort') rows.sort(() => random.integerUpTo(2) - 1);
        if (change === 'price') for (const row of rows) row.price = random.integerUpTo(5);
        history.push(`${change} ${product?.name}`);
        // The new list arrives in one of three ways: by reloading the page, by an action that
        // contains the update itself, or in the answer to a request.
        const method = random.integerUpTo(2);
        if (method === 0) {
          host.page.sendChangesAndReloadWhenVisible();
          await host.answer('action:reload_page', { render: { body: [list()] } });
        } else if (method === 1) run({ type: 'internal', partialUpdates: [{ targetNodeId: 'list', widget: list() }] });
        else {
          // The step number gives each request its own URL.
          run({ type: 'post', url: `/change/${step}` });
          await host.answer(`/change/${step}`, { partialUpdates: [{ targetNodeId: 'list', widget: list() }] });
        }
      }
      await expectValuesOnScreen();
    }
    expect(host.problems).toEqual([]);
  },
);

const node = (type: string, parameters: object) => ({ type, parameters });
/**
 * All boxes have the same text, so only the product in the action tells them apart.
 */
const box = (product: string) =>
  node('checkbox', { text: 'Wrap it', onChanged: { type: 'post', url: '/wrap', parameters: { product } } });

test.each<[list: string, createList: (...children: object[]) => object]>([
  ['table', (...children) => node('table', { children: children.map((child) => [child]) })],
  ['pageView', (...children) => node('pageView', { children })],
  ['carousel', (...children) => node('carousel', { children })],
])('in a %s, a checked box stays with its product when the product before it is removed', async (_, createList) => {
  page = openOnScreen();
  const { host, element, run } = page;
  const content = (...products: string[]) =>
    node('padding', { nodeId: 'content', padding: 'qx-space-1', child: createList(...products.map(box)) });
  await host.answer('action:load_page', { render: { body: [content('rice', 'tea')] } });
  const boxes = () => [...element.querySelectorAll('input')];
  await expect.poll(() => boxes().length).toBe(2);
  boxes()[1]?.click();
  await expect.poll(() => boxes()[1]?.checked).toBe(true);
  // Tea moves to the place where rice was. If the state belonged to the position, the remaining
  // box would be unchecked.
  run({ type: 'internal', partialUpdates: [{ targetNodeId: 'content', widget: content('tea') }] });
  await expect.poll(() => boxes().map(({ checked }) => checked)).toEqual([true]);
});

test('a page remembers the amount of a removed product only if the shopper has changed it', async () => {
  page = openOnScreen();
  const { host, element } = page;
  const picker = (identifier: string) => ({ key: identifier, ...node('quantity', { identifier }) });
  const list = (...products: string[]) => node('column', { nodeId: 'list', children: products.map(picker) });
  const replace = (...products: string[]) =>
    host.page.content.replaceNodes([{ targetNodeId: 'list', widget: list(...products) }]);
  const find = (name: string) => element.querySelector<HTMLInputElement>(`[data-testid="${name}"]`);
  await host.answer('action:load_page', { render: { body: [list('cola', 'rice', 'beans')] } });
  await expect.poll(() => find('cola_quantifier_plus')).toBeTruthy();
  find('cola_quantifier_plus')?.click();
  replace('wine');
  // Waits until the new list is drawn, because the old pickers are only gone then.
  await expect.poll(() => find('wine_quantifier_input')).toBeTruthy();
  // Three products were removed, but the shopper had changed just one of them.
  expect(host.page.scope.memory.getOrCreate('pickers', () => new Set()).size).toBe(1);
  // Cola returns in second place instead of first, so its amount must be found by product and not
  // by position.
  replace('rice', 'cola');
  await expect.poll(() => find('cola_quantifier_input')?.value).toBe('1');
});
