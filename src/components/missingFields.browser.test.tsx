import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { DrawnComponent } from '../engine/nodes/componentRegistry';
import { ChunkLoadError } from '../platform/loadChunk';
import { components as fields } from './fields/components';
import { createRegistryWithFirstPageLoaded } from './registry';
import { type Opened, openOnScreen } from './testing';
import { components as wrappers } from './wrappers/components';

let opened: Opened | undefined;
afterEach(() => opened?.close());

const node = (type: string, key: string, parameters: object) => ({ type, key, parameters });
const text = (words: string) => ({ type: 'text', parameters: { text: words } });
const street = node('inputText', 'street', { formId: 'street', label: 'Street' });
const order = node('button', 'order', { text: 'Order', onTap: { type: 'post', url: '/order' } });
const help = node('button', 'help', { text: 'Help', onTap: { type: 'get', url: '/help' } });
const tall = node('sizedBox', 'tall', { height: 2000 });

const find = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('button, span')].findLast((found) => found.textContent === name);
const field = () => document.querySelector('input');
const isSeen = (found: Element | null | undefined) => {
  const { top, bottom, height } = found?.getBoundingClientRect() ?? new DOMRect();
  return height > 0 && bottom > 0 && top < innerHeight && !found?.closest('[inert]');
};
const press = async (name: string) => {
  await expect.poll(() => find(name)?.checkVisibility()).toBe(true);
  find(name)?.click();
};

/** A page with a component whose code comes as `load` says. */
async function open(type: string, load: () => Promise<DrawnComponent>, body: readonly object[]) {
  const components = createRegistryWithFirstPageLoaded().add({ inputText: fields.inputText });
  await Promise.all(['button', 'tray'].map((other) => components.load(other)));
  components.addLazy([type], async () => ({ [type]: await load() }));
  // The page has waited long enough.
  Object.assign(components.startLoading(type) ?? {}, { patience: undefined });
  opened = openOnScreen({ components });
  await opened.host.answer('action:load_page', { render: { body } });
  return opened.host;
}

test.each<[what: string, type: string, code: DrawnComponent, body: readonly object[], steps?: readonly string[]]>([
  ['a field', 'inputText', fields.inputText, [street, tall, order]],
  ['a form', 'form', wrappers.form, [node('form', 'address', { children: [street] }), tall, order]],
  [
    'a field, out of a tray',
    'inputText',
    fields.inputText,
    [street, tall, node('tray', 'confirm', { child: text('Go on'), content: order })],
    ['Go on'],
  ],
])('who orders without %s whose code got lost is led there, and nothing is sent', async (...row) => {
  const [, type, code, body, steps = []] = row;
  let isThere = false;
  let tries = 0;
  const load = async () => {
    tries++;
    if (!isThere) throw new ChunkLoadError('No answer', async () => {});
    return code;
  };
  const host = await open(type, load, [...body, help]);
  const pressOrder = async () => {
    for (const name of [...steps, 'Order']) await press(name);
  };
  await press('Help');
  await host.answer('/help', {});
  find('Help')?.scrollIntoView();
  await expect.poll(() => find('Try again')?.checkVisibility()).toBe(true);
  expect(isSeen(find('Try again'))).toBe(false);
  const before = tries;
  await pressOrder();
  await expect.poll(() => isSeen(find('Try again'))).toBe(true);
  await expect.poll(() => tries).toBeGreaterThan(before);

  isThere = true;
  await pressOrder();
  await expect.poll(() => isSeen(field())).toBe(true);
  expect(host.sent()).toEqual([]);
  await userEvent.type(field() as Element, '7 Mill Lane');
  await pressOrder();
  await expect.poll(host.sent).toMatchObject([['/order', { street: '7 Mill Lane' }]]);
});

test('the place of a field whose code takes long shows when somebody orders without it', async () => {
  let come = () => {};
  const coming = new Promise<DrawnComponent>((resolve) => {
    come = () => resolve(fields.inputText);
  });
  const host = await open('inputText', () => coming, [street, order]);
  await expect.poll(() => find('Order')).toBeTruthy();
  expect(isSeen(find('Try again'))).toBe(false);
  await press('Order');
  await expect.poll(() => isSeen(find('Try again'))).toBe(true);
  come();
  await expect.poll(() => isSeen(field())).toBe(true);
  expect([find('Try again'), host.sent()]).toEqual([undefined, []]);
  await press('Order');
  await expect.poll(host.sent).toMatchObject([['/order', {}]]);
});
