import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drag } from '../../../tests/finger';
import { ExpressionBinding } from '../../engine/actions/records';
import type { ActionResult } from '../../engine/actions/response';
import { delay, reactionTimeMs } from '../../platform/timeLimits';
import { type Drawn, drawNodes, type Opened, openOnScreen } from '../testing';

let drawn: Drawn | undefined;
let opened: Opened | undefined;
afterEach(() => {
  drawn?.remove();
  opened?.close();
});

const post = (url: string) => ({ type: 'post', url });
const node = (type: string, parameters: object, key = 'x') => ({ type, key, parameters });

/** Finds an element on the whole screen. Trays are outside of the component that opens them. */
function find(testId: string): HTMLElement {
  const found = document.querySelector<HTMLElement>(`[data-testid="${testId}"]`);
  if (!found) throw new Error(`There is no "${testId}".`);
  return found;
}

/**
 * Taps an element, even a disabled one, as fingers do. It waits until a tray has opened, because the browser would
 * scroll to an element that still moves.
 */
const press = async (testId: string) => {
  const motions = document.getAnimations().filter((motion) => motion instanceof CSSTransition);
  await Promise.allSettled(motions.map(({ finished }) => finished));
  await userEvent.click(find(testId), { force: find(testId).querySelector(':disabled') !== null });
};

/** The actions that have run, as `/url input {values}`. */
const runActions = () =>
  drawn?.runs.map(({ action, event }) => `${action.url} ${event.input} ${JSON.stringify(event.values)}`);

const radios = ['a', 'b'].map((value) => ({
  ...{ key: value, value, label: value, selectedValue: '', onChanged: post('/own') },
}));
const options = ['a', 'b', 'c'].map((value) => node('option', { label: value.toUpperCase(), value }, value));
const frames = ['a', 'b'].map((value) => node('optionSelect', { value, formId: 'f', onTap: post('/tap') }, value));
const onChanged = post('/change');

