import { afterEach, expect, test } from 'vitest';
import { tap as press } from '../../../tests/finger';
import { type Drawn, drawNodes, openOnScreen } from '../testing';

let drawn: Drawn;
afterEach(() => drawn?.remove());

/** The position and size of each node by its key: [left, top, width, height] in pixels. */
type Positions = Readonly<Record<string, readonly [x: number, y: number, width: number, height: number]>>;

const row = (children: unknown[], more = {}) => ({ type: 'row', key: 'row', parameters: { children, ...more } });
const column = (children: unknown[], more = {}) => ({
  type: 'column',
  key: 'column',
  parameters: { children, ...more },
});
const wrapped = (type: string, child: unknown, more = {}) => ({ type, parameters: { child, ...more } });
const box = (key: string, width: number, height: number) => ({ type: 'sizedBox', key, parameters: { width, height } });
const tap = { action: { url: '/tap' } };
const words = { type: 'text', key: 'words', parameters: { text: 'Sparkling water without sugar' } };
const pay = { type: 'button', key: 'pay', parameters: { text: 'Pay with another card', onTap: { url: '/tap' } } };
const picture = '/trelliq_core/social_icon/Google.svg';
const image = (key: string, more = {}) => ({ type: 'image', key, parameters: { path: picture, ...more } });
const themed = (child: unknown) => wrapped('theme', child, { data: {} });
const ofHeight = (height: number, child: unknown) => wrapped('container', child, { height });

