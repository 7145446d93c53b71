/*
 * Draws bars, tabs, side navigations and page indicators from plain document objects in a real
 * browser, then checks their measured layout, accessibility and reactions to taps. `drawPage` and
 * `drawNodes` return lookups such as `find`, the list `runs` of the actions that ran, and
 * `problems` with what was reported. Each drawing is removed at the end. Tests that enlarge the
 * text change the root element, which outlives a drawing, so they also reset its style before the
 * next test.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { formatProblem } from '../../engine/nodes/nodeScope';
import { drawNodes, drawPage } from '../testing';

/**
 * A minimal text node, for places where a test needs some content but doesn't check its look.
 */
const label = (text: string) => ({ type: 'text', parameters: { text } });

test('tabs have labels with their counters for screen readers, and a tap sends the index of the tab', async () => {
  const item = (parameters: object) => ({ key: 'item', parameters: { icon: { iconName: 'home' }, ...parameters } });
  // The third tab has neither a label nor an entry in `actions`, which belong to the tabs by
  // position.
  const children = [item({ semanticLabel: 'Home' }), item({ semanticLabel: 'Cart', counter: 128 }), item({})];
  const actions = [{ url: '/home' }, { url: '/cart', parameters: { index: 'basket' } }];
  const bottomBar = { type: 'bottomBar', key: 'x', parameters: { children, actions } };
  const { element, find, runs, remove } = drawPage({ type: 'page', body: [], bottomBar });
  const selected = () => element.querySelector('[aria-current=page]')?.getAttribute('data-testid');
  expect(selected()).toBe('x_gesture_detector_0');
  // The counter is 128, but the label is capped in the same way as the visible number: anything
  // from 100 on can't be told apart here.
  await expect.element(find('x_gesture_detector_1')).toHaveAccessibleName('Cart 99+');
  // The second tap hits a tab that is already selected, and must run its action again. The third
  // tap selects a tab without an action.
  for (const tab of [1, 1, 2]) await userEvent.click(find(`x_gesture_detector_${tab}`));
  expect(selected()).toBe('x_gesture_detector_2');
  // Three taps lead to two runs, as the last tab has no action. The tab's index is in
  // `event.input`, so the action's own `index` parameter, `'basket'`, isn't overwritten.
  expect(runs.map(({ action, event }) => [event.input, action.parameters])).toEqual([
    ['1', { index: 'basket' }],
    ['1', { index: 'basket' }],
  ]);
  remove();
});

test('a tab is bound to the state of its own context, or else to that of the bar', async () => {
  const context = (id: string, name: string) => ({ id, contextData: [{ path: 'name', value: name }] });
  // `Home` is only the value before binding. Both expected names differ from it, so a tab that
  // ignores its context makes the test fail.
  const tab = { icon: { iconName: 'home' }, semanticLabel: { value: 'Home', reactivePath: 'name' } };
  const children = [{ parameters: tab }, { parameters: { ...tab, context: context('tab', 'Cart') } }];
  const parameters = { children, context: context('bar', 'Offers') };
  const { find, remove } = drawPage({ type: 'page', body: [], bottomBar: { type: 'bottomBar', key: 'x', parameters } });
  await expect.element(find('x_gesture_detector_0')).toHaveAccessibleName('Offers');
  await expect.element(find('x_gesture_detector_1')).toHaveAccessibleName('Cart');
  remove();
});

test('with text twice as large, a large counter stays inside its tab and doesn’t cover the icon', async () => {
  document.documentElement.style.fontSize = '200%';
  const item = { key: 'item', parameters: { icon: { iconName: 'home' }, counter: 128 } };
  // Four tabs share 360 pixels, which leaves at most 90 for each. That is narrow enough for a
  // doubled `99+` to run into the icon or the next tab.
  const bottomBar = { type: 'navBottomBar', key: 'x', parameters: { children: [item, item, item, item] } };
  const { element, find, remove } = drawPage({ type: 'page', body: [], bottomBar }, { width: 360 });
  // The counter may not be there right after drawing, so the test waits for it before it measures.
  await expect.poll(() => element.querySelector('[data-testid=item_counter]')).not.toBeNull();
  const number = find('item_counter').getBoundingClientRect();
  expect(number.right).toBeLessThanOrEqual(find('x_gesture_detector_0').getBoundingClientRect().right);
  // At least the first 8 pixels of the icon must stay visible to the left of the counter.
  expect(number.left - find('item_icon').getBoundingClientRect().left).toBeGreaterThanOrEqual(8);
  document.documentElement.style.fontSize = '';
  remove();
});

