import { expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { tap } from '../../../tests/finger';
import { drawNodes } from '../testing';

const onTap = { type: 'navigation', url: '/cart' };

function draw(type: string, parameters: object) {
  const drawn = drawNodes([{ type, key: 'x', parameters }]);
  const button = drawn.element.querySelector('button');
  if (!button) throw new Error('There is no button.');
  return { ...drawn, button };
}

const black = 'rgb(0, 0, 0)';
const white = 'rgb(255, 255, 255)';
const pale = 'rgba(0, 0, 0, 0.047)';
const none = 'rgba(0, 0, 0, 0)';

test.each<[type: string, parameters: object, styles: object]>([
  ['button', { onTap }, { backgroundColor: black, color: 'rgba(255, 255, 255, 0.898)', minHeight: '40px' }],
  [
    'button',
    { onTap, variant: 'secondary', size: 'large' },
    { backgroundColor: white, borderColor: black, minHeight: '48px' },
  ],
  ['flatButton', { onTap, size: 'small' }, { backgroundColor: black, minHeight: '32px' }],
  ['outlineButton', { onTap, destructive: true }, { backgroundColor: white, borderWidth: '1px' }],
  ['button', { onTap, destructive: true }, { backgroundColor: 'rgb(201, 32, 29)' }],
  ['button', {}, { backgroundColor: pale }],
  ['button', { onTap, disabled: true, destructive: true }, { backgroundColor: pale }],
  ['button', { loading: true }, { backgroundColor: black }],
  ['button', { selected: true, disabled: true }, { backgroundColor: 'rgb(230, 242, 235)', color: 'rgb(23, 109, 56)' }],
  ['button', { onTap, styleOverrides: { customWidthSize: 100 } }, { width: '140px' }],
  ['button', { selected: true, styleOverrides: { customWidthSize: 100 } }, { width: '140px' }],
  ['button', { onTap, elevation: 'elevated' }, { boxShadow: 'rgba(0, 0, 0, 0.157) 0px 0px 16px 0px' }],
  ['flatButton', { onTap, backgroundColor: 'qx-color-neutral-0', icon: { iconName: 'x' } }, { backgroundColor: white }],
  ['iconButton', { onTap }, { backgroundColor: black, width: '40px', borderRadius: '9999px' }],
  [
    'iconButton',
    { onTap, variant: 'secondary', size: 'tiny' },
    { backgroundColor: 'rgba(255, 255, 255, 0.898)', width: '24px' },
  ],
  [
    'iconButton',
    { onTap, variant: 'inherit', elevation: 'elevated' },
    { backgroundColor: none, boxShadow: 'rgba(0, 0, 0, 0.157) 0px 0px 16px 0px' },
  ],
  ['iconButton', { variant: 'secondary' }, { backgroundColor: pale, borderWidth: '0px', boxShadow: 'none' }],
  [
    'iconButton',
    { styleOverrides: 'big', stylesOverrides: { backgroundColor: 'qx-color-neutral-0' } },
    { backgroundColor: white },
  ],
  [
    'textButton',
    { onPressed: onTap, label: 'Go', styleOverrides: { defaultLabelColor: 'qx-color-neutral-0' } },
    { color: white },
  ],
])('a %s with %o has the styles %o', (type, parameters, styles) => {
  const { button, remove } = draw(type, { text: 'Go', ...parameters });
  expect(getComputedStyle(button)).toMatchObject(styles);
  remove();
});

test('a tap, Enter and the space bar run the action of a button', async () => {
  const { button, runs, remove } = draw('button', { text: 'Go', onTap });
  await userEvent.click(button);
  await userEvent.keyboard('{Enter} ');
  expect(runs.map(({ action }) => action.url)).toEqual(['/cart', '/cart', '/cart']);
  remove();
});

test.each<[type: string, parameters: (onTap: object) => object]>([
  ['button', (onTap) => ({ text: 'Order', onTap })],
  ['gestureDetector', (action) => ({ action, child: { type: 'text', parameters: { text: 'Order' } } })],
])(
  'a tap on a %s orders for the total that was shown when the finger came down, and the next tap for the new total',
  async (type, parametersOf) => {
    const node = (sum: string) => ({
      type,
      parameters: parametersOf({ type: 'post', url: '/order', parameters: { sum } }),
    });
    const { element, runs, redraw, remove } = drawNodes([node('10')]);
    const button = element.querySelector('button') as HTMLElement;
    await tap(button.parentElement as HTMLElement, () => redraw([node('15')]));
    button.click();
    expect(runs.map(({ action }) => action.parameters?.sum)).toEqual(['10', '15']);
    remove();
  },
);

test.each(['loading', 'disabled'])(
  'a tap on a %s button does nothing, even if a response enables it meanwhile',
  async (state) => {
    const node = (sum: string, isOn: boolean) => ({
      type: 'button',
      key: 'x',
      parameters: { text: `Order ${sum}`, onTap: { type: 'post', url: '/order', parameters: { sum } }, [state]: isOn },
    });
    const { find, runs, redraw, remove } = drawNodes([node('10', true)]);
    const button = find('x_button');
    await tap(button, () => redraw([node('15', false)]));
    expect(runs).toEqual([]);
    button.click();
    expect(runs.map(({ action }) => action.parameters?.sum)).toEqual(['15']);
    remove();
  },
);

test.each(['loading', 'disabled'])(
  'a button that is %s after a press keeps its width and the focus, and ignores a second press',
  async (state) => {
    const node = (isOn: boolean) => ({
      type: 'button',
      key: 'x',
      parameters: { text: 'Add to basket', onTap, [state]: isOn },
    });
    const { find, runs, redraw, remove } = drawNodes([node(false)]);
    const button = find('x_button');
    const { width } = button.getBoundingClientRect();
    button.focus();
    redraw([node(true)]);
    // The browser takes the focus from disabled elements when it draws the next frame.
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    expect(button.getBoundingClientRect().width).toBe(width);
    expect(document.activeElement).toBe(button);
    await userEvent.keyboard('{Enter}');
    button.click();
    expect(runs).toEqual([]);
    remove();
  },
);

test.each([
  ['button', { text: 'Go', onTap, disabled: true }],
  ['iconButton', { icon: { iconName: 'x' } }],
  ['textButton', { label: 'Go' }],
  ['textLink', { text: 'Go' }],
])('a disabled %s ignores taps and cannot get the focus', async (type, parameters) => {
  const { button, runs, remove } = draw(type, parameters);
  button.click();
  await userEvent.tab();
  expect(document.activeElement).not.toBe(button);
  expect(button.disabled).toBe(true);
  expect(runs).toEqual([]);
  remove();
});

test.each([
  [{}, 'Google'],
  [{ socialIcon: 'messeger' }, 'Messeger'],
  [{ socialIcon: 'messenger' }, 'Google'],
])('a social button with %o shows the logo of %s', async (parameters, name) => {
  const { button, remove } = draw('button', { text: 'Sign in', iconType: 'social', onTap, ...parameters });
  const logo = button.querySelector('img');
  expect(logo?.src).toContain(`/social_icon/${name}.svg`);
  await expect.poll(() => logo?.naturalWidth).toBeGreaterThan(0);
  remove();
});

test.each([
  ['Go', true],
  ['', false],
])('a tap next to a link with the text "%s" presses the link: %s', (text, takes) => {
  const link = { type: 'textLink', key: 'x', parameters: { text, onTap } };
  const { find, remove } = drawNodes([{ type: 'container', parameters: { margin: '40', child: link } }]);
  const { left, top } = find('x').getBoundingClientRect();
  expect(find('x').contains(document.elementFromPoint(left + 2, top - 2))).toBe(takes);
  remove();
});

test('a tap on a small control never presses the control next to it', async () => {
  const action = (url: string) => ({ type: 'navigation', url });
  const keys = ['a', 'b', 'c'];
  const icons = keys.map((key) => ({
    type: 'iconButton',
    key,
    parameters: { size: 'tiny', icon: { iconName: 'x' }, onTap: action(key) },
  }));
  const links = ['d', 'e', 'f'].map((key) => ({
    type: 'textLink',
    key,
    parameters: { text: key, action: action(key), styleOverrides: { padding: 'qx-space-0' } },
  }));
  const stars = { type: 'rating', key: 'r', parameters: { styleOverrides: { iconSize: 20 } } };
  const children = [{ type: 'row', parameters: { children: icons } }, ...links, stars];
  const { find, runs, remove } = drawNodes([{ type: 'column', parameters: { children } }]);
  for (const key of ['a', 'b', 'c', 'd', 'e', 'f']) await tap(find(key));
  await expect.poll(() => runs.map(({ action }) => action.url)).toEqual(['a', 'b', 'c', 'd', 'e', 'f']);
  await tap(find('r_rating_bar_rating_2'));
  await expect.poll(() => find('r').querySelector<HTMLInputElement>(':checked')?.ariaLabel).toBe('2 / 5');
  remove();
});

test('a button next to a long text keeps its width', () => {
  const button = (key: string) => ({ type: 'button', key, parameters: { text: 'Add', onTap } });
  const text = { type: 'text', parameters: { text: 'Organic bananas from the sunny side of the green island' } };
  const row = (...children: object[]) => ({ type: 'row', parameters: { children } });
  const { find, remove } = drawNodes([
    button('free'),
    row({ type: 'column', parameters: { children: [text] } }, button('x')),
    row({ type: 'card', parameters: { child: row({ type: 'expanded', parameters: { child: text } }, button('y')) } }),
  ]);
  const [free = 0, ...narrow] = ['free', 'x', 'y'].map((key) => find(`${key}_button`).getBoundingClientRect().width);
  for (const width of narrow) expect(width).toBeCloseTo(free, -1);
  remove();
});

test('a text button in a wide column has its leading icon at the start of the line', () => {
  const link = {
    type: 'textButton',
    key: 'x',
    parameters: { label: 'Recipe', iconPosition: 'leading', onPressed: onTap },
  };
  const { find, remove } = drawNodes([
    { type: 'column', parameters: { crossAxisAlignment: 'stretch', children: [link] } },
  ]);
  expect(find('x_label').getBoundingClientRect().left).toBeLessThan(40);
  expect(find('x').lastElementChild?.getBoundingClientRect().left).toBe(8);
  remove();
});

test('a long button text wraps at a large font size, and nothing is cut off', async () => {
  document.documentElement.style.fontSize = '200%';
  const { button, find, remove } = draw('button', { text: 'Add all products of your last order', onTap });
  const text = find('x_button_text');
  await expect.poll(() => text.getBoundingClientRect().height).toBeGreaterThan(50);
  expect(text.scrollWidth).toBe(text.clientWidth);
  expect(button.getBoundingClientRect().bottom).toBeGreaterThan(text.getBoundingClientRect().bottom);
  document.documentElement.style.fontSize = '';
  remove();
});

test.each(['Agregar', 'Agregar al carrito'])(
  'a narrow button with the text "%s" breaks no word at a large font size',
  async (label) => {
    document.documentElement.style.fontSize = '200%';
    const button = {
      type: 'button',
      key: 'x',
      parameters: { text: label, size: 'small', shrinkWrapText: false, onTap },
    };
    const { find, remove } = drawNodes([{ type: 'container', parameters: { width: 104, child: button } }]);
    const text = find('x_button_text');
    const word = document.createRange();
    word.setStart(text.firstChild as Node, 0);
    word.setEnd(text.firstChild as Node, 'Agregar'.length);
    const fits = () => [...word.getClientRects()].map(({ width }) => Math.floor(width) <= text.clientWidth);
    await expect.poll(fits).toEqual([true]);
    document.documentElement.style.fontSize = '';
    remove();
  },
);

test('with forced colours, shapes without a text keep their colour, and icons get the colour of texts', async () => {
  const emulate = (value: string) =>
    cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] });
  const styleOverrides = { color: 'qx-color-neutral-0' };
  const { find, remove } = drawNodes([
    { type: 'indicator', key: 'dot', parameters: {} },
    { type: 'icon', key: 'icon', parameters: { iconName: 'gift', styleOverrides } },
    { type: 'text', key: 'words', parameters: { text: 'Words' } },
  ]);
  const colors = () => {
    const [dot, icon, words] = ['dot', 'icon', 'words'].map((key) => getComputedStyle(find(key)));
    return { dot: dot?.backgroundColor, icon: icon?.stroke, words: words?.color };
  };
  const usual = colors();
  await emulate('active');
  const forced = colors();
  await emulate('none');
  remove();
  expect(forced.dot).toBe(usual.dot);
  expect(forced.icon).toBe(forced.words);
});

