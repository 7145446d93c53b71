/*
 * Checks in a real browser that an order is held back while the code of a form field, or of the
 * form around it, is missing. `open` draws a page whose component type loads through a function
 * that the test controls, so a load can fail, stay pending or succeed on demand. The tests then
 * press buttons by their text, watch whether the placeholder or the field is in view, and read
 * from the host what was sent. The page under test is shared through `opened`, which is closed
 * after each test.
 */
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

/**
 * Takes the last match in document order, so where a button wraps a span with the same text, the
 * inner span is found, and a click on it bubbles up to the button.
 */
const find = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('button, span')].findLast((found) => found.textContent === name);
const field = () => document.querySelector('input');
/**
 * A missing element gets an empty rectangle, so its height of 0 makes the result false. Anything
 * inside an `inert` part also counts as not on screen.
 */
const isOnScreen = (found: Element | null | undefined) => {
  const { top, bottom, height } = found?.getBoundingClientRect() ?? new DOMRect();
  return height > 0 && bottom > 0 && top < innerHeight && !found?.closest('[inert]');
};
/**
 * Waits until the element is rendered, not until it is in view. `click()` doesn't scroll by
 * itself, so any scrolling seen afterwards comes from the page.
 */
const press = async (name: string) => {
  await expect.poll(() => find(name)?.checkVisibility()).toBe(true);
  find(name)?.click();
};

/** Opens a page. `loadIfNotLoaded` provides the code of one of its component types. */
async function open(type: string, load: () => Promise<DrawnComponent>, body: readonly object[]) {
  const components = createRegistryWithFirstPageLoaded().add({ inputText: fields.inputText });
  // These are loaded up front, so that the type under test is the only one whose code is late.
  await Promise.all(['button', 'tray'].map((other) => components.loadIfNotLoaded(other)?.loaded));
  components.addLazy([type], async () => ({ [type]: await load() }));
  // The page doesn't wait for this code any longer, and shows a placeholder instead.
  Object.assign(components.loadIfNotLoaded(type) ?? {}, { pageDelay: undefined });
  opened = openOnScreen({ components });
  await opened.host.answer('action:load_page', { render: { body } });
  return opened.host;
}

test.each<[what: string, type: string, code: DrawnComponent, body: readonly object[], steps?: readonly string[]]>([
  ['a field', 'inputText', fields.inputText, [street, tall, order]],
  ['a form', 'form', wrappers.form, [node('form', 'address', { children: [street] }), tall, order]],
  [
    'a field, from inside a tray',
    'inputText',
    fields.inputText,
    [street, tall, node('tray', 'confirm', { child: text('Go on'), content: order })],
    ['Go on'],
  ],
])(
  'an order is not sent while the code of %s can’t be loaded, and the page scrolls to the missing part',
  async (...row) => {
    const [, type, code, body, steps = []] = row;
    let canLoad = false;
    let loadCount = 0;
    const load = async () => {
      loadCount++;
      if (!canLoad) throw new ChunkLoadError('No answer', async () => {});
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
    // The placeholder exists but lies above the visible part, because the box of 2000 pixels
    // separates it from "Help". Without this check, the poll after the order could pass without
    // any scrolling.
    expect(isOnScreen(find('Try again'))).toBe(false);
    const loadCountBefore = loadCount;
    await pressOrder();
    await expect.poll(() => isOnScreen(find('Try again'))).toBe(true);
    // Pressing the order must also start another attempt to load the code.
    await expect.poll(() => loadCount).toBeGreaterThan(loadCountBefore);

    canLoad = true;
    // This press only brings the field into view. The order goes out with the next press, after
    // the shopper could fill in the field.
    await pressOrder();
    await expect.poll(() => isOnScreen(field())).toBe(true);
    expect(host.sent()).toEqual([]);
    await userEvent.type(field() as Element, '7 Mill Lane');
    await pressOrder();
    await expect.poll(host.sent).toMatchObject([['/order', { street: '7 Mill Lane' }]]);
  },
);

test('an order scrolls to a field whose code is still loading, and is not sent', async () => {
  let finishLoading = () => {};
  const code = new Promise<DrawnComponent>((resolve) => {
    finishLoading = () => resolve(fields.inputText);
  });
  const host = await open('inputText', () => code, [street, order]);
  // Waits for the page to be drawn, as the next check would also pass on an empty page.
  await expect.poll(() => find('Order')).toBeTruthy();
  expect(isOnScreen(find('Try again'))).toBe(false);
  await press('Order');
  await expect.poll(() => isOnScreen(find('Try again'))).toBe(true);
  finishLoading();
  await expect.poll(() => isOnScreen(field())).toBe(true);
  // The earlier press isn't made up for once the code arrives: the order needs a new press.
  expect([find('Try again'), host.sent()]).toEqual([undefined, []]);
  await press('Order');
  await expect.poll(host.sent).toMatchObject([['/order', {}]]);
});
