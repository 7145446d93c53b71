import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drag } from '../../../tests/finger';
import { findCenteredPage } from '../scrolling/centerDistance';
import { type Drawn, drawNodes, drawPage } from '../testing';

let drawn: Drawn;
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => {
  vi.useRealTimers();
  drawn.remove();
});

/** A tap on the part with this name, a number that is typed (and left, unless more is to come), or a wait in milliseconds. */
type Step =
  string | { readonly type: string; readonly into?: string; readonly goesOn?: true } | { readonly wait: number };

async function act(steps: readonly Step[]): Promise<void> {
  for (const step of steps) {
    if (typeof step === 'string') drawn.find(`x_${step}`).click();
    else if ('wait' in step) vi.advanceTimersByTime(step.wait);
    else {
      const field = drawn.find(`x_${step.into ?? 'quantifier'}_input`) as HTMLInputElement;
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, step.type);
      field.dispatchEvent(new Event('input', { bubbles: true }));
      if (!step.goesOn) field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
    }
    // React draws before the next tap.
    await undefined;
    await undefined;
  }
}

const names = [
  'onChanged',
  'onBlur',
  'onWarning',
  'onAddPressed',
  'onReturnableChanged',
  'onMinusPressed',
  'onPlusPressed',
];
const actions = Object.fromEntries(names.map((name) => [name, { type: 'post', url: name }]));
const product = { ...actions, identifier: 'cola', hType: 'drink' };
const plus = 'quantifier_plus';
const minus = 'quantifier_minus';
const add = (type: string) => `quantity_quantifier_${type}`;