test.each<[type: string, parameters: object, presses: string[], actions: string[]]>([
  [
    'checkbox',
    { text: 'Yes', formId: 'f', onChanged, onChecked: post('/on'), onUnchecked: post('/off') },
    ['x_label', 'x'],
    ['/change true {"f":"true"}', '/on true {}', '/change false {"f":"false"}', '/off false {}'],
  ],
  [
    'checkbox',
    { text: 'All', formId: 'f', tristate: true, initialValue: true, onChanged, onUnchecked: post('/off') },
    ['x', 'x'],
    ['/change false {"f":"null"}', '/change false {"f":"false"}', '/off false {}'],
  ],
  ['checkbox', { text: 'No', enabled: false, onChanged }, ['x'], []],
  [
    'toggle',
    { label: 'Yes', onChanged, onTrue: post('/on'), onFalse: post('/off') },
    ['x', 'x_switch'],
    [
      '/change true {"value":"true"}',
      '/on true {"value":"true"}',
      '/change false {"value":"false"}',
      '/off false {"value":"false"}',
    ],
  ],
  [
    'radioGroup',
    { radios, groupValue: 'a', formId: 'f', onChanged },
    ['b', 'b'],
    [1, 2].flatMap(() => ['/own b {"f":"b","value":"b"}', '/change b {"f":"b"}']),
  ],
  ['chip', { label: 'Vegan', formId: 'f', onTap: onChanged }, ['x'], ['/change true {"f":"true"}']],
  [
    'segmentedControls',
    { items: ['Day', 'Week'], initialSelection: 'right', onChanged },
    ['x_item_1', 'x_item_0'],
    ['/change Day {"selectedItem":"Day"}'],
  ],
  [
    'singleSelectionDropdown',
    { children: options, formId: 'f', onItemSelected: onChanged, onBottomSheetClose: post('/close') },
    ['x_text_form_field', 'c'],
    ['/change 2 {"f":"[c]","Galvor:index":"2"}', '/close undefined undefined'],
  ],
  [
    'multipleSelectionDropdown',
    { children: options, formId: 'f', selectedIndexes: [2, 7], onItemsSelected: onChanged },
    ['x_text_form_field', 'x_option_0', 'x_option_2'],
    ['/change [2,0] {"f":"[c, a]","Galvor:index":"[2, 0]"}', '/change [0] {"f":"[a]","Galvor:index":"[0]"}'],
  ],
  ['optionSelectGroup', { children: frames, selectedValue: 'a' }, ['b'], ['/tap b {"f":"b","value":"b"}']],
  [
    'optionSelect',
    { variant: 'multiple', kind: 'positive', value: true, formId: 'f', onTap: onChanged },
    ['x', 'x'],
    ['/change false {"f":"false","value":"false"}', '/change true {"f":"true","value":"true"}'],
  ],
  [
    'rating',
    {
      ...{ formId: 'f', lowRatingThreshold: 2, highRatingThreshold: 2, minRating: 2, onChanged },
      ...{ lowRatingCallback: post('/low'), highRatingCallback: post('/high'), unselectedCallback: post('/none') },
    },
    [1, 2, 4, 4].map((stars) => `x_rating_bar_rating_${stars}`),
    [...['/change 2 {"f":"2"}', '/low 2 {"f":"2"}', '/change 4 {"f":"4"}', '/high 4 {"f":"4"}'], '/none 4 {"f":"0"}'],
  ],
  [
    'slider',
    { range: 5, steps: 2, onChanged },
    ['x_plus_button', 'x_plus_button', 'x_minus_button'],
    ['/change 2.5 {"value":"2.5"}', '/change 5.0 {"value":"5.0"}', '/change 2.5 {"value":"2.5"}'],
  ],
  [
    'slider',
    { range: 2, steps: 20, onChanged },
    ['x_plus_button', 'x_plus_button', 'x_plus_button'],
    ['/change 0.1 {"value":"0.1"}', '/change 0.2 {"value":"0.2"}', '/change 0.3 {"value":"0.3"}'],
  ],
  [
    'selectPoc',
    {
      children: ['a', 'b'].map((id) => node('poc', { id, poc: id, key: id, skeleton: 'box' })),
      action: onChanged,
    },
    ['x', 'b'],
    ['/change undefined {"pocId":"b","index_poc":"1","skeleton":"box"}'],
  ],
])('a %s with %o runs its actions with the selected values', async (type, parameters, presses, expected) => {
  drawn = drawNodes([node(type, parameters)]);
  for (const testId of presses) await press(testId);
  await expect.poll(runActions).toEqual(expected);
  expect(drawn.problems).toEqual([]);
});

/** What the controls on the screen show: 1 for a checked input, the value of a slider, and the texts of buttons. */
function chosen(): string {
  const inputs = [...document.querySelectorAll<HTMLInputElement>('input')].map((input) =>
    input.type === 'range' ? input.value : Number(input.checked),
  );
  const buttons = [...document.querySelectorAll('button')].map((button) => button.ariaPressed ?? button.textContent);
  return [...inputs, ...buttons].join(' ');
}

const other = (value: string) => ({ ...radios[0], key: value, value, label: value });
const range = (start: number) => ({ initialValue: { start, end: 4 }, max: 4, steps: 4, onChanged });

