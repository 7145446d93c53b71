import '../../design/fonts.css';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { drawNodes } from '../testing';

// Wait for the fonts, because texts have a different width without them.
beforeAll(async () => {
  for (const font of ['16px WorkSans', '600 16px Barlow']) await document.fonts.load(font);
});

afterEach(() => document.documentElement.removeAttribute('style'));

test.each<[type: string, parameters: object, looks: object]>([
  ['text', {}, { fontSize: '16px', fontWeight: '400', color: 'rgba(0, 0, 0, 0.898)' }],
  ['text', { fontFamily: 'qx-font-family-heading' }, { fontWeight: '600' }],
  ['text', { fontFamily: 'qx-font-family-heading', fontWeight: 'qx-font-weight-normal' }, { fontWeight: '400' }],
  [
    'text',
    { fontSize: 'qx-font-size-2', lineHeight: 'qx-font-line-height-6' },
    { fontSize: '14px', lineHeight: '24px' },
  ],
  ['text', { fontSize: 'qx-font-size-7', maxFontSize: 'qx-font-size-4' }, { fontSize: '18px' }],
  ['text', { styleOverrides: { fontSize: 8 } }, { fontSize: '12px' }],
  [
    'text',
    { styleOverrides: { fontSize: 8, minFontSize: 4, fontWeight: 'w650' } },
    { fontSize: '8px', fontWeight: '900' },
  ],
  ['text', { styleOverrides: { fontFamily: 'a; color: red' } }, { color: 'rgba(0, 0, 0, 0.898)' }],
  ['text', { textScaleFactor: 1.5, lineHeight: 'qx-font-line-height-6' }, { fontSize: '24px', lineHeight: '36px' }],
  ['text', { textScaleFactor: 1e9, lineHeight: 'qx-font-line-height-6' }, { lineHeight: '30000px' }],
  ['text', { decorations: ['underline', 'blink', 'lineThrough'] }, { textDecorationLine: 'underline line-through' }],
  ['title', {}, { fontSize: '40px', fontWeight: '600' }],
  [
    'textView',
    { bold: true, underline: true },
    { fontSize: '14px', fontWeight: '600', textDecorationLine: 'underline' },
  ],
  ['textView', { fontSize: 18 }, { fontSize: '18px' }],
  ['textViewTemplate', { bold: true }, { fontSize: '16px', fontWeight: '600', color: 'rgb(0, 0, 0)' }],
])('a %s with %o has the CSS %o', (type, parameters, looks) => {
  const { find, remove } = drawNodes([{ type, key: 'x', parameters: { text: 'Hi', ...parameters } }]);
  expect(getComputedStyle(find('x'))).toMatchObject(looks);
  remove();
});

const long = 'Organic fair-trade bananas from the sunny side of the island, ripe, sweet and delivered this evening';