test.each<[name: string, node: unknown, positions: Positions]>([
  [
    'a row fills the width of a column that centres its children, even with a tap area and a padding between them',
    column([
      wrapped('gestureDetector', wrapped('padding', row([box('a', 50, 20)]), { padding: 16 }), { action: null }),
    ]),
    { row: [16, 16, 358, 20], a: [16, 16, 50, 20] },
  ],
  [
    'a column is as wide as its widest child',
    column([{ ...column([box('a', 100, 20), box('b', 60, 20)], { crossAxisAlignment: 'start' }), key: 'inner' }]),
    { inner: [145, 0, 100, 40], b: [145, 20, 60, 20] },
  ],
  [
    'a row in a row takes what it needs',
    row([{ ...row([box('a', 50, 20)]), key: 'inner' }, box('b', 50, 20)], { mainAxisAlignment: 'spaceBetween' }),
    { inner: [0, 0, 50, 20], b: [340, 0, 50, 20] },
  ],
  [
    'flexible children share the free space',
    row([
      box('a', 90, 20),
      wrapped('expanded', { type: 'container', key: 'b', parameters: { height: 20 } }),
      { type: 'spacer', key: 'c', parameters: { flex: 2 } },
    ]),
    { b: [90, 0, 100, 20], c: [190, 10, 200, 0] },
  ],
  [
    'a flexible child takes no more than it needs, and doesn’t change the share of the others',
    row([wrapped('flexible', box('a', 50, 20)), wrapped('expanded', box('b', 50, 20)), box('c', 90, 20)]),
    { a: [0, 0, 50, 20], b: [50, 0, 150, 20], c: [200, 0, 90, 20] },
  ],
  [
    'children with flex 0 take what they need',
    row([
      { type: 'flexible', parameters: { flex: 0, child: box('a', 50, 20) } },
      { type: 'expanded', parameters: { flex: 0, child: box('b', 60, 20) } },
      wrapped('expanded', box('c', 50, 20)),
    ]),
    { a: [0, 0, 50, 20], b: [50, 0, 60, 20], c: [110, 0, 280, 20] },
  ],
  [
    'an empty container with a height and a colour is a line across the page, but with only one of them it is invisible',
    column([
      { type: 'container', key: 'a', parameters: { height: 2, color: 'qx-color-neutral-40' } },
      { type: 'container', key: 'b', parameters: { color: 'qx-color-neutral-40' } },
      { type: 'container', key: 'c', parameters: { height: 2 } },
    ]),
    { a: [0, 0, 390, 2], b: [195, 2, 0, 0], c: [195, 2, 0, 2] },
  ],
  [
    'in the direction in which the page scrolls, an expanded child is as high as it needs',
    column([box('a', 50, 20), wrapped('expanded', box('b', 50, 30)), box('c', 50, 20)]),
    { b: [170, 20, 50, 30], c: [170, 50, 50, 20] },
  ],
  [
    'a column next to something higher is in the middle',
    row([box('a', 50, 60), column([box('b', 50, 20)])]),
    { b: [50, 20, 50, 20] },
  ],
  [
    'a column in a box of a fixed height fills the height, even with a padding around it',
    ofHeight(
      100,
      row([box('a', 50, 60), wrapped('expanded', wrapped('padding', column([box('b', 50, 20)]), { padding: 8 }))]),
    ),
    { a: [0, 20, 50, 60], column: [58, 8, 324, 84], b: [195, 8, 50, 20] },
  ],
  [
    'a spacer takes the free space in a column of a fixed height',
    ofHeight(100, column([box('a', 50, 20), { type: 'spacer', parameters: {} }, box('b', 50, 20)])),
    { b: [170, 80, 50, 20] },
  ],
  [
    'center puts its child in the middle of a box',
    ofHeight(100, wrapped('center', box('a', 50, 20))),
    { a: [170, 40, 50, 20] },
  ],
  [
    'align with factors is a multiple of the size of its child',
    row([
      {
        type: 'align',
        key: 'a',
        parameters: { alignment: 'bottomRight', width: 2, height: 3, child: box('b', 50, 20) },
      },
    ]),
    { a: [0, 0, 100, 60], b: [50, 40, 50, 20] },
  ],
  [
    'align with a factor for the height only is as wide as the page',
    {
      type: 'align',
      key: 'a',
      parameters: { alignment: 'centerRight', height: 2, child: box('b', 50, 20) },
    },
    { a: [0, 0, 390, 40], b: [340, 10, 50, 20] },
  ],
  [
    'the child of a container is as high as the minimum height',
    row([
      wrapped(
        'container',
        { type: 'container', key: 'a', parameters: { width: 50, child: box('b', 50, 20) } },
        { constraints: { minHeight: 80 } },
      ),
    ]),
    { a: [0, 0, 50, 80] },
  ],
  [
    'the margin of a container is in the order left, top, right, bottom',
    row([
      {
        type: 'container',
        key: 'a',
        parameters: { margin: '10,20,30,40', padding: '5', child: box('b', 50, 20) },
      },
    ]),
    { row: [0, 0, 390, 90], a: [10, 20, 60, 30], b: [15, 25, 50, 20] },
  ],
  [
    'a negative margin is ignored',
    column([box('b', 50, 20), { type: 'container', key: 'a', parameters: { margin: '-30', child: box('c', 50, 20) } }]),
    { b: [170, 0, 50, 20], c: [170, 20, 50, 20] },
  ],
  [
    'a container keeps to its constraints',
    column([
      { type: 'container', key: 'a', parameters: { constraints: { maxWidth: 200, minHeight: 50 }, child: row([]) } },
    ]),
    { a: [95, 0, 200, 50] },
  ],
  [
    'a box without a size is as wide as the page',
    column([{ type: 'sizedBox', key: 'a', parameters: { height: 20 } }]),
    { a: [0, 0, 390, 20] },
  ],
  [
    'a box without a height is as high as the screen without the top bar',
    column([{ type: 'sizedBox', key: 'a', parameters: { width: 20 } }]),
    { a: [185, 0, 20, 844 - 56] },
  ],
  [
    'a stack is as large as its largest child, and positioned children are placed relative to its edges',
    row([
      {
        type: 'stack',
        key: 'a',
        parameters: {
          alignment: 'bottomCenter',
          children: [
            box('b', 100, 60),
            box('c', 50, 20),
            { type: 'positioned', key: 'd', parameters: { top: -5, right: 10, child: box('e', 20, 20) } },
            { type: 'positioned', key: 'f', parameters: { left: 10, right: 20, child: row([]) } },
          ],
        },
      },
    ]),
    { a: [0, 0, 100, 60], c: [25, 40, 50, 20], d: [70, -5, 20, 20], f: [10, 60, 70, 0] },
  ],
  [
    'a wrap starts a new line when there is no more space',
    {
      type: 'wrap',
      parameters: { spacing: 10, runSpacing: 5, children: [box('a', 200, 20), box('b', 200, 20), box('c', 100, 20)] },
    },
    { b: [0, 25, 200, 20], c: [210, 25, 100, 20] },
  ],
  [
    'an aspect ratio of 2 in the middle of a low box is limited by the height',
    ofHeight(
      100,
      wrapped('center', { type: 'aspectRatio', key: 'a', parameters: { aspectRatio: 2, child: box('b', 0, 0) } }),
    ),
    { a: [95, 0, 200, 100] },
  ],
  [
    'an aspect ratio of 2 in a row is limited by the width',
    row([wrapped('expanded', { type: 'aspectRatio', key: 'a', parameters: { aspectRatio: 2, child: column([]) } })]),
    { a: [0, 0, 390, 195], column: [0, 0, 390, 195] },
  ],
  [
    'in a row of a fixed height, the aspect ratio determines the width, even with tap areas around',
    ofHeight(
      100,
      row([
        wrapped('gestureDetector', { type: 'aspectRatio', key: 'a', parameters: { aspectRatio: 1.5 } }, tap),
        wrapped('gestureDetector', image('b'), tap),
        wrapped('container', wrapped('gestureDetector', image('c', { customAspectRatioValue: '1:2' }), tap)),
        column([image('d', { customAspectRatioValue: '3:4' })]),
      ]),
    ),
    { a: [0, 0, 150, 100], b: [150, 0, 100, 100], c: [250, 0, 50, 100], d: [300, 0, 75, 100] },
  ],
  [
    'the fit "expand" makes all children as large as the stack, whatever size they have',
    ofHeight(100, { type: 'stack', parameters: { fit: 'expand', children: [box('a', 50, 20)] } }),
    { a: [0, 0, 390, 100] },
  ],
  [
    'the fit "passthrough" makes children as large as the stack only if the stack has to fill its parent',
    column([
      wrapped(
        'sizedBox',
        { type: 'stack', parameters: { fit: 'passthrough', children: [box('a', 50, 20)] } },
        { height: 100 },
      ),
      {
        type: 'stack',
        parameters: { fit: 'passthrough', alignment: 'bottomEnd', children: [box('b', 100, 60), box('c', 50, 20)] },
      },
    ]),
    { a: [0, 0, 390, 100], b: [145, 100, 100, 60], c: [195, 140, 50, 20] },
  ],
  [
    'a theme around a column doesn’t change the layout',
    ofHeight(100, themed(column([box('a', 50, 20), { type: 'spacer', parameters: {} }, box('b', 50, 20)]))),
    { column: [0, 0, 390, 100], b: [170, 80, 50, 20] },
  ],
  [
    'a flexible child keeps its share with a theme or a tap area around it',
    row([
      box('a', 90, 20),
      themed(wrapped('expanded', box('b', 50, 20), { flex: 2 })),
      wrapped('gestureDetector', themed(wrapped('flexible', box('c', 20, 20))), tap),
      themed(wrapped('productProvider', { type: 'spacer', key: 'd', parameters: {} })),
    ]),
    { b: [90, 0, 150, 20], c: [240, 0, 20, 20], d: [260, 10, 75, 0] },
  ],
  [
    'a spacer inside a theme takes the free space in a column of a fixed height',
    ofHeight(
      100,
      column([box('a', 50, 20), themed({ type: 'spacer', parameters: {} }), box('b', 50, 20)], {
        mainAxisSize: 'min',
      }),
    ),
    { b: [170, 80, 50, 20] },
  ],
  [
    'a list can centre its rows',
    { type: 'listView', parameters: { center: true, topPadding: 0, children: [box('a', 50, 20)] } },
    { a: [170, 0, 50, 20] },
  ],
])('%s', (_, node, positions) => {
  drawn = drawNodes([node]);
  expect(drawn.problems).toEqual([]);
  expect(readPositions(Object.keys(positions))).toEqual(positions);
});