test.each<[type: string, parameters: object, press: string, after: string, newer: object, then: string]>([
  ['checkbox', { text: 'Yes', initialValue: true }, 'x', '0', { initialValue: false }, '0'],
  ['toggle', { value: true }, 'x', '0', { value: false }, '0'],
  ['radioGroup', { radios: [other('a'), other('b')] }, 'b', '0 1', { groupValue: 'a' }, '1 0'],
  ['chip', { label: 'Vegan', selected: true }, 'x', 'false', { selected: false }, 'false'],
  ['segmentedControls', { items: ['a', 'b', 'c'] }, 'x_item_1', '0 1 0', { initialSelection: 'right' }, '0 0 1'],
  ['singleSelectionDropdown', { children: options }, 'c', 'C', { selectedIndex: 1 }, 'B'],
  ['multipleSelectionDropdown', { children: options }, 'x_option_1', 'B', { selectedIndexes: [2, 0] }, 'C, A'],
  ['optionSelectGroup', { children: frames }, 'b', '0 1', { selectedValue: 'a' }, '1 0'],
  ['rating', { itemCount: 3 }, 'x_rating_bar_rating_2', '0 1 0', { rating: 3 }, '0 0 1'],
  ['slider', { range: 4, steps: 4, onChanged }, 'x_plus_button', '1  ', {}, '1  '],
])('the selection in a %s stays until the backend sends another value', async (...row) => {
  const [type, parameters, index, after, newer, then] = row;
  const page = (more: object, beside: object[] = []) => [...beside, node(type, { ...parameters, ...more })];
  drawn = drawNodes(page({}));
  const isInTray = type.endsWith('Dropdown');
  if (isInTray) await press('x_text_form_field');
  await press(index);
  const closed = () => (isInTray ? find('x_text_form_field').textContent : chosen());
  await expect.poll(closed).toBe(after);
  drawn.redraw(page({}, [node('text', { text: 'New' }, 'new')]));
  expect(closed()).toBe(after);
  drawn.redraw([]);
  drawn.redraw(page({}));
  expect(closed()).toBe(after);
  drawn.redraw(page(newer));
  expect(closed()).toBe(then);
});

const selectedInState = { value: 'a', reactivePath: 'selected' };
const context = { id: 'own', contextData: [] };

test.each([
  ['radioGroup', { radios: [other('a'), other('b')], groupValue: selectedInState, context }],
  ['optionSelectGroup', { children: frames, selectedValue: selectedInState, context }],
])('a %s follows the page’s state, also after the shopper has selected another option', async (type, parameters) => {
  drawn = drawNodes([node(type, parameters)]);
  const setInState = (value: string) => drawn?.states.findOrCreateDeclaredState('own')?.set('selected', value);
  expect(chosen()).toBe('1 0');
  setInState('b');
  await expect.poll(chosen).toBe('0 1');
  await press('a');
  await expect.poll(chosen).toBe('1 0');
  setInState('none');
  await expect.poll(chosen).toBe('0 0');
});

test.each(['singleSelectionDropdown', 'multipleSelectionDropdown'])(
  'a %s keeps the selected option when its position in the list changes',
  async (type) => {
    drawn = drawNodes([node(type, { children: options })]);
    await press('x_text_form_field');
    await press(type.startsWith('single') ? 'b' : 'x_option_1');
    const closed = () => find('x_text_form_field').textContent;
    await expect.poll(closed).toBe('B');
    drawn.redraw([node(type, { children: options.slice(1) })]);
    expect(closed()).toBe('B');
    drawn.redraw([node(type, { children: [options[0], options[2]], placeholderButtonText: 'Choose' })]);
    expect(closed()).toBe('Choose');
  },
);

test.each<[type: string, press: string[], parameters: (isOffered: (option: { key: string }) => boolean) => object]>([
  ['radioGroup', ['b'], (isOffered) => ({ radios: radios.filter(isOffered) })],
  ['optionSelectGroup', ['b_gesture_detector'], (isOffered) => ({ children: frames.filter(isOffered) })],
  ['singleSelectionDropdown', ['x', 'b'], (isOffered) => ({ children: options.filter(isOffered) })],
])('a selected option that the backend has removed from a %s is not sent', async (type, presses, parameters) => {
  const draw = (gone?: string) => [node(type, { formId: 'f', ...parameters(({ key }) => key !== gone) })];
  drawn = drawNodes(draw());
  for (const key of presses) await press(key);
  const sent = () => drawn?.inputValues.getActionValueOrElseInputValue('f') ?? '';
  expect(sent()).toContain('b');
  drawn.redraw(draw('b'));
  expect(sent()).toBe('');
});