/** `size` is the font size in the end, and `cut` says whether the text is still cut off. */
test.each<[what: string, text: string, parameters: object, size: number | 'fitting', cut: boolean]>([
  ['enough space', 'Bananas', { maxLines: 1 }, 16, false],
  ['a little too long', 'Organic bananas from the island', { maxLines: 1 }, 'fitting', false],
  [
    'a little too long for two lines',
    'Organic bananas from the sunny side of the green island',
    { maxLines: 2 },
    'fitting',
    false,
  ],
  ['much too long', long, { maxLines: 1 }, 12, true],
  ['a minimum size', long, { maxLines: 2, minFontSize: 'qx-font-size-2' }, 14, true],
  ['a minimum size in pixels', long, { maxLines: 1, styleOverrides: { minFontSize: 9 } }, 9, true],
  ['no line limit', long, {}, 16, false],
  ['one line without a limit', long, { softWrap: false }, 12, true],
  [
    'a step that is larger than all sizes',
    'Organic bananas from the island',
    { maxLines: 1, stepGranularity: 20 },
    12,
    false,
  ],
  ['a negative step', 'Organic bananas from the island', { maxLines: 1, stepGranularity: -1 }, 'fitting', false],
  [
    'letters that are higher than their line',
    'Bananas',
    {
      wrapWords: false,
      fontFamily: 'qx-font-family-heading',
      fontSize: 'qx-font-size-6',
      lineHeight: 'qx-font-line-height-6',
    },
    24,
    false,
  ],
  ['a word that can be split', 'Donaudampfschifffahrtsgesellschaft', {}, 16, false],
  [
    'a word that can’t be split',
    'Donaudampfschifffahrt',
    { wrapWords: false, fontSize: 'qx-font-size-6' },
    'fitting',
    false,
  ],
])('a text shrinks to fit: %s', async (_, text, parameters, size, cut) => {
  const { find, remove } = drawNodes([{ type: 'text', key: 'x', parameters: { text, ...parameters } }], { width: 220 });
  const element = find('x');
  await waitForPaint();
  const chosen = Number.parseFloat(getComputedStyle(element).fontSize);
  expect('cut' in element.dataset).toBe(cut);
  if (size === 'fitting') {
    expect(isCut(element)).toBe(false);
    element.style.fontSize = `${chosen + 1}px`;
    expect(isCut(element)).toBe(true);
  } else {
    expect(chosen).toBe(size);
  }
  remove();
});

test.each(['ltr', 'rtl'] as const)(
  'in a page with the direction %s, the end of a text is cut off in each language',
  async (direction) => {
    const texts = [long, 'موز عضوي من الجانب المشمس من الجزيرة الخضراء الجميلة في البحر البعيد'];
    const nodes = texts.map((text, index) => ({ type: 'text', key: `x${index}`, parameters: { text, maxLines: 1 } }));
    const { find, remove } = drawNodes(nodes, { width: 160, direction });
    for (const [index, end] of ['right', 'left'].entries()) {
      await expect.poll(() => find(`x${index}`).dataset.cut).toBe(end);
      expect(getComputedStyle(find(`x${index}`)).webkitMaskImage).toContain(`to ${end}`);
    }
    remove();
  },
);

const wrapIn = (type: string, child: unknown, more = {}) => ({ type, parameters: { child, ...more } });
const inLowBox = (child: unknown, more = {}) => wrapIn('container', child, { height: 48, ...more });
const groupIn = (type: string, ...children: unknown[]) => ({ type, parameters: { children } });

test.each<[place: string, height: number, put: (text: unknown) => unknown]>([
  ['a low box', 48, (text) => inLowBox(text)],
  ['in the middle of a low box', 40, (text) => inLowBox(text, { alignment: 'center', padding: '4' })],
  ['a row in a low box', 48, (text) => inLowBox(groupIn('row', text))],
  [
    'a row in the middle of a low box',
    48,
    (text) => inLowBox(wrapIn('center', groupIn('row', wrapIn('expanded', text)))),
  ],
  ['a stack in a low box', 40, (text) => inLowBox(groupIn('stack', wrapIn('padding', text, { padding: 4 })))],
  [
    'the free space of a column',
    28,
    (text) => inLowBox(groupIn('column', { type: 'sizedBox', parameters: { height: 20 } }, wrapIn('expanded', text))),
  ],
  ['a box with an aspect ratio', 48.75, (text) => wrapIn('aspectRatio', text, { aspectRatio: 8 })],
])('a text shrinks to fit into the available height: %s', async (_, height, put) => {
  const text = { type: 'text', key: 'x', parameters: { text: `${long}. ${long}`, styleOverrides: { minFontSize: 4 } } };
  const { find, remove } = drawNodes([put(text)]);
  const element = find('x');
  await waitForPaint();
  const words = document.createRange();
  words.selectNodeContents(element);
  const needed = () => words.getBoundingClientRect().height;
  expect([needed() <= height, 'cut' in element.dataset]).toEqual([true, false]);
  element.style.fontSize = `${Number.parseFloat(getComputedStyle(element).fontSize) + 1}px`;
  expect(needed()).toBeGreaterThan(height);
  remove();
});