test.each([
  ['text', { text: 'Sale' }],
  ['container', { width: 100, height: 60 }],
])('the last child of a stack is on top, even if it is a %s', (type, parameters) => {
  const card = { type: 'card', parameters: { child: box('a', 100, 60) } };
  const children = [{ type: 'positioned', parameters: { child: card } }, card, { type, key: 'b', parameters }];
  drawn = drawNodes([{ type: 'stack', parameters: { children } }]);
  expect(document.elementFromPoint(5, 5)).toBe(drawn.find('b'));
});

test.each<[name: string, node: unknown, positions: Positions]>([
  ['a row begins at the left', row([box('a', 50, 20), box('b', 50, 20)]), { a: [0, 0, 50, 20], b: [50, 0, 50, 20] }],
  [
    'a row with a text direction of its own begins at the right',
    row([box('a', 50, 20), box('b', 50, 20)], { textDirection: 'rtl', mainAxisAlignment: 'end' }),
    { a: [50, 0, 50, 20], b: [0, 0, 50, 20] },
  ],
  [
    'a column begins at the right',
    column([box('a', 50, 20)], { crossAxisAlignment: 'start', mainAxisSize: 'min' }),
    { a: [340, 0, 50, 20] },
  ],
  [
    'a column with a text direction of its own begins at the left',
    column([box('a', 50, 20)], { crossAxisAlignment: 'start', textDirection: 'ltr' }),
    { a: [0, 0, 50, 20] },
  ],
  [
    'left alignment and left padding stay on the left',
    wrapped('align', wrapped('padding', box('a', 50, 20), { paddingLeft: 16 }), { alignment: 'centerLeft' }),
    { a: [16, 0, 50, 20] },
  ],
])('in a right-to-left page, %s', (_, node, positions) => {
  drawn = drawNodes([node], { direction: 'rtl' });
  expect(readPositions(Object.keys(positions))).toEqual(positions);
});