test.each<[what: string, type: string, parameters: object, steps: readonly Step[], runs: readonly unknown[]]>([
  [
    'three taps are one change',
    'quantity',
    { initialValue: 1 },
    [plus, plus, { wait: 900 }, plus, { wait: 999 }, { wait: 1 }],
    [['onChanged', '4', { identifier: 'cola', type: 'drink', oldQuantity: '1', quantity: '4' }]],
  ],
  [
    'reports on blur only',
    'quantity',
    { enableBlur: true, debounceMs: 0 },
    [plus],
    [['onBlur', '1', { identifier: 'cola', type: 'drink', oldQuantity: '0', quantity: '1' }]],
  ],
  [
    'a warning that is an event',
    'quantity',
    { initialValue: 1, warningValue: 2, warningMessage: 'Many', eventOnWarning: true },
    [plus, minus],
    [
      ['onWarning', 'Many', { warningMessage: 'Many' }],
      ['onWarning', '', { warningMessage: '' }],
    ],
  ],
  [
    'an amount that the document wants to hear of, once',
    'quantity',
    { initialValue: 3, initialValidation: true },
    [{ wait: 5000 }],
    [['onChanged', '3', { identifier: 'cola', type: 'drink', oldQuantity: '3', quantity: '3' }]],
  ],
  [
    'the button puts the amount into the cart at once, the change is told later',
    'quantityAdd',
    { initialValue: 1 },
    [add('plus'), 'upsert', 'upsert', { wait: 800 }],
    [
      ['onAddPressed', '2', { identifier: 'cola', type: 'drink', oldQuantity: '1', quantity: '2' }],
      ['onChanged', '2', { identifier: 'cola', type: 'drink', oldQuantity: '1', quantity: '2' }],
    ],
  ],
  [
    'a suggested amount, cut to the largest',
    'quantityAdd',
    { suggestedItems: [{ label: 'Six', value: 6 }] },
    ['skeleton_top_0', 'upsert'],
    [['onAddPressed', '5', { identifier: 'cola', type: 'drink', oldQuantity: '0', quantity: '5' }]],
  ],
  [
    'more than the largest amount stays as it came, and a minus takes one away',
    'quantityAdd',
    { initialValue: 8 },
    [{ wait: 5000 }, add('minus'), { wait: 800 }],
    [['onChanged', '7', { identifier: 'cola', type: 'drink', oldQuantity: '8', quantity: '7' }]],
  ],
  ['no press while the last one is worked on', 'quantityAdd', { suggestValue: 2, isLoading: true }, ['upsert'], []],
  [
    'fewer crates take fewer bottles back, and bottles are never crates',
    'customQuantityAdd',
    { initialValue: 2, packSize: 12, initialReturnableQuantity: 20 },
    [add('minus'), { wait: 800 }, 'returnable_quantity_quantifier_minus', { wait: 800 }, 'upsert'],
    [
      [
        'onChanged',
        '1',
        {
          ...{ interactionMethod: 'minus', identifier: 'cola', type: 'drink', oldQuantity: '2', quantity: '1' },
          ...{ quantity_returnable: '12', oldQuantity_returnable: 'null' },
        },
      ],
      [
        'onReturnableChanged',
        '11',
        {
          ...{ interactionMethod: 'minus', identifier: 'cola', type: 'drink', oldQuantity: '1', quantity: '1' },
          ...{ quantity_returnable: '11', oldQuantity_returnable: '12' },
        },
      ],
      [
        'onAddPressed',
        '1',
        {
          ...{ identifier: 'cola', type: 'drink', oldQuantity: '2', quantity: '1' },
          ...{ quantity_returnable: '11', oldQuantity_returnable: '20' },
        },
      ],
    ],
  ],
  [
    'bottles that go back outlast the "1" of a typed "12", but not a "1" that stays',
    'customQuantityAdd',
    { initialValue: 10, packSize: 12, initialReturnableQuantity: 100 },
    [
      { type: '1', into: 'quantity_quantifier', goesOn: true },
      { type: '12', into: 'quantity_quantifier' },
      'upsert',
      { type: '1', into: 'quantity_quantifier' },
      'upsert',
    ],
    [
      [
        'onAddPressed',
        '12',
        {
          ...{ identifier: 'cola', type: 'drink', oldQuantity: '10', quantity: '12' },
          ...{ quantity_returnable: '100', oldQuantity_returnable: '100' },
        },
      ],
      [
        'onAddPressed',
        '1',
        {
          ...{ identifier: 'cola', type: 'drink', oldQuantity: '12', quantity: '1' },
          ...{ quantity_returnable: '12', oldQuantity_returnable: '100' },
        },
      ],
    ],
  ],
  [
    'a number by itself: the buttons only do what the document says',
    'quantifier',
    { value: 2, enableBlur: true },
    [plus, minus, { type: '12' }],
    [
      ['onPlusPressed', undefined, undefined],
      ['onMinusPressed', undefined, undefined],
      ['onChanged', '12', { value: '12' }],
      ['onBlur', '12', { value: '12' }],
    ],
  ],
])('%s', async (_, type, parameters, steps, runs) => {
  drawn = drawNodes([{ type, key: 'x', parameters: { ...product, ...parameters } }]);
  await act(steps);
  expect(drawn.runs.map(({ action, event }) => [action.url, event.input, event.values])).toEqual(runs);
});

test('a warning moves no button, and a tap in a picker reaches no card around it', async () => {
  const quantity = { ...product, warningValue: 1, warningMessage: 'They come in two deliveries, as they are heavy' };
  const child = { type: 'quantity', key: 'x', parameters: quantity };
  drawn = drawNodes([{ type: 'card', parameters: { child, onPressed: { type: 'navigation', url: '/cola' } } }]);
  const button = drawn.find('x_quantifier_plus');
  const { top } = button.getBoundingClientRect();
  const status = drawn.element.querySelector('[role="status"]');
  expect(status?.textContent).toBe('');
  await act([plus]);
  expect(status?.textContent).toBe(quantity.warningMessage);
  expect(button.getBoundingClientRect().top).toBe(top);
  drawn.find('x_quantifier').click();
  expect(drawn.runs).toEqual([]);
});

test.each([
  ['quantity', 'quantifier', false, ['', '', 'Many']],
  ['quantity', 'quantifier', true, ['Many', '', 'Many']],
  ['quantityAdd', 'quantity_quantifier', false, ['', '', 'Many']],
  ['quantityAdd', 'quantity_quantifier', true, ['Many', '', 'Many']],
])('the warning of a %s (%s) follows each change, and comes with the page only if that says so: %s', async (...row) => {
  const [type, part, initialValidation, warnings] = row;
  const parameters = { initialValue: 2, warningValue: 2, warningMessage: 'Many', initialValidation };
  drawn = drawNodes([{ type, key: 'x', parameters }]);
  const seen = () => drawn.element.querySelector('[role="status"]')?.textContent;
  const all = [seen()];
  for (const button of ['minus', 'plus']) {
    await act([`${part}_${button}`]);
    all.push(seen());
  }
  expect(all).toEqual(warnings);
});