test('on a phone with a notch at the side, bars reach the edge of the screen, and their content begins next to the notch', () => {
  const item = { key: 'item', parameters: { icon: { iconName: 'home' } } };
  // A box of fixed size serves as the content, so that the measured edges don't depend on a font.
  const title = { type: 'sizedBox', key: 'title', parameters: { width: 80, height: 20 } };
  // Without the logo and with `centerLeft`, the title is the first thing in the bar. So its left
  // edge shows whether the inset is respected.
  const bars = {
    appBar: { type: 'topNavigation', key: 'top', parameters: { title, hideLogo: true, alignment: 'centerLeft' } },
    bottomBar: { type: 'navBottomBar', key: 'tabs', parameters: { children: [item, item] } },
  };
  const price = { type: 'bottomBarFlex', key: 'price', parameters: { child: title } };
  // The flexible bar needs a page of its own, because a page has one `bottomBar`.
  for (const [page, names] of [
    [bars, ['top', 'title', 'tabs', 'tabs_gesture_detector_0']],
    [{ bottomBar: price }, ['price', 'title']],
  ] as const) {
    const { element, find, remove } = drawPage({ type: 'page', body: [], ...page });
    // Sets the inset by hand, as the test browser has no notch.
    element.style.setProperty('--inset-left', '40px');
    for (const name of names) {
      const { left, right } = find(name).getBoundingClientRect();
      const isBar = ['top', 'tabs', 'price'].includes(name);
      // A bar must start at exactly 0, its content at 40 or later. The name is part of both arrays
      // so that a failure shows which element is wrong.
      expect([name, isBar ? left : left >= 40, right <= 390]).toEqual([name, isBar ? 0 : true, true]);
    }
    remove();
  }
});

test('on a first page, a centred title is in the middle between the logo and the space of an action', () => {
  const title = { type: 'sizedBox', key: 'title', parameters: { width: 80, height: 20 } };
  const appBar = { type: 'topNavigation', key: 'x', parameters: { title, alignment: 'center' } };
  const { find, remove } = drawPage({ type: 'page', appBar, body: [] });
  const { left, right } = find('title').getBoundingClientRect();
  // On a first page there is no back button, so the empty space at the end is as wide as an
  // action, without an extra margin. The title's free space therefore ends at 390 - 16 - 32 = 342.
  const [padding, button] = [16, 32];
  // Compares the free space on both sides of the title, leaving out 4 pixels beside the logo. With
  // 0 digits, `toBeCloseTo` accepts a difference below half a pixel.
  expect(left - find('x_logo').getBoundingClientRect().right - 4).toBeCloseTo(390 - padding - button - right, 0);
  remove();
});

test('an appBar never has a shadow, and reports invalid styles', () => {
  // Measures before it removes the page, and returns plain values, so that the bars of successive
  // calls aren't on the screen together.
  const bar = (type: string, styleOverrides?: unknown) => {
    const appBar = { type, key: 'x', parameters: { title: 'Shops', styleOverrides } };
    const { find, problems, remove } = drawPage({ type: 'page', appBar, body: [] });
    const result = [getComputedStyle(find('x')).boxShadow === 'none', problems.map(formatProblem)];
    remove();
    return result;
  };
  // The ordinary bar does have a shadow. This proves that the check can tell the two types apart.
  expect(bar('topNavigation')).toEqual([false, []]);
  expect(bar('appBar', { hasElevation: true })).toEqual([true, []]);
  // Invalid overrides are reported, but the bar is drawn nonetheless: `find` still has an element
  // to measure.
  expect(bar('appBar', 'flat')).toEqual([true, ['appBar "x", styleOverrides: Expected an object, found a string.']]);
});

test('a badge in a top bar leaves space for the title', () => {
  const actions = [{ type: 'badge', parameters: { text: 'Open' } }];
  const appBar = { type: 'topNavigation', key: 'x', parameters: { title: 'By the harbour', actions } };
  const { find, remove } = drawPage({ type: 'page', appBar, body: [] });
  // The title gives way when space is short, so a badge that takes too much would squeeze it to
  // almost nothing.
  expect(find('x_title_text').clientWidth).toBeGreaterThan(50);
  remove();
});

