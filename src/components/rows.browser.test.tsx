import { afterEach, expect, test } from 'vitest';
import { Random } from '../../tests/random';
import { controls } from '../../tests/rowControls';
import { StoredTemplate } from '../engine/nodes/templates';
import { type Opened, openOnScreen } from './testing';

interface Product {
  readonly name: string;
  price: number;
  /** What the shopper sees there. */
  readonly shown: Map<string, string>;
  /** What the shop has heard. */
  readonly heard: Map<string, string>;
}

/** How a document tells its rows from one another. */
const ways = ['by what their actions say', 'by a nodeId', 'by a key', 'by a key that numbers them', 'in a template'];

const identity = { name: 'row', version: '1' };
/** It stands for rows whose content the document gives. */
const template = {
  identity,
  value: { type: 'column', key: 'row', parameters: { children: { templateVariableName: 'content' } } },
};
const inTemplate = (rows: readonly { parameters: { children: unknown } }[]) => ({
  template: { identity, parameters: rows.map(({ parameters }) => ({ content: parameters.children })) },
});

let page: Opened | undefined;
afterEach(() => page?.close());

test.each(ways.flatMap((way) => [1, 2].map((seed) => [way, seed] as const)))(
  'rows that are known %s keep what the shopper has set in them (seed %i)',
  async (way, seed) => {
    const random = new Random(seed);
    const names = Array.from('abcdefghijklmnopqrstuvwxyz', (letter) => letter.repeat(3));
    const make = (): Product => {
      const own = (): [string, string][] =>
        Object.entries(controls).map(([name, { values }]) => [name, values[0] ?? '']);
      return { name: names.pop() ?? '', price: random.integerUpTo(5), shown: new Map(own()), heard: new Map(own()) };
    };
    let rows = [make(), make(), make(), make()];
    /** Some documents say what the shop knows, and others nothing at all. */
    const saysValues = random.chance(0.5);
    const rowOf = (product: Product, place: number) => {
      const { name, price, heard } = product;
      const children = [
        { type: 'text', parameters: { text: `$${price}.00` } },
        ...Object.entries(controls).map(([what, { node }]) => {
          const action = { type: 'post', url: `/set/${what}`, parameters: { product: name, price: String(price) } };
          return node(saysValues ? heard.get(what) : undefined, action);
        }),
      ];
      const key =
        way === 'by a key' ? `row-${name}` : way === 'by a key that numbers them' ? `row-${place}` : undefined;
      return { type: 'column', key, parameters: { nodeId: way === 'by a nodeId' ? name : undefined, children } };
    };
    const list = () => {
      const children = way === 'in a template' ? [inTemplate(rows.map(rowOf))] : rows.map(rowOf);
      return { type: 'column', parameters: { nodeId: 'list', children } };
    };

    page = openOnScreen({ templates: [StoredTemplate.read(template)] });
    const { host, element, run } = page;
    await host.answer('action:load_page', { render: { body: [list()] } });
    const steps: string[] = [];
    const elementOf = (what: string, product: Product) =>
      element.querySelectorAll<HTMLElement>(controls[what]?.selector ?? '')[rows.indexOf(product)];
    const isRight = async () => {
      const areThere = () => element.querySelectorAll('[role=switch]').length === rows.length;
      await expect.poll(areThere, { message: steps.join(', ') }).toBe(true);
      const read = () =>
        rows.map((product) => [
          product.name,
          ...Object.entries(controls).map(([what, { read }]) => {
            const found = elementOf(what, product);
            return `${what} ${found && read(found)}`;
          }),
        ]);
      const wanted = rows.map(({ name, shown }) => [name, ...[...shown].map(([what, value]) => `${what} ${value}`)]);
      await expect.poll(read, { message: steps.join(', '), interval: 10, timeout: 2000 }).toEqual(wanted);
    };
    await isRight();
    for (let step = 0; step < 40; step++) {
      const product = random.of(rows);
      const what = random.of(['set', 'set', 'set', 'remove', 'add', 'sort', 'price']);
      if (what === 'set' && product) {
        const [name, { values, set, isOwn }] = random.of(Object.entries(controls));
        const value = random.of(
          values.slice(values[0] === 'false' ? 0 : 1).filter((value) => value !== product.shown.get(name)),
        );
        steps.push(`${name} of ${product.name} ${value}`);
        const found = elementOf(name, product);
        if (!found || value === undefined) continue;
        await set(found, value);
        product.shown.set(name, value);
        if (!isOwn) {
          await expect.poll(() => host.sent().length).toBe(1);
          product.heard.set(name, value);
          await host.answer(`/set/${name}`, {});
        }
      } else {
        if (what === 'remove' && rows.length > 1) rows = rows.filter((other) => other !== product);
        if (what === 'add') rows.splice(random.integerUpTo(rows.length), 0, make());
        if (what === 'sort') rows.sort(() => random.integerUpTo(2) - 1);
        if (what === 'price') for (const row of rows) row.price = random.integerUpTo(5);
        steps.push(`${what} ${product?.name}`);
        const how = random.integerUpTo(2);
        if (how === 0) {
          host.page.reloadNowOrLater();
          await host.answer('action:reload_page', { render: { body: [list()] } });
        } else if (how === 1) run({ type: 'internal', partialUpdates: [{ targetNodeId: 'list', widget: list() }] });
        else {
          run({ type: 'post', url: `/change/${step}` });
          await host.answer(`/change/${step}`, { partialUpdates: [{ targetNodeId: 'list', widget: list() }] });
        }
      }
      await isRight();
    }
    expect(host.problems).toEqual([]);
  },
);

const node = (type: string, parameters: object) => ({ type, parameters });
const box = (product: string) =>
  node('checkbox', { text: 'Wrap it', onChanged: { type: 'post', url: '/wrap', parameters: { product } } });

test.each<[what: string, list: (...children: object[]) => object]>([
  ['table', (...children) => node('table', { children: children.map((child) => [child]) })],
  ['pageView', (...children) => node('pageView', { children })],
  ['carousel', (...children) => node('carousel', { children })],
])('what is ticked in a %s stays with its product when the one before it goes', async (_, list) => {
  page = openOnScreen();
  const { host, element, run } = page;
  const content = (...products: string[]) =>
    node('padding', { nodeId: 'content', padding: 'qx-space-1', child: list(...products.map(box)) });
  await host.answer('action:load_page', { render: { body: [content('rice', 'tea')] } });
  const boxes = () => [...element.querySelectorAll('input')];
  await expect.poll(() => boxes().length).toBe(2);
  boxes()[1]?.click();
  await expect.poll(() => boxes()[1]?.checked).toBe(true);
  run({ type: 'internal', partialUpdates: [{ targetNodeId: 'content', widget: content('tea') }] });
  await expect.poll(() => boxes().map(({ checked }) => checked)).toEqual([true]);
});

test('of the pickers that have gone a page keeps those that the shopper has set', async () => {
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
  await expect.poll(() => find('wine_quantifier_input')).toBeTruthy();
  expect(host.page.scope.memory.getOrCreate('pickers', () => new Set()).size).toBe(1);
  replace('rice', 'cola');
  await expect.poll(() => find('cola_quantifier_input')?.value).toBe('1');
});