const value = (price: string) => ({ parameters: { price } });
const tier = (start: number, end: number, price: string) => ({ parameters: { start, end, price: value(price) } });
const prices = { defaultPrice: value('5'), bestPrice: value('3'), priceRange: [tier(1, 11, '5'), tier(12, 24, '4')] };

test.each([
  ['none', { ...prices }, { quantity: 0 }, '3'],
  ['the last one of a tier', prices, { quantity: 11 }, '5'],
  ['the first one of a tier', prices, { quantity: 12 }, '4'],
  ['more than any tier has', prices, { quantity: 30 }, '5'],
  ['any amount without tiers', { defaultPrice: value('5') }, { quantity: 30 }, '5'],
  ['no product', prices, undefined, '5'],
])('the price for %s', (_, parameters, initialValues, shown) => {
  const price = { type: 'price', key: 'x', parameters };
  drawn = drawNodes([initialValues ? { type: 'productProvider', parameters: { initialValues, child: price } } : price]);
  expect(drawn.find('x_price').textContent).toBe(shown);
});

test('a page’s own list: its pickers, totals and the button that sends it', async () => {
  const rule = { field: 'points', replace: 'points', provider: 'productsProvider', widgetAttribute: 'text' };
  const face = (text: string) => ({ type: 'text', parameters: { text } });
  const states = { enabled: face('Send'), disabled: face('Choose'), update: face('Update'), pressed: face('Sent') };
  const page = drawPage({
    type: 'page',
    productsProviderData: { identifier: 'list', type: 'combo', enablePoints: true, maxPoints: 1500 },
    body: [
      { type: 'textViewTemplate', key: 'total', parameters: { text: '{{points}}', provideValues: [rule] } },
      {
        type: 'productProvider',
        parameters: { initialValues: { points: 500 }, child: { type: 'quantity', key: 'x', parameters: product } },
      },
      {
        type: 'productsActionDispatcher',
        key: 'send',
        parameters: { ...states, action: { type: 'post', url: 'send', parameters: { from: 'page', type: 'none' } } },
      },
    ],
  });
  drawn = page as unknown as Drawn;
  const seen = () => [drawn.find('total').textContent, drawn.find('send').textContent];
  expect(seen()).toEqual(['0', 'Choose']);
  await act([plus, plus, plus, plus]);
  expect(seen()).toEqual(['1500', 'Send']);
  drawn.find('send').click();
  await act([]);
  expect(drawn.runs.map(({ event }) => event.values)).toEqual([
    { identifier: 'cola', type: 'drink', oldQuantity: '0', quantity: '3' },
    { identifier: 'list', type: 'combo', itemIdentifiers: 'cola', cola: '3' },
  ]);
  await act([{ wait: 0 }]);
  expect(seen()).toEqual(['1500', 'Sent']);
  await act([minus]);
  expect(seen()).toEqual(['1000', 'Update']);
});

test.each([
  ['vertical', 0, -95],
  ['horizontal', -95, 0],
])('a finger scrolls a %s strip to a number, which is chosen once it rests', async (scrollDirection, right, down) => {
  vi.useRealTimers();
  const strip = { minCount: 1, initialCount: 4, maxCount: 200, styleOverrides: { scrollDirection, width: 92 } };
  drawn = drawNodes([{ type: 'scrollableQuantifier', key: 'x', parameters: { ...actions, ...strip } }]);
  const numbers = drawn.find('x_carousel_slider');
  const inTheMiddle = () => numbers.querySelector('[aria-current]')?.textContent;
  const told = () => drawn.runs.map(({ event }) => event.values?.value);
  expect(inTheMiddle()).toBe('4');
  await drag(numbers, right, down);
  await expect.poll(told).toEqual(['6']);
  expect(inTheMiddle()).toBe('6');
  numbers.scrollTo(numbers.scrollWidth, numbers.scrollHeight);
  await expect.poll(told).toEqual(['6', '200']);
});