test('the selected option of a long group is sent even if it is not drawn yet', async () => {
  const slots = Array.from({ length: 40 }, (_, index) => node('slot', { value: index, formId: 'slot' }, `at ${index}`));
  const page = [node('optionSelectGroup', { children: slots })];
  drawn = drawNodes(page);
  const count = () => drawn?.element.querySelectorAll('input').length;
  const scrollFurther = () => {
    drawn?.element.querySelector('template')?.previousElementSibling?.scrollIntoView();
    return count();
  };
  await expect.poll(scrollFurther).toBe(40);
  await press('at 39_gesture_detector');
  drawn.redraw([]);
  drawn.redraw(page);
  expect([count(), drawn.inputValues.getActionValueOrElseInputValue('slot')]).toEqual([32, '39']);
});

test('of the options outside a group, one can be selected for each "formId"', async () => {
  const createOption = (key: string, formId: string) => node('optionSelect', { value: key, formId }, key);
  drawn = drawNodes([
    createOption('a', 'size'),
    createOption('b', 'size'),
    createOption('c', 'colour'),
    createOption('d', ''),
    createOption('e', ''),
  ]);
  for (const key of ['a', 'b', 'c', 'd', 'e']) await press(key);
  expect(chosen()).toBe('0 1 1 1 1');
});

test('when the backend refuses an option, the previous one is selected again, on the screen and in requests', async () => {
  opened = openOnScreen();
  const { host, run } = opened;
  const createOption = (value: string) =>
    node('optionSelect', { value, formId: 'pay', selectedValue: 'cash', onTap: post('/pay') }, value);
  const widget = () => node('column', { nodeId: 'ways', children: ['cash', 'card'].map(createOption) }, 'ways');
  await host.answer('action:load_page', { render: { body: [widget()] } });
  await expect.poll(chosen).toBe('1 0');
  await press('card');
  await expect.poll(chosen).toBe('0 1');
  await host.answer('/pay', { partialUpdates: [{ targetNodeId: 'ways', widget: widget() }] });
  await expect.poll(chosen).toBe('1 0');
  // An order that is pressed earlier is held back, because the shopper can't have read the option yet.
  await delay(reactionTimeMs);
  run(post('/order'));
  expect(host.sent()).toMatchObject([['/order', { pay: 'cash' }]]);
});

test('a selected option shows its icon unless the option is disabled, even if a button inside is not', () => {
  const buttons = [true, false].map((enabled) => node('button', { text: 'More', enabled, onTap: post('/more') }));
  const chosen = { value: 'a', selectedValue: 'a', kind: 'positive' };
  const option = (child: object, enabled: boolean) => node('optionSelect', { ...chosen, child, enabled }, `${enabled}`);
  for (const button of buttons) {
    drawn?.remove();
    drawn = drawNodes([option(button, true), option(button, false)]);
    expect(getComputedStyle(drawn.find('true_option_select_positive')).visibility).toBe('visible');
    expect(getComputedStyle(drawn.find('false_option_select_positive')).visibility).toBe('hidden');
  }
});

test('a range slider runs its action after the last change, and its ends neither pass each other nor leave the line', async () => {
  drawn = drawNodes([node('rangeSlider', { ...range(1), formId: 'f', styleOverrides: { debounceDurationMs: 50 } })]);
  const [from, to] = drawn.element.querySelectorAll('input');
  await userEvent.fill(to as Element, '3');
  await userEvent.fill(from as Element, '9');
  await userEvent.keyboard('{Enter}');
  expect([from?.value, to?.value]).toEqual(['3', '3']);
  await expect.poll(() => runActions()?.at(-1)).toBe('/change {"start":3.0,"end":3.0} {"f":"{start: 3.0, end: 3.0}"}');
  const [, , first] = drawn.element.querySelectorAll('input');
  first?.focus();
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}');
  expect([from?.value, to?.value]).toEqual(['1', '3']);
  await userEvent.click(find('x_slider'), { position: { x: 388, y: 22 } });
  expect([from?.value, to?.value]).toEqual(['1', '4']);
});

