import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawNodes, openOnScreen } from '../testing';

afterEach(() => void vi.useRealTimers());

const context = { id: 'page', contextData: [{ path: 'city', value: 'Cali' }] };
const bound = { value: '', reactivePath: 'city' };

function draw(type: string, parameters: object) {
  const drawn = drawNodes([{ type, key: 'x', parameters }]);
  const input = drawn.element.querySelector('input, textarea') as HTMLInputElement;
  return { ...drawn, input };
}

const runActions = ({ runs }: ReturnType<typeof draw>) =>
  runs.map(({ action, event }) => [action.url, event.input, event.values] as const);

test.each(['inputText', 'inputTextArea'])(
  'an %s that is bound to the page state changes with the state, and the state with the text',
  async (type) => {
    const { input, states, redraw, remove } = draw(type, { initialValue: bound, context });
    const state = states.findOrCreateDeclaredState('page');
    expect(input.value).toBe('Cali');
    let changes = 0;
    state?.subscribeToAllEntries(() => changes++);
    await userEvent.type(input, '!');
    // Typing changes the state without notifying its subscribers.
    expect([state?.get('city'), changes]).toEqual(['Cali!', 0]);
    state?.set('city', 'Cali');
    expect(input.value).toBe('Cali');
    // A new document no longer binds the field.
    redraw([{ type, key: 'x', parameters: { initialValue: 'Lima', context } }]);
    await userEvent.type(input, '!');
    expect([input.value, state?.get('city')]).toEqual(['Lima!', 'Cali']);
    remove();
  },
);

test('the typed text stays until the backend sends another text', async () => {
  const field = (initialValue: string, label: string) => [
    { type: 'inputText', key: 'x', parameters: { initialValue, label } },
  ];
  const { element, redraw, remove } = drawNodes(field('Cali', 'City'));
  const input = element.querySelector('input') as HTMLInputElement;
  await userEvent.type(input, '!');
  redraw(field('Cali', 'Your city'));
  expect([input.value, input.labels?.[0]?.textContent]).toEqual(['Cali!', 'Your city']);
  redraw(field('Lima', 'Your city'));
  expect(input.value).toBe('Lima');
  remove();
});

test('a field keeps its text and the focus when a new page has it in another place', async () => {
  const { host, element, run, close } = openOnScreen();
  const field = { type: 'inputText', parameters: { formId: 'note' } };
  const input = () => element.querySelector('input') as HTMLInputElement;
  await host.answer('action:load_page', { render: { body: [field] } });
  await expect.poll(input).not.toBe(null);
  const old = input();
  await userEvent.type(old, 'Ring');
  run({ type: 'post', url: '/like' });
  await host.answer('/like', { render: { body: [{ type: 'column', parameters: { children: [field] } }] } });
  await expect.poll(() => old.isConnected).toBe(false);
  await userEvent.keyboard(' twice');
  expect(input().value).toBe('Ring twice');
  close();
});

test('an error message appears when the shopper leaves the field or pauses, and disappears once the text is corrected', async () => {
  const validators = [{ required: 'Empty' }, { '^.{1,4}$': 'Too short' }];
  const { element, input, remove } = draw('inputText', { label: 'Code', validators });
  await userEvent.type(input, '123');
  expect(element.textContent).toBe('Code');
  input.blur();
  await expect.poll(() => element.textContent).toBe('CodeToo short');
  await userEvent.type(input, '45');
  expect(element.textContent).toBe('Code');
  // The error message also appears when the shopper only stops typing.
  await userEvent.clear(input);
  await expect.poll(() => element.textContent).toBe('CodeEmpty');
  remove();
});

test('a password is hidden, is not part of the HTML, and cannot be copied', async () => {
  const obscure = { formId: 'pin', obscure: true, showPasswordText: 'Show', hidePasswordText: 'Hide', maxLines: 3 };
  const drawn = draw('inputText', { ...obscure, initialValue: 'first', onBlur: { url: '/left' } });
  const { element, input, remove } = drawn;
  await userEvent.type(input, 'secret');
  expect([input.type, input.value, element.innerHTML.includes('first')]).toEqual(['password', 'firstsecret', false]);
  await userEvent.click(element.querySelector('button') as HTMLElement);
  expect([input.type, document.activeElement === input, element.textContent]).toEqual(['text', true, 'Hide']);
  input.select();
  expect(input.dispatchEvent(new ClipboardEvent('copy', { cancelable: true, bubbles: true }))).toBe(false);
  remove();
});

const words = 'Where do I find the number of my card, and what is it for?';
const widget = { type: 'text', parameters: { text: words } };

test.each([{ prefixWidget: widget }, { suffixWidget: widget }, { obscure: true, showPasswordText: words }])(
  'a long text inside a field leaves enough room to type: %o',
  (parameters) => {
    const { element, input, remove } = draw('inputText', parameters);
    expect(input.offsetWidth).toBeGreaterThan(150);
    expect(element.scrollWidth).toBe(390);
    remove();
  },
);

