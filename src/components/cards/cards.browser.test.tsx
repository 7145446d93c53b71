/*
 * Draws cards, headers, list items, tiles and dividers in a real browser and checks what only a
 * browser can tell: measured boxes, computed styles, focus and accessible names. Most tests go
 * through `draw`, which puts one node on the page and hands back ways to find its elements and the
 * URLs of the actions that ran. Expected numbers are pixels and depend on the theme and the style
 * sheets as well as on the components. Each test calls `remove` at its end, so that the next one
 * does not find elements left over from it.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { drawNodes } from '../testing';

const openUrl = (url: string) => ({ type: 'navigation', url });
const label = (text: string) => ({ type: 'text', parameters: { text } });

/**
 * The node gets the key "x", so its root is found as "x" and its parts under names such as
 * "x_image". `styles` is live: it has to be read before `remove`, since an element outside the
 * page has no computed values.
 */
function draw(type: string, parameters: object, options = {}) {
  const drawn = drawNodes([{ type, key: 'x', parameters }], options);
  return {
    ...drawn,
    styles: getComputedStyle(drawn.find('x')),
    // This is a function because actions run after drawing; each call reads the list as it is by
    // then.
    urls: () => drawn.runs.map(({ action }) => action.url),
  };
}

test('a tap on a card runs its action, except on a button inside, and the other texts are its name', async () => {
  const add = { type: 'button', key: 'add', parameters: { text: 'Add', onTap: { url: '/add' } } };
  const oldPrice = { type: 'text', key: 'old', parameters: { text: '$5', decorations: ['lineThrough'] } };
  const child = { type: 'column', parameters: { children: [label('Cola'), oldPrice, add] } };
  const { find, element, urls, remove } = draw('card', { onPressed: openUrl('/cola'), child });
  // The first span is the text "Cola", which has no action of its own, so this click has to reach
  // the card.
  element.querySelector('span')?.click();
  find('add_button').click();
  await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  // One entry for each step: the click on the text, the click on the button, and Enter on the card
  // that Tab has focused. If the button's click also reached the card, there would be a second
  // "/cola" after "/add".
  expect(urls()).toEqual(['/cola', '/add', '/cola']);
  await expect.element(page.getByRole('button', { name: 'Cola', exact: true })).toHaveFocus();
  // Screen readers would otherwise read the name of the card twice.
  expect(element.querySelector('span')?.closest('[aria-hidden=true]')).not.toBeNull();
  // The struck-through price and the button are not part of the name "Cola". If they were hidden
  // as well, screen readers would not read them at all.
  for (const readSeparately of ['old', 'add_button'])
    expect(find(readSeparately).closest('[aria-hidden=true]')).toBeNull();
  remove();
});

test('a card shows nothing in place of a background image that cannot be loaded', async () => {
  const { element, problems, remove } = draw('card', { backgroundImage: '/nothing.png', child: label('Cola') });
  // Loading fails some time after drawing. Without this wait, the next check could run before the
  // picture has had a chance to fail.
  await expect.poll(() => problems.length).toBe(1);
  expect(element.querySelector('[data-testid=x_image]')).toBeNull();
  remove();
});

// `border` is "none" unless given, which is why the first row yields no shadow and a width of 3
// yields "0px". "radius5" falls back to the default "radius4", here 16px. The two colour rows have
// a child because the record of older properties requires one.
test.each([
  [
    'with "elevation025" has no shadow, even if its styles have one',
    { elevation: 'elevation025', styleOverrides: { boxShadow: {} } },
    'boxShadow',
    'none',
  ],
  [
    'draws a shadow without properties as a black outline',
    { styleOverrides: { boxShadow: {} } },
    'boxShadow',
    'rgb(0, 0, 0) 0px 0px 0px 1px',
  ],
  ['has no border if only the width is given', { styleOverrides: { borderWidth: 3 } }, 'borderWidth', '0px'],
  ['draws the border "thin"', { border: 'thin' }, 'borderWidth', '2px'],
  ['ignores an unknown "cornerRadius"', { cornerRadius: 'radius5' }, 'borderRadius', '16px'],
  [
    'understands older colour names',
    { child: label(''), backgroundColor: 'gray_200' },
    'backgroundColor',
    'rgb(242, 242, 242)',
  ],
  ['ignores an unknown colour', { child: label(''), backgroundColor: 'mud' }, 'backgroundColor', 'rgb(255, 255, 255)'],
] as const)('a card %s', (_, parameters, property, value) => {
  const { styles, remove } = draw('card', parameters);
  expect(styles[property]).toBe(value);
  remove();
});