test('a form sends the selected values with the changes of the same tap, and asks for a missing value', async () => {
  const state = { id: 'page', contextData: [{ path: 'cold', value: true }] };
  const bound = { value: false, reactivePath: 'cold' };
  const clear = { targetId: 'page', path: 'cold', expression: { operation: 'set', value: false } };
  const setInState = { children: options, formId: 'time', onItemSelected: post('/never') };
  opened = openOnScreen();
  const { host, element } = opened;
  const children = [
    node('checkbox', { text: 'Cold', formId: 'cold', initialValue: bound, context: state }, 'cold'),
    node('checkbox', { text: 'Over 18', formId: 'age', requireText: 'Needed' }, 'age'),
    node('checkbox', { text: 'Off', formId: 'off', enabled: false }, 'off'),
    node('singleSelectionDropdown', { children: options, formId: 'zone', selectedIndex: 0, enabled: false }, 'zone'),
    node('singleSelectionDropdown', { ...setInState, selectedIndex: 1 }, 'time'),
    node('button', { text: 'Send', onTap: { ...post('/send'), reactions: [clear] } }, 'send'),
  ];
  const render = { body: [{ type: 'form', parameters: { children } }] };
  await host.answer('action:load_page', { render });
  await expect.poll(() => element.querySelector('[data-testid=send_button]')).toBeTruthy();
  await press('send_button');
  await expect.poll(() => element.textContent).toContain('Needed');
  expect(document.activeElement).toBe(find('age_checkbox'));
  await host.answer('/send', {});
  await press('age');
  await press('send_button');
  const [[, sent] = []] = host.sent();
  expect(sent).toMatchObject({ age: 'true', cold: 'false', zone: 'a', time: 'b', 'Galvor:index': '1' });
  expect(sent).not.toHaveProperty('off');
});

test('a tap right after the page has opened sends all values of a long form', async () => {
  opened = openOnScreen();
  const { host, element } = opened;
  const boxes = Array.from({ length: 100 }, (_, at) =>
    node('checkbox', { initialValue: true, formId: `${at}` }, `${at}`),
  );
  const body = [
    node('button', { text: 'Send', onTap: post('/send') }, 'send'),
    node('form', { children: boxes }, 'form'),
  ];
  await host.answer('action:load_page', { render: { body } });
  await expect.poll(() => element.querySelector('[data-testid=send_button]')).toBeTruthy();
  find('send_button').click();
  expect(host.sent()).toMatchObject([['/send', Object.fromEntries(boxes.map(({ key }) => [key, 'true']))]]);
});

const soldOut = { targetId: 'page', path: 'fault', expression: { operation: 'set', value: 'Sold out' } };
test.each<[by: string, errorText: unknown, again: (widget: ReturnType<typeof node>) => Partial<ActionResult>]>([
  ['a new document', 'Sold out', (widget) => ({ partialUpdates: [{ targetNodeId: 'size', widget }] })],
  ['the page’s state', { value: '', reactivePath: 'fault' }, () => ({ reactions: [ExpressionBinding.read(soldOut)] })],
])(
  'a dropdown without a required value does not stop the form, and an error message that %s repeats is shown again',
  async (_, errorText, again) => {
    opened = openOnScreen();
    const { host, element } = opened;
    const context = { id: 'page', contextData: [{ path: 'fault', value: 'Sold out' }] };
    const refused = () =>
      node('singleSelectionDropdown', { nodeId: 'size', children: options, errorText, context }, 'size');
    const children = [
      node('chip', { label: 'Vegan', formId: 'vegan', selected: true }, 'chip'),
      node('singleSelectionDropdown', { children: options, formId: 'time', required: true }, 'time'),
      refused(),
      node('button', { text: 'Send', onTap: post('/send') }, 'send'),
    ];
    await host.answer('action:load_page', { render: { body: [{ type: 'form', parameters: { children } }] } });
    await expect.poll(() => element.querySelector('[data-testid=send_button]')).toBeTruthy();
    await press('send_button');
    expect(host.sent()).toMatchObject([['/send', { vegan: 'true' }]]);
    await expect.poll(() => find('time_text_form_field').ariaInvalid).toBe('true');
    // The backend's error message disappears once the shopper has opened the list of options.
    await press('size_text_form_field');
    await press('b');
    await expect.poll(() => find('size').textContent).toBe('B');
    await host.answer('/send', again(refused()));
    await expect.poll(() => find('size').textContent).toBe('Sold outB');
  },
);