test('with transformHitTests false, a moved child reacts to taps at its old position', async () => {
  const button = (key: string) => wrapped('gestureDetector', box(key, 50, 20), { action: { url: key } });
  const offset = { dx: 250, dy: 0 };
  const moved = wrapped('transformTranslate', button('a'), { offset, transformHitTests: false });
  drawn = drawNodes([row([{ ...moved, key: 'place' }, button('b')])]);
  for (const key of ['place', 'a', 'b']) await press(drawn.find(key));
  await expect.poll(() => drawn.runs.map(({ action }) => action.url)).toEqual(['a', 'b']);
});

test('long texts wrap instead of pushing other children off a small screen', () => {
  const text = { type: 'text', parameters: { text: 'Sparkling water without sugar, six bottles of 1.5 litres' } };
  drawn = drawNodes([row([box('a', 64, 64), column([text, row([text, text])]), box('b', 24, 24)])], { width: 320 });
  expect(readPositions(['a', 'b'])).toMatchObject({
    a: [0, expect.anything(), 64, 64],
    b: [296, expect.anything(), 24, 24],
  });
});

test.each<[name: string, children: unknown[]]>([
  ['an expanded text and a button', [wrapped('expanded', words), pay]],
  ['a box, a text, a button and a box', [box('a', 64, 64), column([words]), pay, box('b', 40, 40)]],
  [
    'a box, an expanded text, a button and a box',
    [box('a', 64, 64), wrapped('expanded', words), pay, box('b', 40, 40)],
  ],
])('with text twice as large, everything in a row is still visible: %s', (_, children) => {
  document.documentElement.style.fontSize = '200%';
  drawn = drawNodes([row(children)], { width: 320 });
  const { words: text = [], pay: button = [] } = readPositions(['words', 'pay']);
  const end = Math.max(...[...drawn.find('row').children].map((child) => child.getBoundingClientRect().right));
  document.documentElement.style.fontSize = '';
  expect(text[2]).toBeGreaterThan(110);
  expect(button[2]).toBeGreaterThan(60);
  expect(end).toBeLessThanOrEqual(320);
});