test.each([
  ['reaches its edges', { type: 'header', parameters: { title: label('Order') } }, 0, 300],
  ['is narrow', { type: 'sizedBox', parameters: { width: 100, height: 20 } }, 0, 100],
])('a card centres its content below a header that %s', (_, header, left, width) => {
  const child = { type: 'sizedBox', key: 'content', parameters: { width: 40, height: 20 } };
  const card = { type: 'card', parameters: { header: { ...header, key: 'head' }, child } };
  const { find, remove } = draw('sizedBox', { width: 300, height: 200, child: card });
  const [head, content] = [find('head').getBoundingClientRect(), find('content').getBoundingClientRect()];
  expect([head.left, head.width]).toEqual([left, width]);
  // The content is centred below the header, not within the 300 pixels of the container. It is 40
  // wide, so half of it is 20: its left edge is at 0 + 150 - 20 = 130 for the wide header and at 0
  // + 50 - 20 = 30 for the narrow one. The 16 is the card's padding between header and content.
  expect([content.left, content.top]).toEqual([left + width / 2 - 20, head.bottom + 16]);
  remove();
});

test('the time to draw cards within the headers of other cards does not grow exponentially', () => {
  let card: object = label('Bread');
  // Each pass makes the card so far the header of a new one. With the card drawn below, that is 14
  // cards inside each other; work that grew fourfold per level would reach 4^13, about 67 million
  // times the first.
  for (let level = 0; level < 13; level++) card = { type: 'card', parameters: { header: card, child: label('Milk') } };
  const { element, remove } = draw('card', { header: card });
  // If each level took four times as long as the one before it, this test would time out.
  expect(element.getBoundingClientRect().height).toBeGreaterThan(500);
  remove();
});

test('a header runs from right to left if the page does', () => {
  const parts = { indicator: label('1'), title: label('Order'), info: label('Today') };
  const { element, remove } = draw('header', parts, { direction: 'rtl' });
  const texts = [...element.querySelectorAll('span')].map((text) => text.getBoundingClientRect().right);
  // The spans come in document order, so falling right edges mean that each text stands further
  // left than the one before. `toSorted` returns a copy; sorting in place would compare the array
  // with itself.
  expect(texts).toEqual(texts.toSorted((a, b) => b - a));
  expect(texts[0]).toBe(390);
  remove();
});

test('the title of a header is not cut off next to a long info text', () => {
  const title = { ...label('Order'), key: 'title' };
  const { find, remove } = draw('header', { title, info: label('Arrives between 18:40 and 18:55 at your door') });
  expect(find('title').scrollWidth).toBeLessThanOrEqual(find('title').offsetWidth);
  // The title must not escape the cut by wrapping either: this limit leaves room for one line
  // only.
  expect(find('title').offsetHeight).toBeLessThan(30);
  remove();
});

test('a tap on the icon of a list item runs only the action of the icon', () => {
  const { find, urls, remove } = draw('listItem', {
    text: 'Cola',
    onPressed: openUrl('/cola'),
    trailingIcon: { iconName: 'trash' },
    trailingIconOnPressed: { url: '/remove' },
  });
  find('x_text_list_item_text').click();
  find('x_icon_list_item_icon_button').click();
  // A tap on the icon that also reached the item would add a second "/cola".
  expect(urls()).toEqual(['/cola', '/remove']);
  remove();
});

// `textContent` joins the elements without a gap, hence "ColaTotal:". The space before "$3" is
// therefore part of the text itself. No page state is passed for "sum", so the second row shows
// the given `value`.
test.each([
  ['"subTextLabel" and "subText" in one line', { subTextLabel: 'Total:', subText: '$3' }, 'ColaTotal: $3'],
  [
    'a "subText" from the page state after the "subTextLabel"',
    { subTextLabel: 'Total:', subText: { value: '$3', reactivePath: 'sum' } },
    'ColaTotal: $3',
  ],
])('a list item shows %s', (_, more, text) => {
  const { find, remove } = draw('listItem', { text: 'Cola', ...more });
  expect(find('x').textContent).toBe(text);
  remove();
});