test('a search runs once with the whole text, when the shopper stops typing or presses Enter', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const parameters = { formId: 'words', onChanged: { url: '/typed' }, onSubmitted: { url: '/entered' } };
  const drawn = draw('search', { ...parameters, styleOverrides: { debounceTimerMs: 300 } });
  await userEvent.type(drawn.input, 'wat');
  expect(runActions(drawn)).toEqual([]);
  vi.advanceTimersByTime(300);
  expect(runActions(drawn)).toEqual([['/typed', 'wat', { searchString: 'wat', words: 'wat' }]]);
  await userEvent.type(drawn.input, 'er{Enter}');
  vi.advanceTimersByTime(300);
  expect(runActions(drawn).slice(1)).toEqual([['/entered', 'water', { searchString: 'water', words: 'water' }]]);
  drawn.remove();
});

test('without "onSubmitted", Enter runs the pending "onChanged" of a search at once', async () => {
  const drawn = draw('search', { onChanged: { url: '/typed' } });
  await userEvent.type(drawn.input, 'tea{Enter}');
  expect(runActions(drawn).map(([url, input]) => [url, input])).toEqual([['/typed', 'tea']]);
  await userEvent.click(drawn.find('x_suffix_icon'));
  expect([drawn.input.value, document.activeElement === drawn.input]).toEqual(['', true]);
  drawn.remove();
});

test('the clear button of a search runs "onClear" without a search text, and then "onChanged"', async () => {
  const page = openOnScreen();
  const parameters = { formId: 'words', onChanged: { url: '/typed' }, onClear: { url: '/cleared' } };
  const quick = { text: 'tea', styleOverrides: { debounceTimerMs: 1 } };
  const search = { type: 'search', key: 'x', parameters: { ...parameters, ...quick } };
  await page.host.answer('action:load_page', { render: { body: [search] } });
  const cross = () => page.element.querySelector<HTMLElement>('[data-testid=x_suffix_icon]');
  await expect.poll(cross).not.toBe(null);
  cross()?.click();
  await expect.poll(page.host.sent).toEqual([
    ['/cleared', { words: '' }],
    ['/typed', { words: '', searchString: '' }],
  ]);
  page.close();
});

test('the selected place to search in stays selected, and is sent', async () => {
  const options = ['all', 'beer'].map((value) => ({ value, label: value }));
  const search = { type: 'search', key: 'x', parameters: { options, onItemSelected: { url: '/in' } } };
  const drawn = drawNodes([search]);
  await userEvent.selectOptions(drawn.find('x_single_selection_dropdown'), 'beer');
  drawn.redraw([]);
  drawn.redraw([search]);
  expect((drawn.find('x_single_selection_dropdown') as HTMLSelectElement).selectedIndex).toBe(1);
  expect([drawn.runs[0]?.event.input, drawn.inputValues.getActionValueOrElseInputValue('selectedItem')]).toEqual([
    '1',
    '1',
  ]);
  drawn.remove();
});

test.each<[type: string, styleOverrides: object, part: string | undefined, looks: object]>([
  ['search', { fontFamily: 'qx-font-family-heading' }, undefined, { fontFamily: expect.stringMatching(/^Barlow/) }],
  [
    'inputTextArea',
    { inputTextAreaTextFieldPlaceholderFontSize: 'qx-font-size-8' },
    '::placeholder',
    { fontSize: '40px' },
  ],
])('a %s uses the font of its style overrides %o', (type, styleOverrides, part, styles) => {
  const { input, remove } = draw(type, { placeholder: 'Ring twice', styleOverrides });
  expect(getComputedStyle(input, part)).toMatchObject(styles);
  remove();
});

test('a text area sends its text when it gets the focus and when it loses it', async () => {
  const drawn = draw('inputTextArea', { formId: 'note', initialValue: 'Ring', onFocusChange: { url: '/keep' } });
  await userEvent.type(drawn.input, ' twice');
  drawn.input.blur();
  expect(runActions(drawn)).toEqual([
    ['/keep', 'true', { note: 'Ring' }],
    ['/keep', 'false', { note: 'Ring twice' }],
  ]);
  // `isTyped` makes the app send the text again until the backend has answered.
  expect(drawn.runs.map(({ event }) => event.isTyped)).toEqual([true, true]);
  drawn.remove();
});

test('the counter counts a letter with a combining accent as one character', async () => {
  const { element, input, remove } = draw('inputTextArea', { maxCharacter: 10, counter: true, initialValue: 'a' });
  await userEvent.type(input, 'cafe\u0301');
  expect(element.textContent).toBe('5/10');
  remove();
});

test('a theme can set the keyboard of an inputTextArea and the height of the fields of a rangeSlider', () => {
  const styles = {
    inputTextArea: { inputTextAreaTextFieldKeyboardType: 'emailAddress' },
    rangeSlider: { inputTextSize: 'large' },
  };
  const children = [
    { type: 'inputTextArea', parameters: {} },
    { type: 'rangeSlider', parameters: { initialValue: { start: 0, end: 1 }, onChanged: {} } },
  ];
  const { element, remove } = draw('theme', { data: { styles }, child: { type: 'column', parameters: { children } } });
  expect(element.querySelector('textarea')?.inputMode).toBe('email');
  expect(element.querySelector('input')?.parentElement?.offsetHeight).toBe(48);
  remove();
});