test('with text twice as large, a button next to a picture and a text still shows its whole word', () => {
  document.documentElement.style.fontSize = '200%';
  const add = { type: 'button', key: 'add', parameters: { text: 'Add', onTap: { url: '/tap' } } };
  const gap = box('gap', 12, 0);
  drawn = drawNodes([row([box('picture', 64, 64), gap, wrapped('expanded', words), gap, add])], { width: 256 });
  const { width, right } = drawn.find('add').getBoundingClientRect();
  document.documentElement.style.fontSize = '';
  expect(width).toBeGreaterThan(90);
  expect(right).toBeLessThanOrEqual(256);
});

test('a wrap is as wide as its widest line, also after the page has changed its width', async () => {
  const children = [box('a', 100, 20), box('b', 80, 20), box('c', 50, 20)];
  drawn = drawNodes([wrapped('center', { type: 'wrap', key: 'wrap', parameters: { children, spacing: 10 } })]);
  for (const [page, wrap, last] of [
    [230, [20, 0, 190, 40], [20, 20, 50, 20]],
    [170, [15, 0, 140, 40], [105, 20, 50, 20]],
    [350, [50, 0, 250, 20], [250, 0, 50, 20]],
  ] as const) {
    drawn.element.style.width = `${page}px`;
    await expect.poll(() => readPositions(['wrap', 'c'])).toEqual({ wrap, c: last });
  }
});

test('fittedBox scales its child to the size of the box', async () => {
  const fitted = (fit: string) => ({
    type: 'container',
    parameters: { width: 100, height: 100, child: wrapped('fittedBox', box(fit, 200, 50), { fit }) },
  });
  const fits = ['contain', 'cover', 'fill', 'none', 'scaleDown', 'fitHeight'];
  drawn = drawNodes([row(fits.slice(0, 3).map(fitted)), row(fits.slice(3).map(fitted))]);
  await expect
    .poll(() => readPositions(fits))
    .toEqual({
      contain: [0, 37.5, 100, 25],
      cover: [-50, 0, 400, 100],
      fill: [200, 0, 100, 100],
      none: [-50, 125, 200, 50],
      scaleDown: [100, 137.5, 100, 25],
      fitHeight: [50, 100, 400, 100],
    });
});

test.each<[place: string, around: (child: unknown) => unknown, width: string, height: string]>([
  ['a page', (child) => column([child]), '390.0', 'Infinity'],
  ['a row', (child) => row([child]), 'Infinity', 'Infinity'],
  [
    'a centred box that is as small as its child',
    (child) => wrapped('center', wrapped('opacity', child, { opacity: 1 })),
    '390.0',
    'Infinity',
  ],
  [
    'a low box',
    (child) => wrapped('container', row([wrapped('expanded', child)]), { height: 90, padding: '5' }),
    '380.0',
    '80.0',
  ],
  [
    'a part of the page that is drawn smaller',
    (child) => wrapped('transformScale', ofHeight(90, child), { scale: 0.1 }),
    '390.0',
    '90.0',
  ],
])(
  'layoutBuilder reports the available space once, and again after a change: in %s',
  async (_, around, width, height) => {
    const callbacks = { widthCallback: { url: '/width' }, heightCallback: { url: '/height' } };
    drawn = drawNodes([around(wrapped('layoutBuilder', box('a', 50, 20), callbacks))]);
    const before = drawn.find('a').offsetWidth;
    const reported = () => drawn.runs.map(({ action, event }) => [action.url, event.values, event.input]);
    await expect.poll(reported).toEqual([
      ['/height', { height }, height],
      ['/width', { width }, width],
    ]);
    expect(drawn.find('a').offsetWidth).toBe(before);
    if (width === 'Infinity') return;
    drawn.element.style.width = '300px';
    const narrower = `${Number(width) - 90}.0`;
    await expect.poll(() => reported().slice(2)).toEqual([['/width', { width: narrower }, narrower]]);
  },
);