test.each([
  ['more than can be chosen', [{ initialCount: 9, maxCount: 5 }], -40, '5'],
  ['less than can be chosen', [{ initialCount: 0, minCount: 3 }], 40, '3'],
  ['more than a strip can hold', [{ initialCount: 200_000, maxCount: 300_000 }], -40, '99999'],
  [
    'other numbers in the next document',
    [
      { initialCount: 4, minCount: 1 },
      { initialCount: 2, maxCount: 6 },
    ],
    -40,
    '1',
  ],
  ['a lower limit in the next document', [{ initialCount: 9 }, { initialCount: 9, maxCount: 5 }], -40, '5'],
])('a strip with %s shows what there is, and tells nothing before it is moved', async (_, documents, way, next) => {
  vi.useRealTimers();
  drawn = drawNodes([]);
  // As in a part of the page that nobody has opened yet.
  drawn.element.hidden = true;
  for (const parameters of documents) {
    drawn.redraw([{ type: 'scrollableQuantifier', key: 'x', parameters: { ...actions, ...parameters } }]);
    drawn.element.hidden = false;
    await expect.poll(numberInTheMiddle).toBe(String(parameters.initialCount));
  }
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  drawn.find('x_carousel_slider').scrollBy(0, way);
  await expect.poll(() => drawn.runs.map(({ event }) => event.values?.value)).toEqual([next]);
  await expect.poll(numberInTheMiddle).toBe(next);
});

/** Where the eye is, whatever the strip believes. */
function numberInTheMiddle(): string | null | undefined {
  const { children } = drawn.find('x_carousel_slider');
  return children[findCenteredPage(drawn.find('x_carousel_slider')).page]?.textContent;
}

test('a strip of very many numbers draws those around the middle', async () => {
  vi.useRealTimers();
  const strip = { minCount: 1, initialCount: 70_000, maxCount: 99_999, styleOverrides: { width: 92 } };
  drawn = drawNodes([{ type: 'scrollableQuantifier', key: 'x', parameters: { ...actions, ...strip } }]);
  const numbers = drawn.find('x_carousel_slider');
  expect([numberInTheMiddle(), numbers.childElementCount]).toEqual(['70000', 300]);
  // They have the font of headings, and whoever goes from heading to heading by ear would hear them all.
  expect(numbers.querySelector('[role="heading"]')).toBeNull();
  // However far a finger flings it, it stops at one that is drawn.
  numbers.scrollTo(numbers.scrollWidth, numbers.scrollHeight);
  await expect.poll(() => drawn.runs.map(({ event }) => event.values?.value)).toEqual(['70100']);
  await expect.poll(numberInTheMiddle).toBe('70100');
  expect(numbers.lastElementChild?.textContent).toBe('70200');
});

test.each([
  ['beside', 390],
  ['below', 180],
])('the button that adds stands %s the number on %i pixels, also when it says something else', async (where, width) => {
  drawn = drawNodes([{ type: 'quantityAdd', key: 'x', parameters: { initialValue: 2 } }], { width });
  const places = () => ['x_quantity_quantifier', 'x_upsert'].map((name) => drawn.find(name).getBoundingClientRect());
  for (const text of ['', 'Update']) {
    const [number, button] = places();
    expect(drawn.find('x_upsert').textContent).toBe(text);
    expect((button?.top ?? 0) >= (number?.bottom ?? 0) ? 'below' : 'beside').toBe(where);
    await act([add('plus')]);
  }
});

test.each(['small', 'medium'])('a %s button and the counter that takes its place are equally high', (size) => {
  const button = { type: 'button', key: 'button', parameters: { text: 'Add', size } };
  drawn = drawNodes([button, { type: 'quantity', key: 'x', parameters: { initialValue: 1, size } }]);
  expect(drawn.find('x').offsetHeight).toBe(drawn.find('button').offsetHeight);
});

test('whoever listens hears the amount that a button leads to', async () => {
  drawn = drawNodes([{ type: 'quantity', key: 'x', parameters: { initialValue: 1 } }]);
  await act([plus, plus, { wait: 200 }]);
  expect(document.querySelector('body > [aria-live]')?.textContent).toBe('3');
});
