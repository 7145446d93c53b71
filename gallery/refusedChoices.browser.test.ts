import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { advanceTime, openTestShopBehindNetwork } from '../src/app/testShop';
import { findAndParseChapter } from './chapters';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

const chapter = findAndParseChapter('forms');
const example = JSON.stringify(chapter?.examples['A day that can be full']);
const codes = chapter?.pieces.flatMap((piece) => ('code' in piece ? piece.code : [])) ?? [];
const refusal = JSON.stringify(JSON.parse(codes.find((code) => code.includes('chosenDay')) ?? ''));

const children = ['friday', 'saturday'].map((value) => ({
  ...{ type: 'option', key: value, parameters: { label: value, value } },
}));

/** The manual shows this example with radio buttons. The other rows contain the property names of other controls. */
test.each<[type: string, value: string, action: string, none: unknown, sent: unknown[], more?: object]>([
  ['radioGroup', 'groupValue', 'onChanged', '', ['saturday', '']],
  ['chip', 'selected', 'onTap', false, ['true', 'false'], { label: 'On Saturday' }],
  ['checkbox', 'initialValue', 'onChanged', false, ['true', 'false']],
  ['toggle', 'value', 'onChanged', false, ['true', 'false']],
  ['inputText', 'initialValue', 'onChanged', '', ['saturday', '']],
  ['singleSelectionDropdown', 'selectedIndex', 'onItemSelected', -1, ['saturday', undefined], { children }],
])(
  'after a refused order, the response from the manual resets the control, and the next order has its old value: %s',
  async (...row) => {
    const [type, value, action, none, sent, more] = row;
    const given = (document: string) => document.replaceAll('"value":""', `"value":${JSON.stringify(none)}`);
    const page = JSON.parse(given(example).replace('groupValue', value).replace('onChanged', action));
    const [control] = page.parameters.children;
    Object.assign(control, { type });
    Object.assign(control.parameters, more);
    // Without this parameter, a dropdown in a form doesn't run its action.
    control.parameters[action].parameters = { 'Galvor:sendEvent': 'true' };

    const ordered: unknown[] = [];
    const shop = await openTestShopBehindNetwork(async ({ path, parameters }) => {
      const body = [{ type: 'form', parameters: { children: [page] } }];
      if (path !== '/api/order') return { render: [{ type: 'page', body }] };
      // A toggle sends its state as "value", and all other controls send theirs as "day".
      ordered.push(type === 'toggle' ? parameters.value : parameters.day);
      return { status: 409, ...JSON.parse(given(refusal)) };
    });
    await advanceTime(1000);
    // Closes the dialog that asks for consent.
    shop.navigation.closeOverlays();
    await advanceTime(0);
    const controls = () => shop.all<HTMLInputElement>('input, button');
    const shown = () => controls().map((one) => [one.checked, one.value, one.ariaPressed, one.textContent]);
    const order = async () => {
      controls().at(-1)?.click();
      await advanceTime(1000);
    };
    const before = shown();
    const last = controls().at(-2);
    last?.focus();
    last?.click();
    if (type === 'inputText') document.execCommand('insertText', false, 'saturday');
    await advanceTime(1000);
    document.querySelector<HTMLElement>('[data-testid=saturday]')?.click();
    await advanceTime(1000);
    expect(shown()).not.toEqual(before);
    await order();
    expect(shown()).toEqual(before);
    await order();
    expect(ordered).toEqual(sent);
    shop.close();
  },
);