test.each<[type: string, more: object]>([
  ['column', { crossAxisAlignment: 'start' }],
  ['column', { crossAxisAlignment: 'center' }],
  ['column', { crossAxisAlignment: 'stretch' }],
  ['column', { crossAxisAlignment: 'end', textDirection: 'rtl' }],
  ['listView', {}],
  ['listView', { center: true }],
  ['sliverList', {}],
])('the last rows of a long %s with %j have the same layout as the first', async (type, more) => {
  const rows = (part: string) => [
    box(`${part} box`, 50, 20),
    { ...row([box('a', 50, 20), wrapped('expanded', box('b', 50, 20))]), key: `${part} row` },
    { type: 'card', key: `${part} card`, parameters: { child: { type: 'text', parameters: { text: 'Today' } } } },
    { type: 'divider', key: `${part} line` },
    { ...column([box('c', 70, 20)], { crossAxisAlignment: 'end' }), key: `${part} column` },
  ];
  const children = [
    ...rows('first'),
    ...Array.from({ length: 50 }, (_, index) => box(`${index}`, 10, 1)),
    ...rows('last'),
  ];
  drawn = drawNodes([wrapped('padding', { type, parameters: { children, ...more } }, { padding: 16 })]);
  const isDrawn = () => drawn.element.querySelector('[data-testid="last column"]') !== null;
  await expect.poll(isDrawn).toBe(true);
  const [first, last] = ['first', 'last'].map((part) =>
    Object.values(readPositions(rows(part).map(({ key }) => key))).map(([x, , width, height]) => [x, width, height]),
  );
  expect(last).toEqual(first);
});

test('a box that fills the width keeps its margins inside the page, tabs, lists and sections', async () => {
  const { host, element, close } = openOnScreen();
  const words = { type: 'text', parameters: { text: 'x' } };
  const box = (key: string) => ({ ...wrapped('container', words, { alignment: 'center', margin: '12' }), key });
  const body = [
    box('page'),
    { type: 'tabs', parameters: { titles: ['a'], contents: [box('tab')] } },
    wrapped('refreshIndicator', box('pulled'), { onRefresh: { url: '/new' } }),
    wrapped('optionSelect', box('option'), { shrinkWrap: false }),
    { type: 'expansionTile', parameters: { title: box('title') } },
  ];
  await host.answer('action:load_page', { render: { body } });
  const room = (key: string) => {
    const place = element.querySelector(`[data-testid="${key}"]`);
    return (place?.parentElement?.getBoundingClientRect().right ?? 0) - (place?.getBoundingClientRect().right ?? 0);
  };
  const keys = ['page', 'tab', 'pulled', 'option', 'title'];
  await expect.poll(() => keys.map(room)).toEqual(keys.map(() => 12));
  close();
});

test('texts follow the font size of the phone only within the limits of mediaQuery', () => {
  document.documentElement.style.fontSize = '200%';
  const text = (key: string, more = {}) => ({ type: 'text', key, parameters: { text: 'Today', ...more } });
  const own = { styleOverrides: { fontSize: 16, lineHeight: 24 } };
  drawn = drawNodes([
    text('free'),
    wrapped('mediaQuery', text('fixed')),
    wrapped('mediaQuery', text('some'), { maxTextScaleFactor: 1.5 }),
    wrapped('mediaQuery', text('own', own), { maxTextScaleFactor: 1.5 }),
    wrapped('mediaQuery', wrapped('mediaQuery', text('inner', own), { maxTextScaleFactor: 1.5 })),
  ]);
  const sizes = ['free', 'fixed', 'some', 'own', 'inner'].map((key) => getComputedStyle(drawn.find(key)).fontSize);
  const { lineHeight } = getComputedStyle(drawn.find('own'));
  document.documentElement.style.fontSize = '';
  expect([...sizes, lineHeight]).toEqual(['32px', '16px', '24px', '24px', '16px', '36px']);
});

function readPositions(keys: readonly string[]): Positions {
  const page = drawn.element.getBoundingClientRect();
  return Object.fromEntries(
    keys.map((key) => {
      const { left, top, width, height } = drawn.find(key).getBoundingClientRect();
      return [key, [left - page.left, top - page.top, width, height] as const];
    }),
  );
}
