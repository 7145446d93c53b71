import { afterEach, expect, test } from 'vitest';
import { type Control, controls } from '../../../tests/rowControls';
import { type Opened, openOnScreen } from '../testing';

let opened: Opened | undefined;
afterEach(() => opened?.close());

const find = (key: string) => document.querySelector<HTMLInputElement>(`[data-testid="${key}"]`);
const onChanged = { type: 'post', url: '/set' };
const reactions = [{ targetId: 'cart', path: 'count', expression: { operation: 'set', value: 1 } }];
/** Properties of a text that is bound to the page's state. */
const bound = (count: number) => ({
  context: { id: 'cart', contextData: [{ path: 'count', value: count }] },
  text: { value: '', reactivePath: 'count' },
});

/** Each component shows the number 0, and a tap changes it to 1. */
test.each<
  [type: string, parameters: (count: number) => object, press: string, readValue: () => string | null | undefined]
>([
  [
    'quantity',
    (initialValue) => ({ identifier: 'cola', initialValue, debounceMs: 0, onChanged }),
    'x_quantifier_plus',
    () => find('x_quantifier_input')?.value,
  ],
  [
    'radioGroup',
    (count) => ({
      ...{ formId: 'tip', groupValue: String(count), onChanged },
      radios: ['0', '1', '2'].map((value) => ({ key: `tip${value}`, value, label: value, selectedValue: '' })),
    }),
    'tip1',
    () => document.querySelector('[type=radio]:checked')?.closest('label')?.textContent,
  ],
  [
    'button',
    (count) => ({ ...bound(count), onTap: { ...onChanged, reactions } }),
    'x_button',
    () => find('x_button')?.textContent,
  ],
])(
  'a closed tray shows the latest value from the backend when it opens again: %s',
  async (type, parameters, press, readValue) => {
    opened = openOnScreen();
    const { host, element, run, closeTrays } = opened;
    const part = (count: number) => ({ type, key: 'x', parameters: { nodeId: 'part', ...parameters(count) } });
    const text = (parameters: object) => ({ type: 'text', parameters });
    const tray = { type: 'tray', parameters: { child: text({ text: 'Cart' }), content: part(0) } };
    const open = async () => {
      await expect.poll(() => element.querySelector('span')).not.toBe(null);
      element.querySelector('span')?.click();
      await expect.poll(readValue).toBeTruthy();
    };
    await host.answer('action:load_page', { render: { body: [tray, text(bound(0))] } });
    await open();
    find(press)?.click();
    await expect.poll(() => host.sent().length).toBe(1);
    closeTrays();
    await host.answer('/set', {});
    await expect.poll(readValue).toBeFalsy();
    run({ type: 'post', url: '/coupon' });
    await host.answer('/coupon', { partialUpdates: [{ targetNodeId: 'part', widget: part(2) }] });
    await open();
    await expect.poll(readValue).toBe('2');
  },
);

const controlsWithAction = Object.entries(controls).filter(([, { isLocal }]) => !isLocal);
const strip: Control = {
  values: ['1', '2'],
  node: (given, onChanged) => ({
    type: 'scrollableQuantifier',
    parameters: { minCount: 1, initialCount: Number(given), debounceMs: 0, onChanged },
  }),
  selector: '[role=spinbutton]',
  set: (numbers) => numbers.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp', bubbles: true })),
  read: (numbers) => numbers.ariaValueNow ?? '',
};

test.each([
  ...controlsWithAction.map(([name, control]) => ['doesn’t contain the value', name, control] as const),
  ...controlsWithAction.map(([name, control]) => ['was requested before the change', name, control] as const),
  ['was requested before the change', 'strip', strip] as const,
])(
  'a value set in a tray is kept when a response that %s replaces the closed tray: %s without a formId',
  async (...row) => {
    const [answer, , { values, node, selector, set, read }] = row;
    const isOlder = answer === 'was requested before the change';
    opened = openOnScreen();
    const { host, element, closeTrays } = opened;
    const text = (words: string) => ({ type: 'text', parameters: { text: words } });
    const column = (children: readonly object[]) => ({ type: 'column', parameters: { children } });
    const render = (title: string) => {
      const rows = ['rice', 'tea'].map((product) =>
        node(isOlder ? values[0] : undefined, { ...onChanged, parameters: { product } }),
      );
      const tray = { type: 'tray', parameters: { child: text('More'), content: column(rows) } };
      return { render: { body: [text(title), tray] } };
    };
    const control = (index: number) => document.querySelectorAll<HTMLElement>(selector)[index] as HTMLElement;
    const open = async () => {
      await expect.poll(() => element.textContent).toContain('More');
      [...element.querySelectorAll('span')].find(({ textContent }) => textContent === 'More')?.click();
      await expect.poll(() => control(1)).toBeTruthy();
    };
    const [none = '', value = ''] = values;
    await host.answer('action:load_page', render('First'));
    await open();
    if (isOlder) host.page.sendChangesAndReloadWhenVisible();
    set(control(1), value);
    control(1).blur();
    await expect.poll(() => host.sent().at(-1)).toMatchObject(['/set', { product: 'tea' }]);
    closeTrays();
    await host.answer('/set', {});
    await expect.poll(() => control(0)).toBeFalsy();
    if (!isOlder) host.page.sendChangesAndReloadWhenVisible();
    await host.answer('action:reload_page', render('Second'));
    await expect.poll(() => element.textContent).toContain('Second');
    await open();
    expect([read(control(0)), read(control(1))]).toEqual([none, value]);
  },
);

test('a value set in a nested tray is there without an animation when both trays open again', async () => {
  opened = openOnScreen();
  const { host, closeTrays } = opened;
  const tray = (key: string, content: object) => {
    const child = { type: 'text', parameters: { text: key } };
    return { type: 'tray', key, parameters: { child, content } };
  };
  const body = [tray('delivery', tray('more', { type: 'toggle', key: 'x', parameters: { label: 'Ring' } }))];
  await host.answer('action:load_page', { render: { body } });
  const ring = () => document.querySelector('[role=switch]');
  const open = async () => {
    for (const [key, next] of [
      ['delivery', () => find('more_gesture_detector')],
      ['more', ring],
    ] as const) {
      await expect.poll(() => find(`${key}_gesture_detector`)).toBeTruthy();
      find(`${key}_gesture_detector`)?.click();
      await expect.poll(next).toBeTruthy();
    }
  };
  await open();
  (ring() as HTMLElement).click();
  await expect.poll(() => ring()?.ariaChecked).toBe('true');
  closeTrays();
  await expect.poll(ring).toBe(null);
  await open();
  expect([ring()?.ariaChecked, ring()?.getAnimations({ subtree: true })]).toEqual(['true', []]);
});
