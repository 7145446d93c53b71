/*
 * Draws amount pickers, prices, product lists and number strips in a browser, operates them like a
 * shopper, and compares the texts, positions and actions that result. Every test stores what it
 * draws in `drawn`, because `performSteps` looks up parts there and `afterEach` removes it. Timers
 * are fake at first, so a delay passes only when a step waits. Tests that scroll switch back to
 * real timers before drawing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drag } from '../../../tests/finger';
import { findCenteredPage } from '../scrolling/centerDistance';
import { type Drawn, drawNodes, drawPage } from '../testing';

let drawn: Drawn;
// Only these two functions are replaced, so promises and animation frames go on as usual while
// delays stand still.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => {
  vi.useRealTimers();
  drawn.remove();
});

/**
 * A tap on the part with this name, a typed number, or a wait in milliseconds. With `goesOn`, the shopper stays in the
 * field after typing.
 */
type Step =
  string | { readonly type: string; readonly into?: string; readonly goesOn?: true } | { readonly wait: number };

/**
 * Performs the steps one after the other and lets React draw after each, so a step acts on the
 * result of the one before. Parts are found by `x_` and their name, so the picker must have the
 * key `x`. A wait moves only the fake clock.
 */
async function performSteps(steps: readonly Step[]): Promise<void> {
  for (const step of steps) {
    if (typeof step === 'string') drawn.find(`x_${step}`).click();
    else if ('wait' in step) vi.advanceTimersByTime(step.wait);
    else {
      const field = drawn.find(`x_${step.into ?? 'quantifier'}_input`) as HTMLInputElement;
      // React remembers the last value set through the element itself and ignores input events
      // that bring no new one. The setter of the prototype bypasses this memory, so the typed text
      // counts as a change.
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, step.type);
      field.dispatchEvent(new Event('input', { bubbles: true }));
      // React listens to `focusout` for its `onBlur`, as the native `blur` event doesn't bubble.
      if (!step.goesOn) field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
    }
    // Wait until React has drawn the result.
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
/**
 * Each action has its own name as its URL, so the recorded runs tell which action ran.
 */
const actions = Object.fromEntries(names.map((name) => [name, { type: 'post', url: name }]));
const product = { ...actions, identifier: 'cola', hType: 'drink' };
const plus = 'quantifier_plus';
const minus = 'quantifier_minus';
const add = (type: string) => `quantity_quantifier_${type}`;

// Each row has the picker's type, its parameters, the steps and the expected runs. In the first
// row, two taps lead from 1 to 3. The 900 ms after them are too short for a request, so the third
// tap still joins it, and the 1000 ms after that tap bring a single run from 1 to 4.
test.each<[what: string, type: string, parameters: object, steps: readonly Step[], runs: readonly unknown[]]>([
  [
    'three taps in a row run onChanged once',
    'quantity',
    { initialValue: 1 },
    [plus, plus, { wait: 900 }, plus, { wait: 999 }, { wait: 1 }],
    [['onChanged', '4', { identifier: 'cola', type: 'drink', oldQuantity: '1', quantity: '4' }]],
  ],
  [
    'enableBlur runs onBlur instead of onChanged',
    'quantity',
    { enableBlur: true, debounceMs: 0 },
    [plus],
    [['onBlur', '1', { identifier: 'cola', type: 'drink', oldQuantity: '0', quantity: '1' }]],
  ],
  [
    'eventOnWarning runs onWarning on each change',
    'quantity',
    { initialValue: 1, warningValue: 2, warningMessage: 'Many', eventOnWarning: true },
    [plus, minus],
    [
      ['onWarning', 'Many', { warningMessage: 'Many' }],
      ['onWarning', '', { warningMessage: '' }],
    ],
  ],
  [
    'initialValidation runs onChanged once for the initial amount',
    'quantity',
    { initialValue: 3, initialValidation: true },
    [{ wait: 5000 }],
    [['onChanged', '3', { identifier: 'cola', type: 'drink', oldQuantity: '3', quantity: '3' }]],
  ],
  [
    'the button runs onAddPressed at once, and onChanged follows later',
    'quantityAdd',
    { initialValue: 1 },
    [add('plus'), 'upsert', 'upsert', { wait: 800 }],
    [
      ['onAddPressed', '2', { identifier: 'cola', type: 'drink', oldQuantity: '1', quantity: '2' }],
      ['onChanged', '2', { identifier: 'cola', type: 'drink', oldQuantity: '1', quantity: '2' }],
    ],
  ],
  [
    'a suggested amount is reduced to the largest one',
    'quantityAdd',
    { suggestedItems: [{ label: 'Six', value: 6 }] },
    ['skeleton_top_0', 'upsert'],
    [['onAddPressed', '5', { identifier: 'cola', type: 'drink', oldQuantity: '0', quantity: '5' }]],
  ],
  [
    'an initial amount above the largest one stays, and minus reduces it by 1',
    'quantityAdd',
    { initialValue: 8 },
    [{ wait: 5000 }, add('minus'), { wait: 800 }],
    [['onChanged', '7', { identifier: 'cola', type: 'drink', oldQuantity: '8', quantity: '7' }]],
  ],
  [
    'the button ignores taps while isLoading is true',
    'quantityAdd',
    { suggestValue: 2, isLoading: true },
    ['upsert'],
    [],
  ],
  [
    'with fewer crates, the shopper can return fewer bottles',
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
    'returned bottles are not reduced by the "1" during typing "12", but by a final "1"',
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
    'the buttons of a quantifier only run their actions',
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
  // The row's parameters come last, so they win over those of `product`.
  drawn = drawNodes([{ type, key: 'x', parameters: { ...product, ...parameters } }]);
  // In the row with crates, 2 crates of 12 allow all 20 bottles. One crate allows 12, so 20
  // becomes 12, and a tap on minus makes it 11. The button still reports 2 and 20 as the old
  // amounts, as it wasn't tapped before. In the row with typing, the unfinished "1" would allow
  // only 12 bottles, but the 100 stay until the shopper leaves the field. By then 12 crates allow
  // 144. The final "1" reduces them to 12.
  await performSteps(steps);
  // The whole list is compared, so an additional run or another order fails too. A row with an
  // empty list expects that nothing runs.
  expect(drawn.runs.map(({ action, event }) => [action.url, event.input, event.values])).toEqual(runs);
});

test('initialValidation does not run onChanged again when a new page has the picker in another place', async () => {
  const picker = { type: 'quantity', key: 'x', parameters: { ...product, initialValue: 3, initialValidation: true } };
  drawn = drawNodes([picker]);
  await performSteps([{ wait: 5000 }]);
  // Inside a column, the picker has another place in React's tree, so its component starts anew
  // without its old state. The second wait gives a repeated run the time to show up.
  drawn.redraw([{ type: 'column', parameters: { children: [picker] } }]);
  await performSteps([{ wait: 5000 }]);
  expect(drawn.runs.map(({ action }) => action.url)).toEqual(['onChanged']);
});

test('a warning does not move the buttons, and a tap in a picker does not open the card around it', async () => {
  const quantity = { ...product, warningValue: 1, warningMessage: 'They come in two deliveries, as they are heavy' };
  const child = { type: 'quantity', key: 'x', parameters: quantity };
  drawn = drawNodes([{ type: 'card', parameters: { child, onPressed: { type: 'navigation', url: '/cola' } } }]);
  const button = drawn.find('x_quantifier_plus');
  const { top } = button.getBoundingClientRect();
  // The status element must exist before there is a warning, as screen readers announce changes
  // inside an element they already know.
  const status = drawn.element.querySelector('[role="status"]');
  expect(status?.textContent).toBe('');
  await performSteps([plus]);
  expect(status?.textContent).toBe(quantity.warningMessage);
  expect(button.getBoundingClientRect().top).toBe(top);
  drawn.find('x_quantifier').click();
  // The tap on plus has changed the amount, but its `onChanged` is still waiting because the clock
  // stands still. A run found here would therefore come from the card.
  expect(drawn.runs).toEqual([]);
});

test.each([
  ['quantity', 'quantifier', false, ['', '', 'Many']],
  ['quantity', 'quantifier', true, ['Many', '', 'Many']],
  ['quantityAdd', 'quantity_quantifier', false, ['', '', 'Many']],
  ['quantityAdd', 'quantity_quantifier', true, ['Many', '', 'Many']],
])('a %s (%s) shows its warning after each change, and at first only if initialValidation is %s', async (...row) => {
  const [type, part, initialValidation, warnings] = row;
  // The initial amount 2 already reaches the warning value. Minus leads to 1 and hides the
  // warning, and plus leads back to 2 and shows it, whatever `initialValidation` says.
  const parameters = { initialValue: 2, warningValue: 2, warningMessage: 'Many', initialValidation };
  drawn = drawNodes([{ type, key: 'x', parameters }]);
  const seen = () => drawn.element.querySelector('[role="status"]')?.textContent;
  const all = [seen()];
  for (const button of ['minus', 'plus']) {
    await performSteps([`${part}_${button}`]);
    all.push(seen());
  }
  expect(all).toEqual(warnings);
});

const createPrice = (price: string) => ({ parameters: { price } });
const createRange = (start: number, end: number, price: string) => ({
  parameters: { start, end, price: createPrice(price) },
});
/**
 * The amount 0 shows the best price 3, and 12 is the first amount to show 4. The amount 30 is
 * outside both ranges and gets the default price 5, as does a price that has no product around it.
 */
const priceParameters = {
  defaultPrice: createPrice('5'),
  bestPrice: createPrice('3'),
  priceRange: [createRange(1, 11, '5'), createRange(12, 24, '4')],
};

test.each([
  ['the amount 0', { ...priceParameters }, { quantity: 0 }, '3'],
  ['the end of a range', priceParameters, { quantity: 11 }, '5'],
  ['the beginning of a range', priceParameters, { quantity: 12 }, '4'],
  ['an amount outside all ranges', priceParameters, { quantity: 30 }, '5'],
  ['any amount without ranges', { defaultPrice: createPrice('5') }, { quantity: 30 }, '5'],
  ['a price outside a productProvider', priceParameters, undefined, '5'],
])('finds the price for %s', (_, parameters, initialValues, shown) => {
  const price = { type: 'price', key: 'x', parameters };
  drawn = drawNodes([initialValues ? { type: 'productProvider', parameters: { initialValues, child: price } } : price]);
  expect(drawn.find('x_price').textContent).toBe(shown);
});

test('a page with a product list shows its points, limits the amounts and sends the list', async () => {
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
  // `performSteps` and `afterEach` work on `drawn`, so the page has to be stored there.
  drawn = page as unknown as Drawn;
  const seen = () => [drawn.find('total').textContent, drawn.find('send').textContent];
  expect(seen()).toEqual(['0', 'Choose']);
  // Each piece costs 500 of the 1500 points, so the fourth tap has no effect and the amount stays
  // 3.
  await performSteps([plus, plus, plus, plus]);
  expect(seen()).toEqual(['1500', 'Send']);
  drawn.find('send').click();
  await performSteps([]);
  // The waiting change of the cola has to reach the backend before the list that contains it. The
  // list's request has the list's own `type`, not the "none" from the parameters of the action,
  // and `from` isn't sent either.
  expect(drawn.runs.map(({ event }) => event.values)).toEqual([
    { identifier: 'cola', type: 'drink', oldQuantity: '0', quantity: '3' },
    { identifier: 'list', type: 'combo', itemIdentifiers: 'cola', cola: '3' },
  ]);
  // Lets timers run that are already due, before the button is read.
  await performSteps([{ wait: 0 }]);
  expect(seen()).toEqual(['1500', 'Sent']);
  await performSteps([minus]);
  expect(seen()).toEqual(['1000', 'Update']);
});

test.each([
  ['vertical', 0, -95],
  ['horizontal', -95, 0],
])('a swipe on a %s strip selects a number when scrolling ends', async (scrollDirection, right, down) => {
  // Scrolling takes real time, so the fake clock would be of no use here.
  vi.useRealTimers();
  const strip = { minCount: 1, initialCount: 4, maxCount: 200, styleOverrides: { scrollDirection, width: 92 } };
  drawn = drawNodes([{ type: 'scrollableQuantifier', key: 'x', parameters: { ...actions, ...strip } }]);
  const numbers = drawn.find('x_carousel_slider');
  const inTheMiddle = () => numbers.querySelector('[aria-current]')?.textContent;
  const changes = () => drawn.runs.map(({ event }) => event.values?.value);
  expect(inTheMiddle()).toBe('4');
  await drag(numbers, right, down);
  // The drag passes 5 on its way from 4 to 6, but only the number where scrolling ends may be
  // reported.
  await expect.poll(changes).toEqual(['6']);
  expect(inTheMiddle()).toBe('6');
  // Browsers limit the position to the end of the strip, so one call serves both directions.
  numbers.scrollTo(numbers.scrollWidth, numbers.scrollHeight);
  await expect.poll(changes).toEqual(['6', '200']);
});

test.each([
  ['an initial number above the largest one', [{ initialCount: 9, maxCount: 5 }], -40, '5'],
  ['an initial number below the smallest one', [{ initialCount: 0, minCount: 3 }], 40, '3'],
  ['more numbers than browsers can lay out', [{ initialCount: 200_000, maxCount: 300_000 }], -40, '99999'],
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
])(
  'a strip with %s shows the initial number, and runs onChanged only after scrolling',
  async (_, documents, way, next) => {
    vi.useRealTimers();
    drawn = drawNodes([]);
    // The strip is in a hidden part of the page, such as a closed section.
    drawn.element.hidden = true;
    for (const parameters of documents) {
      drawn.redraw([{ type: 'scrollableQuantifier', key: 'x', parameters: { ...actions, ...parameters } }]);
      // A hidden element has no layout and can't be scrolled. The strip therefore has to move to
      // its initial number when it becomes visible. Later documents are drawn while it is visible.
      drawn.element.hidden = false;
      await expect.poll(numberInTheMiddle).toBe(String(parameters.initialCount));
    }
    // Browsers send scroll events together with animation frames. Two frames let those of the
    // initial positioning arrive before the test scrolls, so that they aren't mixed up with its
    // own.
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    drawn.find('x_carousel_slider').scrollBy(0, way);
    // A run for an initial number would make this list longer. From 9 with a largest number of 5,
    // scrolling back leads straight to 5.
    await expect.poll(() => drawn.runs.map(({ event }) => event.values?.value)).toEqual([next]);
    await expect.poll(numberInTheMiddle).toBe(next);
  },
);

/** Returns the number that is visible in the middle, independently of the component's state. */
function numberInTheMiddle(): string | null | undefined {
  const { children } = drawn.find('x_carousel_slider');
  // The page found by measuring serves as an index, so each child of the strip must be exactly one
  // number.
  return children[findCenteredPage(drawn.find('x_carousel_slider')).page]?.textContent;
}

test('a strip of very many numbers only draws those around the middle', async () => {
  vi.useRealTimers();
  const strip = { minCount: 1, initialCount: 70_000, maxCount: 99_999, styleOverrides: { width: 92 } };
  drawn = drawNodes([{ type: 'scrollableQuantifier', key: 'x', parameters: { ...actions, ...strip } }]);
  const numbers = drawn.find('x_carousel_slider');
  expect([numberInTheMiddle(), numbers.childElementCount]).toEqual(['70000', 300]);
  // The numbers have the font of headings, but screen readers shouldn't jump from number to number.
  expect(numbers.querySelector('[role="heading"]')).toBeNull();
  // Scrolling stops at the last number that is drawn.
  numbers.scrollTo(numbers.scrollWidth, numbers.scrollHeight);
  // At first, the drawn numbers end at 70100, so scrolling can't get further. Once 70100 is
  // selected, the strip draws the numbers around it and ends at 70200.
  await expect.poll(() => drawn.runs.map(({ event }) => event.values?.value)).toEqual(['70100']);
  await expect.poll(numberInTheMiddle).toBe('70100');
  expect(numbers.lastElementChild?.textContent).toBe('70200');
});

test.each([
  ['beside', 390],
  ['below', 180],
])(
  'the button of a quantityAdd stays %s the number in a container of %i pixels when its text changes',
  async (where, width) => {
    drawn = drawNodes([{ type: 'quantityAdd', key: 'x', parameters: { initialValue: 2 } }], { width });
    const places = () => ['x_quantity_quantifier', 'x_upsert'].map((name) => drawn.find(name).getBoundingClientRect());
    // The first round sees the button without a text. The tap at its end changes the amount from 2
    // to 3, which brings the text "Update" for the second round.
    for (const text of ['', 'Update']) {
      const [number, button] = places();
      expect(drawn.find('x_upsert').textContent).toBe(text);
      expect((button?.top ?? 0) >= (number?.bottom ?? 0) ? 'below' : 'beside').toBe(where);
      await performSteps([add('plus')]);
    }
  },
);

test.each(['small', 'medium'])('a %s button has the same height as a quantity of that size', (size) => {
  const button = { type: 'button', key: 'button', parameters: { text: 'Add', size } };
  drawn = drawNodes([button, { type: 'quantity', key: 'x', parameters: { initialValue: 1, size } }]);
  // `offsetHeight` includes padding and border, and is rounded to whole pixels.
  expect(drawn.find('x').offsetHeight).toBe(drawn.find('button').offsetHeight);
});

test('screen readers announce the new amount after a tap on plus', async () => {
  drawn = drawNodes([{ type: 'quantity', key: 'x', parameters: { initialValue: 1 } }]);
  await performSteps([plus, plus, { wait: 200 }]);
  // The announcement is in an element directly inside the body, so searching `drawn.element`
  // wouldn't find it.
  expect(document.querySelector('body > [aria-live]')?.textContent).toBe('3');
});