test.each(['text', 'textViewTemplate'])(
  'in Arabic a %s is aligned to the right, unless its "align" is "left"',
  (type) => {
    const text = (key: string, more: object) => ({ type, key, parameters: { text: 'نعم', ...more } });
    const column = { crossAxisAlignment: 'stretch', children: [text('right', {}), text('left', { align: 'left' })] };
    const { element, remove } = drawNodes([{ type: 'column', parameters: column }], { direction: 'rtl' });
    const [right, left] = [...element.querySelectorAll('[data-testid]')].map((shown) => {
      const range = document.createRange();
      range.selectNodeContents(shown);
      return range.getBoundingClientRect().left > 195;
    });
    expect([right, left]).toEqual([true, false]);
    remove();
  },
);

test.each<[direction: 'ltr' | 'rtl', text: string, order: string]>([
  ['ltr', '$ 3 - 5 %', '$ 3 - 5 %'],
  ['rtl', '$ 3 - 5 %', '$ 3 - 5 %'],
  ['rtl', 'Total: 5', 'Total: 5'],
  ['rtl', 'אב 5', '5 בא'],
])('in a page with the direction %s, the text "%s" is shown as "%s"', (direction, text, order) => {
  const { find, remove } = drawNodes([{ type: 'text', key: 'x', parameters: { text } }], { direction });
  const letters = find('x').firstChild as Node;
  const leftOf = (index: number) => {
    const letter = document.createRange();
    letter.setStart(letters, index);
    letter.setEnd(letters, index + 1);
    return letter.getBoundingClientRect().left;
  };
  const shown = [...text].map((letter, index) => ({ letter, left: leftOf(index) })).sort((a, b) => a.left - b.left);
  expect(shown.map(({ letter }) => letter).join('')).toBe(order);
  remove();
});

const word = 'Kraftfahrzeughaftpflichtversicherung';

test.each<[type: string, parameters: object]>([
  ['textButton', { label: word }],
  ['toggle', { label: 'Yes', errorMessage: word }],
  ['inputText', { errorText: word }],
  ['selectPoc', { title: 'Where?', children: [{ type: 'poc', parameters: { id: '1', poc: word } }] }],
  ['calendarLegendItem', { label: word }],
  ['badge', { text: word }],
  ['badgeCategory', { text: word }],
  ['expandableSections', { title: word, content: { type: 'text', parameters: { text: word } } }],
  ['price', { label: word, defaultPrice: { type: 'priceValue', parameters: { price: '$4' } } }],
  ['fileUploader', { boxText: word, buttonText: word }],
  ['pageEmptyState', { headerText: word, primaryButtonText: word, secondaryButtonText: word }],
])('in a narrow tile, a long word in a %s continues in the next line', (type, parameters) => {
  const child = { type, key: 'child', parameters };
  const { find, remove } = drawNodes([{ type: 'sizedBox', key: 'tile', parameters: { width: 170, child } }]);
  expect(find('child').textContent).toContain(word);
  expect(find('tile').scrollWidth).toBe(170);
  remove();
});

test('a text keeps the space at its end next to another text', () => {
  const text = (key: string, words: string, more = {}) => ({ type: 'text', key, parameters: { text: words, ...more } });
  const { find, remove } = drawNodes([
    groupIn('row', text('plain', 'Total:'), text('spaced', 'Total: '), text('line', 'Total: ', { maxLines: 1 })),
  ]);
  const [plain = 0, spaced, line] = ['plain', 'spaced', 'line'].map((key) => find(key).offsetWidth);
  expect(spaced).toBeGreaterThan(plain + 2);
  expect(line).toBe(spaced);
  remove();
});

