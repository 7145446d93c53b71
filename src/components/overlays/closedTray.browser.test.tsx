import { afterEach, expect, test } from 'vitest';
import { type Opened, openOnScreen } from '../testing';

let opened: Opened | undefined;
afterEach(() => opened?.close());

const find = (key: string) => document.querySelector<HTMLInputElement>(`[data-testid="${key}"]`);
const onChanged = { type: 'post', url: '/set' };
const reactions = [{ targetId: 'cart', path: 'count', expression: { operation: 'set', value: 1 } }];
/** They follow the page's state. */
const bound = (count: number) => ({
  context: { id: 'cart', contextData: [{ path: 'count', value: count }] },
  text: { value: '', reactivePath: 'count' },
});

/** What shows a number and lets the shopper make a 1 of it. */
test.each<[type: string, parameters: (count: number) => object, press: string, shown: () => string | null | undefined]>(
  [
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
  ],
)('what the backend has sent for a closed tray holds when that opens: %s', async (type, parameters, press, shown) => {
  opened = openOnScreen();
  const { host, element, run, closeTrays } = opened;
  const part = (count: number) => ({ type, key: 'x', parameters: { nodeId: 'part', ...parameters(count) } });
  const text = (parameters: object) => ({ type: 'text', parameters });
  const tray = { type: 'tray', parameters: { child: text({ text: 'Cart' }), content: part(0) } };
  const open = async () => {
    await expect.poll(() => element.querySelector('span')).not.toBe(null);
    element.querySelector('span')?.click();
    await expect.poll(shown).toBeTruthy();
  };
  await host.answer('action:load_page', { render: { body: [tray, text(bound(0))] } });
  await open();
  find(press)?.click();
  await expect.poll(() => host.sent().length).toBe(1);
  closeTrays();
  await host.answer('/set', {});
  await expect.poll(shown).toBeFalsy();
  run({ type: 'post', url: '/coupon' });
  await host.answer('/coupon', { partialUpdates: [{ targetNodeId: 'part', widget: part(2) }] });
  await open();
  await expect.poll(shown).toBe('2');
});