test.each(['topNavigation', 'sliverTopNavigation'])(
  'with text twice as large, a long title in a %s wraps, and the bar becomes higher',
  async (type) => {
    document.documentElement.style.fontSize = '200%';
    const actions = [{ type: 'button', parameters: { text: '$ 6,99', size: 'small' } }];
    const bar = { type, key: 'x', parameters: { title: 'Cerveza y vino', alignment: 'centerLeft', actions } };
    const first = { type: 'sizedBox', key: 'first', parameters: { height: 900 } };
    // The two types belong in different places: one in the page's `appBar`, the other as the first
    // node of the body. In both cases, `first` comes directly below.
    const page = type === 'topNavigation' ? { appBar: bar, body: [first] } : { body: [bar, first] };
    const { find, remove } = drawPage(page, { width: 360 });
    const title = find('x_title_text');
    // The number of lines follows from the height: with a line height of 50 pixels, a title 100
    // pixels high has two.
    const lines = () => title.getBoundingClientRect().height / Number.parseFloat(getComputedStyle(title).lineHeight);
    await expect.poll(() => Math.round(lines())).toBe(2);
    // A larger `scrollWidth` would mean that a word sticks out of the title. The absence of a mask
    // then shows that the text isn't faded out either.
    expect(title.scrollWidth).toBeLessThanOrEqual(title.clientWidth);
    expect(getComputedStyle(title).maskImage).toBe('none');
    expect(title.getBoundingClientRect().top).toBeGreaterThanOrEqual(0);
    // The title must end above the next node. If the bar kept its height, the second line would
    // overlap it.
    expect(title.getBoundingClientRect().bottom).toBeLessThanOrEqual(find('first').getBoundingClientRect().top);
    document.documentElement.style.fontSize = '';
    remove();
  },
);

test('a text button in a top bar has the same distance from the icon before it as another icon', () => {
  const actions = [
    { type: 'topNavigationAction', key: 'find', parameters: { icon: { iconName: 'search' } } },
    { type: 'button', key: 'cart', parameters: { text: 'Cart' } },
  ];
  const appBar = { type: 'topNavigation', parameters: { title: 'Shops', actions } };
  const { find, remove } = drawPage({ type: 'page', appBar, body: [] });
  const [icon, button] = ['find', 'cart_button'].map((key) => find(key).getBoundingClientRect());
  // The gap runs from the right edge of the icon to the left edge of the button: an icon that ends
  // at 300 needs a button that starts at 304.
  expect((button?.left ?? 0) - (icon?.right ?? 0)).toBe(4);
  remove();
});

test('the bottom node of a top bar is no wider than the bar', () => {
  // Too long for one line of the bar, so the button would grow past the edge if nothing limited
  // it.
  const text = 'Search among everything that the shops around the harbour have today';
  const bottom = { type: 'button', key: 'search', parameters: { text, onTap: { url: '/search' } } };
  const bar = (type: string) => ({ type, parameters: { title: 'Shops', bottom } });
  const pages = [{ appBar: bar('topNavigation'), body: [] }, { body: [bar('sliverTopNavigation')] }];
  for (const page of pages) {
    const { find, remove } = drawPage(page);
    // The bar's padding counts too: the button has to end at 390 - 16 = 374 or before.
    expect(find('search_button').getBoundingClientRect().right).toBeLessThanOrEqual(390 - 16);
    remove();
  }
});

test('a tap on the title of a top bar opens its selector, and the index of the selected item is sent', async () => {
  // The second item is a button with an action of its own. Inside the selector, a tap on it must
  // count as a choice and must not open `/no`.
  const selectorItems = [label('Home'), { type: 'button', parameters: { text: 'Office', onTap: { url: '/no' } } }];
  const parameters = { title: 'To', selectorItems, selectorAction: { url: '/to' } };
  const { element, runs, remove } = drawPage({
    type: 'page',
    appBar: { type: 'appBar', key: 'x', parameters },
    body: [],
  });
  // The selector's code is loaded lazily, and until then the plain title is shown as a fallback. A
  // click on that title would open nothing, so the test waits for the selector first.
  await expect.poll(() => element.querySelector('[data-testid=x_selector]')).not.toBeNull();
  element.querySelector<HTMLElement>('[data-testid=x_title_text]')?.click();
  const dialog = () => element.querySelector('[role=dialog], dialog');
  await expect.poll(() => dialog()?.textContent).toContain('Office');
  [...(dialog()?.querySelectorAll('button') ?? [])].find(({ textContent }) => textContent === 'Office')?.click();
  // Indexes start at 0, so `Office` is `'1'`. The single entry also shows that the button's own
  // action didn't run.
  expect(runs.map(({ action, event }) => [action.url, event.values])).toEqual([['/to', { selectedItem: '1' }]]);
  // The choice closes the tray without a further tap.
  await expect.poll(dialog).toBeNull();
  remove();
});