test('a tap on "Apply" right after a range was moved sends the new range, after the action of the slider', async () => {
  opened = openOnScreen();
  const { host, element } = opened;
  const get = (url: string) => ({ type: 'get', url });
  const body = [
    node('rangeSlider', { ...range(1), formId: 'price', onChanged: get('/count') }),
    node('button', { text: 'Apply', onTap: get('/apply') }, 'apply'),
  ];
  await host.answer('action:load_page', { render: { body } });
  await expect.poll(() => element.querySelector('input[type=range]')).toBeTruthy();
  element.querySelector<HTMLElement>('input[type=range]')?.focus();
  await userEvent.keyboard('{ArrowRight}');
  find('apply_button').click();
  const price = '{start: 2.0, end: 4.0}';
  await expect.poll(host.sent).toMatchObject([
    ['/count', { price }],
    ['/apply', { price }],
  ]);
});

test('a tap on a control inside an option does not select the option', async () => {
  const details = node(
    'inkWell',
    { action: post('/details'), child: node('text', { text: 'Details' }, 'details') },
    'more',
  );
  const child = node('column', { children: [node('text', { text: 'Cash' }, 'cash'), details] }, 'all');
  drawn = drawNodes([node('optionSelect', { value: 'cash', formId: 'pay', onTap: post('/tap'), child })]);
  await press('details');
  expect([chosen().slice(0, 1), ...(runActions() ?? [])]).toEqual(['0', '/details undefined undefined']);
  await press('cash');
  expect([chosen().slice(0, 1), runActions()?.length]).toEqual(['1', 2]);
});

test('the style overrides of a dropdown also apply to its label', () => {
  const red = 'qx-color-semantic-error-text';
  const styleOverrides = { labelPaddingBottom: 30, errorColor: 'qx-color-neutral-100', enabledColor: red };
  const parameters = { label: 'Time', errorText: 'Late', children: options, styleOverrides };
  drawn = drawNodes([node('singleSelectionDropdown', parameters)]);
  const [texts, field] = [find('x_label').getBoundingClientRect(), find('x_text_form_field').getBoundingClientRect()];
  expect(field.top - texts.bottom).toBe(30);
  expect(getComputedStyle(find('x_label').querySelector('label span') as Element).color).toBe('rgb(0, 0, 0)');
});

test('the disabled button of a slider has the colour from the slider’s style', () => {
  drawn = drawNodes([node('slider', { range: 3, onChanged })]);
  expect(getComputedStyle(find('x_minus_button')).color).toBe('rgba(0, 0, 0, 0.55)');
});

test('the label of a dropdown’s option has two lines at most', async () => {
  const long = node('option', { label: 'As soon as possible '.repeat(20), value: 'a' }, 'a');
  drawn = drawNodes([node('singleSelectionDropdown', { children: [long, ...options] })]);
  await press('x_text_form_field');
  expect(find('a_text_list_item_text').clientHeight).toBe(2 * find('b_text_list_item_text').clientHeight);
});

test.each([
  ['ltr', 25],
  ['rtl', -25],
] as const)(
  'a toggle can be dragged on and off, and dragging it on again changes nothing: %s',
  async (direction, towardsOn) => {
    drawn = drawNodes([node('toggle', { label: 'Gift wrap', onChanged })], { direction });
    for (const distance of [towardsOn, towardsOn, -towardsOn]) await drag(find('x_switch'), distance, 0);
    expect(runActions()).toEqual(['/change true {"value":"true"}', '/change false {"value":"false"}']);
  },
);

test('segmented controls without items are not drawn', () => {
  drawn = drawNodes([node('segmentedControls', { items: [] })]);
  expect(drawn.element.offsetHeight).toBe(0);
});

