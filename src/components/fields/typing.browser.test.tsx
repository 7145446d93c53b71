/*
 * Types, pastes and composes text in drawn fields and checks what the input shows, where the caret
 * stands, which text is sent and which actions run. The tables draw one node through a shared
 * helper, which also focuses it, because the simulated keys go to whichever element has the focus.
 * The drawing is kept in a module variable, through which tests read sent values, error messages
 * and action runs, and from which the cleanup removes it after each test. Composition is simulated
 * in two ways, with hand-made DOM events and through the browser's debugging protocol.
 */
import { afterEach, expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { type Drawn, drawNodes } from '../testing';

/**
 * Holds one drawing at a time. A test that calls drawNodes itself must assign the result here, or
 * its nodes stay in the page for the next test.
 */
let drawn: Drawn | undefined;
afterEach(() => drawn?.remove());

function field(parameters: object): HTMLInputElement {
  drawn = drawNodes([{ type: 'inputText', key: 'x', parameters }]);
  const input = drawn.element.querySelector('input');
  if (!input) throw new Error('There is no field.');
  input.focus();
  return input;
}

/**
 * Marks the start of the selection with a bar: the value "(12) 3495-6" with the caret at 8 becomes
 * "(12) 349|5-6". A null selectionStart counts as 0.
 */
const textWithCaret = ({ value, selectionStart }: HTMLInputElement) =>
  `${value.slice(0, selectionStart ?? 0)}|${value.slice(selectionStart ?? 0)}`;

const digits = { '#': '[0-9]' };
/**
 * Up to ten digits take the first mask, and the eleventh switches to the second, so "(12)
 * 3456-7890" becomes "(12) 34567-8901". A twelfth digit fits neither and is dropped.
 */
const phone = [
  { mask: { format: '(##) ####-####', filter: digits } },
  { mask: { format: '(##) #####-####', filter: digits } },
];
const country = [{ mask: { format: '+55 (##) #####-####', filter: digits } }];
const plate = [{ mask: { format: 'AAA-####', filter: { ...digits, A: '[A-Za-z]' } } }];
/**
 * Digits enter from the right, the last two being decimals: "5" gives "0,05" and "5379" gives
 * "53,79". The pattern has nine places, so a tenth digit is refused.
 */
const price = [{ currency: { format: '#.###.###,##' } }];
const back = '{Backspace}';
const left = '{ArrowLeft}';
const undo = '{Control>}z{/Control}';
const redo = '{Control>}y{/Control}';

// Rows that move the caret check that it stays beside the same digit when separators shift. In
// "(12) 34|56", typing 9 gives the digits 1234956, hence "(12) 349|5-6". Backspace behind a
// separator deletes the digit before it: "(12)| 3456" becomes "(1|3) 456".
test.each<[rules: object[], keys: string, text: string]>([
  [phone, '1', '(1|'],
  [phone, '12', '(12)|'],
  [phone, '123', '(12) 3|'],
  [phone, '1x2', '(12)|'],
  [phone, '1234567890', '(12) 3456-7890|'],
  [phone, '12345678901', '(12) 34567-8901|'],
  [phone, '123456789012', '(12) 34567-8901|'],
  [phone, `123${back}`, '(12)|'],
  [phone, `12${back}`, '(1|'],
  [phone, `12${back}${back}`, '|'],
  [phone, `123456${left}${left}9`, '(12) 349|5-6'],
  [phone, `123456${left}${left}${left}${left}${left}{Backspace}`, '(1|3) 456'],
  [phone, `123456{Home}{Delete}`, '|(23) 456'],
  [phone, `12345678901${left}${left}0`, '(12) 34567-89|01'],
  [phone, `1234${undo}`, '(12) 3|'],
  [phone, `1234${undo}${undo}${redo}`, '(12) 3|'],
  [country, '5', '+55 (5|'],
  [country, '55119', '+55 (55) 119|'],
  [country, `11${back}`, '+55 (1|'],
  [plate, 'a1bc12', 'abc-12|'],
  [price, '5', '0,05|'],
  [price, '5379', '53,79|'],
  [price, '123456', '1.234,56|'],
  [price, `5379${back}${back}`, '0,53|'],
  [price, `5379${back}${back}${back}${back}${back}`, '0,00|'],
  [price, `53x7`, '5,37|'],
  [price, `123456${left}${left}${left}9`, '12.349|,56'],
  [price, `123456${left}${left}${left}${left}${left}${left}${back}7`, '17|.234,56'],
  [price, '1234567890', '1.234.567,89|'],
  [[{ noLeadingZeros: false }], '007', '7|'],
  [[{ range: { min: 10, max: 150 } }], '15', '15|'],
  [[{ range: { max: 150 } }], '1515', '15|'],
  [[{ range: { max: 150 } }], `0${left}10`, '10|'],
  [[{ allow: '[a-z]' }], 'a1bC', 'ab|'],
  [[{ allow: '^[0-9]{0,3}$' }], '12a3', '123|'],
  [[{ deny: '[0-9]' }], `ab1c${left}2d`, 'abd|c'],
  [[{ deny: '[' }, { allow: '[0-9]' }], 'a1', '1|'],
  [phone, '١٢٣', '(12) 3|'],
  [price, '۵۳۷', '5,37|'],
  [[{ allow: '^[0-9]{0,3}$' }], '٣4५', '345|'],
  [[{ range: { max: 150 } }], '٩٩٩', '99|'],
  [[{ deny: '[^0-9]' }], 'a٣', '3|'],
  [[{ deny: '[<>]' }], '<٣', '٣|'],
  [[{ deny: '[0-9]' }], 'a٣４', 'a|'],
  [[{ allow: '[٠-٩]' }], 'a٣4', '٣|'],
  [[{ noLeadingZeros: true }], '٠٠٤٢', '٤٢|'],
])('%o: typing %s shows %s', async (inputFormatters, keys, text) => {
  const input = field({ inputFormatters });
  await userEvent.keyboard(keys);
  expect(textWithCaret(input)).toBe(text);
});

// A pasted country code is dropped if the mask has no place for it, and isn't doubled if the mask
// already contains it. The family emoji consists of several code points but counts as one
// character of maxLength, so three characters leave "a", the emoji and "b".
test.each<[parameters: object, pasted: string, text: string]>([
  [{ inputFormatters: phone }, '11 98765-4321', '(11) 98765-4321|'],
  [{ inputFormatters: phone }, '+55 11 98765-4321', '(11) 98765-4321|'],
  [{ inputFormatters: country }, '+5511987654321', '+55 (11) 98765-4321|'],
  [{ inputFormatters: country }, '+55 (11) 987', '+55 (11) 987|'],
  [{ inputFormatters: phone }, '𞥑𞥒𞥓', '(12) 3|'],
  [{ inputFormatters: price }, '12', '|'],
  [{ inputFormatters: [{ range: { max: 500 } }], initialValue: '0' }, '100', '100|'],
  [{ inputFormatters: [{ range: { max: 500 } }] }, '50', '50|'],
  [{}, 'Zoë 😀👨‍👩‍👧 © می‌روم', 'Zoë   می‌روم|'],
  [{ allowEmoji: true, maxLength: 3 }, 'a👨‍👩‍👧bc', 'a👨‍👩‍👧b|'],
])('%o: pasting %s shows %s', async (parameters, pasted, text) => {
  const input = field(parameters);
  // The clipboard is filled by copying from a temporary textarea, so that the field receives a
  // paste from the browser and not an assigned value.
  const source = document.createElement('textarea');
  document.body.append(source);
  source.value = pasted;
  source.select();
  await userEvent.copy();
  source.remove();
  input.focus();
  // The paste must follow any initial text: "100" behind "0" makes "0100", which the field shows
  // as "100".
  input.setSelectionRange(input.value.length, input.value.length);
  await userEvent.paste();
  expect(textWithCaret(input)).toBe(text);
});

const digitsOnly = [{ '[^0-9]': 'Digits only' }];
/**
 * The lookahead makes the pattern match every text except exactly three Latin digits, so "402"
 * passes and "40" is a fault.
 */
const threeDigits = [{ '^(?!\\d{3}$)': 'It has three digits' }];
const house = [{ '^[^0-9]*$': 'The number of the house is missing' }];

// A row without a fourth entry expects no message. In a number field "٤٢" is sent as "42", unless
// a rule such as "[^٠-٩]" would refuse the Latin digits; then it stays as typed.
test.each<[parameters: object, typed: string, sent: string, fault?: string]>([
  [{ validators: digitsOnly }, '٤٢', '42'],
  [{ validators: digitsOnly }, '٤x', '٤x', 'Digits only'],
  [{ validators: threeDigits }, '۴۰۲', '402'],
  [{ validators: threeDigits }, '۴۰', '۴۰', 'It has three digits'],
  [{ validators: threeDigits, obscure: true }, '４０２', '402'],
  [{ validators: house }, 'شارع ٢٦', 'شارع 26'],
  [{ validators: house }, 'शारदा मार्ग २६, 4', 'शारदा मार्ग २६, 4'],
  [{ validators: [{ '[0-9]': 'A name has no digits' }] }, 'Ali ٤', 'Ali 4', 'A name has no digits'],
  [{ validators: [{ '^.{0,3}$': 'Too short' }] }, 'شارع ٢٦', 'شارع ٢٦'],
  // These rules mention digits of other scripts.
  [{ validators: [{ '[^0-9٠-٩]': 'Digits only' }] }, '٤٢', '٤٢'],
  [{ validators: [{ '[^a-z٠-٩]': 'Arabic digits' }] }, 'a٤', 'a٤'],
  [{ validators: [{ '[^\u0600-\u06ff ]': 'Arabic only' }] }, 'شارع ٢٦', 'شارع ٢٦'],
  [{ validators: [{ '[٠-٩]': 'Write 0 to 9' }] }, '٤٢', '42'],
  [{ keyboardType: 'number' }, '٤٢', '42'],
  [{ keyboardType: 'number', validators: [{ '[^٠-٩]': 'Arabic digits' }] }, '٤٢', '٤٢'],
  [{}, 'شارع ٢٦', 'شارع ٢٦'],
  // Passwords with letters are sent as they were typed.
  [{ validators: house, obscure: true }, 'رمز٤', 'رمز٤', 'The number of the house is missing'],
])('%o: typing %s sends %s', async (parameters, typed, sent, fault = '') => {
  const input = field({ ...parameters, formId: 'x' });
  await userEvent.keyboard(typed);
  // Before the field is left, the input still shows the typed digits although the value to send is
  // already converted.
  expect([input.value, drawn?.inputValues.getActionValueOrElseInputValue('x')]).toEqual([typed, sent]);
  input.blur();
  // The message can appear some time after the blur, so it is polled.
  await expect.poll(() => drawn?.element.textContent).toBe(fault);
  expect(input.value).toBe(sent);
});

test('text that an input method is composing is only formatted when it is complete', () => {
  const input = field({ inputFormatters: [{ deny: 'n' }], formId: 'name' });
  // Sets the value before dispatching the event, in the order in which a browser does it.
  const compose = (value: string) => {
    input.value = value;
    input.dispatchEvent(new InputEvent('input', { inputType: 'insertCompositionText', isComposing: true }));
  };
  input.dispatchEvent(new CompositionEvent('compositionstart'));
  compose('n');
  compose('ni');
  // The forbidden "n" must survive here, because changing the value during a composition would
  // disturb the input method.
  expect(input.value).toBe('ni');
  input.dispatchEvent(new CompositionEvent('compositionend'));
  expect(input.value).toBe('i');
});

test('while a phone composes a text, actions get the formatted text, and Enter completes it', async () => {
  const onChanged = { url: '/typed' };
  drawn = drawNodes([
    { type: 'inputText', parameters: { formId: 'price', inputFormatters: price, onChanged } },
    { type: 'search', parameters: { formId: 'words', onSubmitted: { url: '/search' } } },
  ]);
  const runActions = () => drawn?.runs.map(({ action, event }) => `${action.url} ${event.input}`);
  const [amount, words] = drawn.element.querySelectorAll('input');
  // Each call replaces the whole composed text, so "5", "53" and "537" are successive states of
  // one composition.
  const compose = (text: string) =>
    cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  // The key is "Enter" in both uses; the key code alone tells a finished entry from one that the
  // input method handles.
  const press = (windowsVirtualKeyCode: number) =>
    cdp().send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'Enter', windowsVirtualKeyCode });
  amount?.focus();
  for (const text of ['5', '53', '537']) await compose(text);
  expect([amount?.value, runActions()]).toEqual(['537', ['/typed 0,05', '/typed 0,53', '/typed 5,37']]);
  await press(13);
  // Enter writes the formatted text into the input and also takes the focus out of the field.
  expect([amount?.value, document.activeElement]).toEqual(['5,37', document.body]);
  words?.focus();
  await compose('tea');
  // With the key code 229, Enter chooses a word that the keyboard suggests.
  await press(229);
  // Still the three runs from the price field, so choosing a suggestion hasn't started a search.
  expect(runActions()).toHaveLength(3);
  await press(13);
  expect(runActions()?.slice(3)).toEqual(['/search tea']);
});

// A minimum can't be applied during typing, since "3" may be the beginning of "35".
test('a number below the minimum becomes the minimum when the shopper leaves the field', async () => {
  const input = field({ inputFormatters: [{ range: { min: 10 } }] });
  await userEvent.keyboard('3');
  expect(input.value).toBe('3');
  input.blur();
  expect(input.value).toBe('10');
});