test('tabs can be changed by swipe and keyboard, and are as high as the visible page', async () => {
  const high = (height: number) => ({ type: 'sizedBox', parameters: { height } });
  // There are three titles but two contents, so the last tab has an empty page.
  const parameters = { titles: ['A', 'B', 'C'], contents: [high(300), high(80)] };
  const { element, find, remove } = drawNodes([{ type: 'tabs', key: 'x', parameters }]);
  const selected = () => element.querySelector('[aria-selected=true]')?.textContent;
  const pages = find('x_tab_bar_view');
  expect([selected(), pages.clientHeight]).toEqual(['A', 300]);
  // Scrolling by one page width has the same effect as a swipe. The height must then shrink from
  // 300 to 80 with the visible page.
  pages.scrollTo({ left: pages.clientWidth, behavior: 'instant' });
  await expect.poll(() => [selected(), pages.clientHeight]).toEqual(['B', 80]);
  find('x_tab_1').focus();
  // The arrow key moves the selection and the focus together.
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(selected).toBe('C');
  await expect.element(find('x_tab_2')).toHaveFocus();
  // The last tab has no content, but must stay selected for a while, too.
  const selectedTabs = new Set();
  // Collects the selected tab in each of 60 frames. A brief jump back to another tab would add a
  // second entry to the set, which a single check at the end could miss.
  for (let frames = 0; frames < 60; frames++) {
    await new Promise(requestAnimationFrame);
    selectedTabs.add(selected());
  }
  expect([...selectedTabs]).toEqual(['C']);
  remove();
});

test.each(['ltr', 'rtl'] as const)(
  'with text twice as large, every tab shows its whole title after a tap (%s)',
  async (direction) => {
    const parameters = { titles: ['All', 'Refreshments', 'Fresh', 'Household articles'], contents: [label('A')] };
    const { element, remove } = drawNodes([{ type: 'tabs', key: 'x', parameters }], { width: 360, direction });
    const titles = [...element.querySelectorAll<HTMLElement>('[role=tab] > span')];
    const sizes = () => titles.map((title) => Number.parseFloat(getComputedStyle(title).fontSize));
    // The sizes are taken before the text is enlarged, for the comparison at the end.
    const usual = sizes();
    document.documentElement.style.fontSize = '200%';
    const { left, right } = element.getBoundingClientRect();
    for (const title of titles) {
      title.click();
      // The row scrolls to the tapped tab, which can take some time, so both edges are polled
      // until they are within the element.
      await expect.poll(() => title.getBoundingClientRect().left).toBeGreaterThanOrEqual(left);
      await expect.poll(() => title.getBoundingClientRect().right).toBeLessThanOrEqual(right);
      expect(title.scrollWidth).toBeLessThanOrEqual(title.clientWidth);
    }
    // The titles have to fit by scrolling or wrapping, not by shrinking: 16 pixels must have
    // become 32.
    expect(sizes()).toEqual(usual.map((size) => 2 * size));
    document.documentElement.removeAttribute('style');
    remove();
  },
);

test('a very long title in a scrollable row of tabs doesn’t push the others off the screen', () => {
  const titles = ['New', 'Everything that the shops around the harbour have today, and what comes tomorrow'];
  const parameters = { titles, horizontalScroll: 'on', contents: [label('A'), label('B')] };
  const { find, remove } = drawNodes([{ type: 'tabs', key: 'x', parameters }]);
  expect(find('x_tab_1').getBoundingClientRect().left).toBeLessThan(300);
  // `scrollWidth` includes text that overflows, so this also catches a long title that is merely
  // cut off.
  expect(find('x_tab_1').firstElementChild?.scrollWidth).toBeLessThan(300);
  remove();
});

test('in a sideNav, the footer continues the indexes of the body, and an invalid item affects no other', async () => {
  const place = (title?: string) => ({ type: 'item', parameters: { title, icon: { iconName: 'home' } } });
  // The second item has no title and is invalid. It isn't usable, but it keeps its index, so
  // `Orders` stays at 2.
  const lists = { body: [place('Home'), place(), place('Orders')], footer: [place('Settings')] };
  const parameters = { ...lists, selectedIndex: 2, onChanged: { url: '/go' } };
  const { element, runs, problems, remove } = drawNodes([{ type: 'sideNav', key: 'x', parameters }]);
  const current = () => element.querySelector('[aria-current]')?.textContent;
  expect(current()).toBe('Orders');
  // Test ids count the footer's items from 0, unlike the index that is sent. That continues after
  // the three items of the body, including the invalid one: 3 + 0 = 3.
  await userEvent.click(element.querySelector('[data-testid=x_gesture_detector_children_0]') as Element);
  expect([current(), runs[0]?.event.values, problems.length]).toEqual(['Settings', { index: '3' }, 1]);
  remove();
});