test('a list item is as high as its text needs, and only the last one has no line below it', () => {
  // Each item is removed before the next is drawn, so "x" stays unique. The box is measured first
  // because a removed element has no size.
  const height = (parameters: object) => {
    const { find, remove } = draw('listItem', parameters);
    const box = find('x').getBoundingClientRect();
    remove();
    return box.height;
  };
  // 57 is the 56 of the last item plus 1 for the line. The long text wraps and makes the item 24
  // higher.
  expect(height({ text: 'Cola' })).toBe(57);
  expect(height({ text: 'Cola', last: true })).toBe(56);
  expect(height({ text: 'Lager from the harbour brewery, brewed slowly and kept cold', last: true })).toBe(80);
});

// For null, the row makes sure that the word "null" does not appear after the title.
test.each([
  ['a node', label('Cold'), 'ColaCold'],
  ['a string', 'Cold', 'ColaCold'],
  ['nothing', null, 'Cola'],
])('the description of a list tile can be %s', (_, text, shown) => {
  const { find, remove } = draw('listTile', { title: 'Cola', text });
  expect(find('x').textContent).toBe(shown);
  remove();
});

test('a grid tile fills its container, and its icon has another colour than the background', () => {
  const tile = { type: 'gridTile', key: 'tile', parameters: { text: 'Drinks', icon: { iconName: 'heart' } } };
  const { find, remove } = draw('sizedBox', { width: 200, height: 120, child: tile });
  expect(find('tile').getBoundingClientRect()).toMatchObject({ width: 200, height: 120 });
  expect(getComputedStyle(find('tile_icon')).color).toBe('rgba(0, 0, 0, 0.898)');
  remove();
});

test.each([
  [{}, 100],
  [{ iconSize: 'medium' }, 16],
  [{ styleOverrides: { size: 40 } }, 40],
  [{ styleOverrides: { size: 400 } }, 100],
])('the icon of a grid tile with %o is %s pixels wide', (size, width) => {
  // Without padding, the icon has the full 100 pixels of width. It fills them when no size is
  // given, and a size of 400 is limited to them. The sizes in the table belong to the icon, this
  // override to the tile.
  const styleOverrides = { padding: 'qx-space-0' };
  const tile = { type: 'gridTile', key: 'tile', parameters: { icon: { iconName: 'heart', ...size }, styleOverrides } };
  const { find, remove } = draw('sizedBox', { width: 100, height: 200, child: tile });
  expect(find('tile_icon').getBoundingClientRect()).toMatchObject({ width, height: width });
  remove();
});

test('a long caption of a grid tile wraps instead of being cut off', async () => {
  const tile = { type: 'gridTile', key: 'tile', parameters: { text: 'Tiefkühlprodukte', icon: { iconName: 'x' } } };
  const { find, remove } = draw('sizedBox', { width: 98, height: 150, child: tile });
  const text = find('tile_text');
  // The mark is set some time after drawing, so the width is compared only once it is there.
  await expect.poll(() => text.dataset.cut).toBe('words');
  expect(text.scrollWidth).toBe(text.clientWidth);
  remove();
});

test.each([
  ['horizontal', { width: 300, height: 20 }],
  ['vertical', { width: 20, height: 40 }],
])('a %s divider is as long as its container', (orientation, size) => {
  // The thickness is 20, and there are no margins that could shorten the line or move it. The
  // other side comes from the container: 300 wide in a column, 40 high in a row.
  const divider = {
    type: 'divider',
    key: 'line',
    parameters: { orientation, styleOverrides: { size: 20, topMargin: 'qx-space-0', bottomMargin: 'qx-space-0' } },
  };
  const child = { type: orientation === 'vertical' ? 'row' : 'column', parameters: { children: [divider] } };
  const { find, remove } = draw('sizedBox', { width: 300, height: 40, child });
  expect(find('line').getBoundingClientRect()).toMatchObject(size);
  remove();
});