test('the space bar removes a rating, as a second tap does', async () => {
  drawn = drawNodes([node('rating', { formId: 'f', itemCount: 3 })]);
  await press('x_rating_bar_rating_2');
  expect(drawn.inputValues.getActionValueOrElseInputValue('f')).toBe('2');
  await userEvent.keyboard(' ');
  expect([chosen(), drawn.inputValues.getActionValueOrElseInputValue('f')]).toEqual(['0 0 0', '0']);
});

test('custom symbols of a rating are as large as its stars', async () => {
  const fullRating = { type: 'sizedBox', key: 'symbol', parameters: { width: 90, height: 90 } };
  drawn = drawNodes([node('rating', { itemCount: 1, rating: 1, fullRating })]);
  await expect.poll(() => find('symbol').getBoundingClientRect()).toMatchObject({ width: 40, height: 40 });
});

test('a range can begin between two steps, and an arrow key moves it to the next step', async () => {
  const parameters = { max: 1000, steps: 4, initialValue: { start: 10, end: 600 }, onChanged };
  drawn = drawNodes([node('rangeSlider', parameters)]);
  const [from, to, start, end] = drawn.element.querySelectorAll('input');
  expect([start?.valueAsNumber, end?.valueAsNumber]).toEqual([0.04, 2.4]);
  start?.focus();
  await userEvent.keyboard('{ArrowRight}');
  end?.focus();
  await userEvent.keyboard('{ArrowLeft}{ArrowRight}');
  expect([from?.value, to?.value]).toEqual(['250', '750']);
});

test('requests contain a dragged range at once, and its action runs even if the slider was removed meanwhile', async () => {
  const parameters = { formId: 'f', max: 60, steps: 60, initialValue: { start: 30, end: 30 }, onChanged };
  drawn = drawNodes([node('rangeSlider', { ...parameters, styleOverrides: { debounceDurationMs: 500 } })]);
  // Both dots are at the same value. The direction of the drag decides which one moves.
  const [, , start, end] = drawn.element.querySelectorAll('input');
  await drag(end as Element, -80, 0);
  expect(Number(start?.value)).toBeLessThan(30);
  await drag(end as Element, 80, 0);
  expect(Number(end?.value)).toBeGreaterThan(30);
  const sent = `{start: ${start?.value}.0, end: ${end?.value}.0}`;
  expect(drawn.inputValues.getActionValueOrElseInputValue('f')).toBe(sent);
  drawn.redraw([]);
  await expect.poll(() => runActions()?.at(-1)).toContain(sent);
});

test.each([
  ['selectPoc', 'x', 'place 299'],
  ['singleSelectionDropdown', 'x_text_form_field', 'place 299'],
  ['multipleSelectionDropdown', 'x_text_form_field', 'x_option_299'],
])('the tray of a %s draws hundreds of options bit by bit while the shopper scrolls', async (type, opener, last) => {
  const option = (key: string) => node('poc', { id: 'same', poc: 'P', label: 'P', key }, key);
  const children = Array.from({ length: 300 }, (_, index) => option(`place ${index}`));
  drawn = drawNodes([node(type, { children })]);
  await press(opener);
  const isDrawn = () => document.querySelector(`[data-testid="${last}"]`) !== null;
  expect(isDrawn()).toBe(false);
  const scrollFurther = () => {
    document.querySelector('[role=dialog] template, dialog template')?.previousElementSibling?.scrollIntoView();
    return isDrawn();
  };
  await expect.poll(scrollFurther, { interval: 20 }).toBe(true);
});

test.each([
  ['radioGroup', { radios }],
  ['optionSelectGroup', { children: frames }],
  ['segmentedControls', { items: ['a', 'b'] }],
])('the "semanticLabel" of a %s is its name for screen readers', (type, parameters) => {
  drawn = drawNodes([node(type, { ...parameters, semanticLabel: 'Size' })]);
  expect(drawn.element.querySelector('[role="radiogroup"]')?.getAttribute('aria-label')).toBe('Size');
});
