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

const told = ({ runs }: ReturnType<typeof draw>) =>
  runs.map(({ action, event }) => [action.url, event.input, event.values] as const);

test.each(['inputText', 'inputTextArea'])('The text of a bound %s and the state are one', async (type) => {
  const { input, states, remove } = draw(type, { initialValue: bound, context });
  const state = states.findOwnOrLatestState('page');
  expect(input.value).toBe('Cali');
  let changes = 0;
  state?.subscribeToAllEntries(() => changes++);
  await userEvent.type(input, '!');
  // Typing changes the state without notifying its subscribers.
  expect([state?.get('city'), changes]).toEqual(['Cali!', 0]);
  state?.set('city', 'Cali');
  expect(input.value).toBe('Cali');
  remove();
});

test('What the shopper typed stays until the backend has another text', async () => {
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

test('Whoever types goes on typing when a new page has the field in another place', async () => {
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

test('A fault shows when the shopper goes on, and goes as soon as it is mended', async () => {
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

test('A password is nowhere to be seen, and its names are secret', async () => {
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
  'Many words in a field leave room to type: %o',
  (parameters) => {
    const { element, input, remove } = draw('inputText', parameters);
    expect(input.offsetWidth).toBeGreaterThan(150);
    expect(element.scrollWidth).toBe(390);
    remove();
  },
);

test('A search is told when typing rests, once and with all of it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const parameters = { formId: 'words', onChanged: { url: '/typed' }, onSubmitted: { url: '/entered' } };
  const drawn = draw('search', { ...parameters, styleOverrides: { debounceTimerMs: 300 } });
  await userEvent.type(drawn.input, 'wat');
  expect(told(drawn)).toEqual([]);
  vi.advanceTimersByTime(300);
  expect(told(drawn)).toEqual([['/typed', 'wat', { searchString: 'wat', words: 'wat' }]]);
  await userEvent.type(drawn.input, 'er{Enter}');
  vi.advanceTimersByTime(300);
  expect(told(drawn).slice(1)).toEqual([['/entered', 'water', { searchString: 'water', words: 'water' }]]);
  drawn.remove();
});

test('Enter sends a search that is still waiting where nothing else is tied to it', async () => {
  const drawn = draw('search', { onChanged: { url: '/typed' } });
  await userEvent.type(drawn.input, 'tea{Enter}');
  expect(told(drawn).map(([url, input]) => [url, input])).toEqual([['/typed', 'tea']]);
  await userEvent.click(drawn.find('x_suffix_icon'));
  expect([drawn.input.value, document.activeElement === drawn.input]).toEqual(['', true]);
  drawn.remove();
});

test('The cross of a search runs its own action first, which gets no search any more', async () => {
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

test('Where a search looks stays as it was chosen, and is sent', async () => {
  const options = ['all', 'beer'].map((value) => ({ value, label: value }));
  const search = { type: 'search', key: 'x', parameters: { options, onItemSelected: { url: '/in' } } };
  const drawn = drawNodes([search]);
  await userEvent.selectOptions(drawn.find('x_single_selection_dropdown'), 'beer');
  drawn.redraw([]);
  drawn.redraw([search]);
  expect((drawn.find('x_single_selection_dropdown') as HTMLSelectElement).selectedIndex).toBe(1);
  expect([drawn.runs[0]?.event.input, drawn.inputValues.get('selectedItem')]).toEqual(['1', '1']);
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
])('The letters of a %s are those of %o', (type, styleOverrides, part, looks) => {
  const { input, remove } = draw(type, { placeholder: 'Ring twice', styleOverrides });
  expect(getComputedStyle(input, part)).toMatchObject(looks);
  remove();
});

test('A text area tells its words when the shopper comes and when they leave, so that none get lost', async () => {
  const drawn = draw('inputTextArea', { formId: 'note', initialValue: 'Ring', onFocusChange: { url: '/keep' } });
  await userEvent.type(drawn.input, ' twice');
  drawn.input.blur();
  expect(told(drawn)).toEqual([
    ['/keep', 'true', { note: 'Ring' }],
    ['/keep', 'false', { note: 'Ring twice' }],
  ]);
  // `isTyped` makes the app send the text again until the backend has answered.
  expect(drawn.runs.map(({ event }) => event.isTyped)).toEqual([true, true]);
  drawn.remove();
});

test('The counter counts characters as people do', async () => {
  const { element, input, remove } = draw('inputTextArea', { maxCharacter: 10, counter: true, initialValue: 'a' });
  await userEvent.type(input, 'cafe\u0301');
  expect(element.textContent).toBe('5/10');
  remove();
});

test('A theme has a say in the keyboard of an inputTextArea and in the height of the fields of a rangeSlider', () => {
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