const cancel = { type: 'button', key: 'cancel', parameters: { text: 'Cancel', onTap } };
const order = (total: number, key = 'order', more: object = {}) => {
  const post = { type: 'post', url: '/order', parameters: { total: String(total) } };
  return { type: 'button', key, parameters: { text: `Order for $${total}`, onTap: post, ...more } };
};
const bar = (key: string, ...children: unknown[]) => ({ type: 'row', key, parameters: { children } });

test.each<[what: string, before: unknown[], after: unknown[]]>([
  ['with another total', [cancel, order(10)], [cancel, order(12)]],
  ['with another total and key', [cancel, order(10)], [cancel, order(12, 'pay')]],
  ['below another button', [order(10)], [cancel, order(12)]],
  ['without the button above it', [cancel, order(10)], [order(12)]],
  ['in a bar with another key', [bar('total-10', cancel, order(10))], [bar('total-12', order(12))]],
  ['without its action', [order(10)], [order(10, 'order', { onTap: undefined })]],
  ['with a new action', [order(10, 'order', { onTap: undefined })], [order(10)]],
])('a new page keeps the <button> element of a button that comes %s', (_, before, after) => {
  const drawn = drawNodes(before);
  const find = () => [...drawn.element.querySelectorAll('button')].find(({ textContent }) => textContent !== 'Cancel');
  const button = find();
  drawn.redraw(after);
  expect(button).toBeTruthy();
  expect(find()).toBe(button);
  drawn.remove();
});