test('a text gets a new size when its content, its space or the letter size changes', async () => {
  const node = (text: string) => ({ type: 'text', key: 'x', parameters: { text, maxLines: 1 } });
  const { element, find, redraw, remove } = drawNodes([node(long)], { width: 300 });
  const size = () => getComputedStyle(find('x')).fontSize;
  await expect.poll(size).toBe('12px');
  element.style.width = '1000px';
  await expect.poll(size).toBe('16px');
  element.style.width = '300px';
  await expect.poll(size).toBe('12px');
  redraw([node('Bananas')]);
  await expect.poll(size).toBe('16px');
  element.style.width = '100px';
  await waitForPaint();
  document.documentElement.style.fontSize = '200%';
  await expect.poll(size).toBe('24px');
  remove();
});

const address = '1200 North Harbour Boulevard, behind the yard, Staircase C on the left, third floor, Apartment 4B';
const choice = { key: 'a', label: address, value: 'a' };

test.each<[type: string, parameters: object, text: string]>([
  ['text', { text: address, maxLines: 2 }, address],
  ['text', { text: address.slice(0, 45), maxLines: 1 }, address.slice(0, 45)],
  ['text', { text: address.slice(0, 45), maxLines: 1, textOverflow: 'ellipsis' }, address.slice(0, 45)],
  ['radioGroup', { formId: 'x', radios: [choice] }, address],
  ['checkbox', { formId: 'x', text: address, maxLines: 2 }, address],
  ['segmentedControls', { items: ['At the front door', 'At the back door'] }, 'At the back door'],
  ['tabs', { titles: ['Cold drinks', 'Fresh', 'Household'], contents: [] }, 'Cold drinks'],
  [
    'singleSelectionDropdown',
    {
      selectedIndex: 0,
      children: [choice, choice].map((parameters) => ({
        type: 'option',
        parameters: { ...parameters, label: address.slice(0, 40) },
      })),
    },
    address.slice(0, 40),
  ],
])('a %s with %o still shows its whole text in large letters', async (type, parameters, text) => {
  const { element, remove } = drawNodes([{ type, key: 'x', parameters }]);
  const shown = [...element.querySelectorAll('span')].findLast(
    ({ textContent }) => textContent === text,
  ) as HTMLElement;
  await waitForPaint();
  expect(isCut(shown)).toBe(false);
  document.documentElement.style.fontSize = '200%';
  await expect.poll(() => Number.parseFloat(getComputedStyle(shown).fontSize)).toBeGreaterThanOrEqual(24);
  await waitForPaint();
  expect([isCut(shown), 'cut' in shown.dataset]).toEqual([false, false]);
  remove();
});

test('a title fits into the space next to its buttons whenever their width changes', async () => {
  const button = { type: 'sizedBox', key: 'cart', parameters: { width: 40, height: 40 } };
  const title = 'Ibuprofen 400, 50 pills';
  const { find, remove } = drawNodes([{ type: 'topNavigation', key: 'x', parameters: { title, actions: [button] } }]);
  const shown = find('x_title_text');
  const size = () => Number.parseFloat(getComputedStyle(shown).fontSize);
  const sizes = new Map<number, number>();
  for (const width of [40, 150, 200, 150, 40]) {
    find('cart').style.width = `${width}px`;
    const [last] = [...sizes.values()].slice(-1);
    // With the same space, the text must get the same size each time.
    const isRight = () => !isCut(shown) && (sizes.has(width) ? size() === sizes.get(width) : size() !== last);
    await expect.poll(isRight).toBe(true);
    await waitForPaint();
    sizes.set(width, sizes.get(width) ?? size());
  }
  expect([...sizes.values()]).toEqual([...sizes.values()].toSorted((one, other) => other - one));
  remove();
});

test('screen readers get the label instead of the text', () => {
  const parameters = { text: '€ 1.99', semanticLabel: 'One euro 99' };
  const { element, remove } = drawNodes([{ type: 'text', parameters }]);
  const read = [...element.querySelectorAll('span span:not([aria-hidden])')].map(({ textContent }) => textContent);
  expect(read).toEqual(['One euro 99']);
  remove();
});

function isCut({ scrollWidth, clientWidth, scrollHeight, clientHeight }: HTMLElement): boolean {
  return scrollWidth > clientWidth || scrollHeight > clientHeight + 5;
}

function waitForPaint(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}