test('on a low screen, the footer of a sideNav leaves space for the items above it', () => {
  const place = (title: string) => ({ type: 'item', parameters: { title, icon: { iconName: 'home' } } });
  const lists = { body: ['Home', 'Orders'].map(place), footer: ['Settings', 'Help', 'Terms', 'Data'].map(place) };
  const parameters = { ...lists, selectedIndex: 0, onChanged: { url: '/go' } };
  const { find, remove } = drawNodes([{ type: 'sideNav', key: 'x', parameters }]);
  // Six items don't fit into 260 pixels, so the footer and the list above it have to compete for
  // the height.
  find('x').style.height = '260px';
  const home = find('x_gesture_detector_0');
  const list = home.parentElement as HTMLElement;
  // At least one whole item must be visible in the list above the footer.
  expect(list.clientHeight).toBeGreaterThanOrEqual(home.offsetHeight);
  remove();
});

test('with text twice as large, a long word in a sideNav gets smaller instead of breaking', async () => {
  const body = [{ type: 'item', parameters: { title: 'Categories', icon: { iconName: 'grid' } } }];
  const { element, find, remove } = drawNodes([{ type: 'sideNav', key: 'x', parameters: { body, selectedIndex: 0 } }]);
  document.documentElement.style.fontSize = '200%';
  element.style.width = '272px';
  const title = [...find('x_gesture_detector_0').querySelectorAll('span')].at(-1) as HTMLElement;
  // A range over the text has one rectangle for each line. A word that breaks would have two, even
  // though its element is still a single box.
  const words = document.createRange();
  words.selectNodeContents(title);
  await expect.poll(() => words.getClientRects().length).toBe(1);
  document.documentElement.removeAttribute('style');
  remove();
});

test('pagination ends at the last page, and returns to it when there are fewer pages', async () => {
  // The key stays the same for each size, so a redraw updates the existing strip, and its current
  // page is kept.
  const strip = (size: number) => [
    { type: 'pagination', key: 'x', parameters: { size, preposition: 'of', onChanged: { url: '/page' } } },
  ];
  const { find, runs, redraw, remove } = drawNodes(strip(3));
  const next = find('x_next_button');
  for (const _ of [1, 2]) await userEvent.click(next);
  // The strip starts at page 1, so two taps reach page 3. The button then stays in place and is
  // marked as disabled.
  expect([find('x_text').textContent, next.ariaDisabled]).toEqual(['3 of 3', 'true']);
  // Pages are sent counting from 1, unlike the indexes of tabs.
  expect(runs.map(({ event }) => [event.input, event.values])).toEqual([
    ['2', { indexValue: '2' }],
    ['3', { indexValue: '3' }],
  ]);
  // Page 3 no longer exists, so the strip falls back to page 2.
  redraw(strip(2));
  expect(find('x_text').textContent).toBe('2 of 2');
  redraw(strip(0));
  // A size of 0 is treated as a single page, so the text doesn't become `1 of 0`.
  expect(find('x_text').textContent).toBe('1 of 1');
  remove();
});

test('absurdly high numbers in a document don’t create millions of elements', () => {
  const many = 10_000_000;
  const { element, remove } = drawNodes([
    { type: 'indicatorList', parameters: { current: many, itemCount: many } },
    { type: 'gridView', parameters: { children: [label('A')], crossAxisCount: many } },
    { type: 'carousel', parameters: { children: [label('A'), label('B')], perPage: many } },
  ]);
  // Covers the three nodes together: a single count that is used without a limit would exceed 200
  // by far.
  expect(element.querySelectorAll('*').length).toBeLessThan(200);
  remove();
});

// Each digit is the width of one dot in pixels. Around page 5, the dots shrink on both sides: 2,
// 5, 7, 5, 2, and the others have no width. At either end, three dots keep the full 7 pixels, so
// that five dots are visible in each case.
test.each([
  ['the first', 0, '7775200000'],
  ['one in the middle', 5, '0002575200'],
  ['the last', 9, '0000025777'],
])('the sizes of the dots for ten pages if the current page is %s', (_, current, widths) => {
  const { find, remove } = drawNodes([{ type: 'indicatorList', key: 'x', parameters: { current, itemCount: 10 } }]);
  expect([...find('x').children].map((dot) => dot.clientWidth).join('')).toBe(widths);
  remove();
});
