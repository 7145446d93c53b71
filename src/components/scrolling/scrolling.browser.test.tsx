/*
 * Checks scrolling, pulling down and grid layout in a real browser, by measuring elements and
 * setting scroll offsets. A test puts up its page in one of two ways: `drawPageContent` draws the
 * nodes and records the actions that run, while `openPageInApp` adds the page host and its
 * controller, for tests that scroll by key, replace nodes or count requests. Both store their
 * cleanup in the shared `remove`, which runs after each test, so a test must open only one page.
 * Most results are polled, because layout and scrolling settle later.
 */
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { ThemeScope } from '../../design/ThemeScope';
import { getBuiltInTheme } from '../../design/theme';
import { PageHost } from '../../engine/pages/PageHost';
import { openPage, pullDown } from '../../engine/pages/testing';
import type { JsonMap } from '../../records/codecs';
import { components, type Drawn, drawPage } from '../testing';

// The browser's default margin would shift all the coordinates that the tests compare, such as a
// first tile at 0, 0.
document.body.style.margin = '0';
let drawn: Drawn<unknown>;
/**
 * Does nothing at first, so that `afterEach` also works if a test fails before it has drawn a
 * page.
 */
let remove = () => {};
afterEach(() => remove());

function drawPageContent(page: unknown): void {
  drawn = drawPage(page);
  remove = drawn.remove;
}

/**
 * The key is also how tests find the element again, through its `data-testid`.
 */
const node = (type: string, parameters: object, key?: string) => ({ type, key, parameters });
const row = (key: string, height = 100) => node('container', { height }, key);
/**
 * With the default height, row 5 starts 500 pixels below row 0, and 20 rows are 2000 pixels high,
 * more than fits on the screen.
 */
const rows = (count: number) => Array.from({ length: count }, (_, index) => row(`row ${index}`));
const list = node('listView', { topPadding: 0, children: rows(20) }, 'list');
const scrollView = node('customScrollView', { children: rows(20) }, 'list');

test.each<[what: string, page: object, scroller: 'page' | 'list']>([
  ['a list in a page that scrolls', { body: [list] }, 'page'],
  ['a scroll view in a page that scrolls', { body: [node('column', { children: [row('top'), scrollView] })] }, 'page'],
  ['a list in a box of a fixed height', { body: [node('sizedBox', { height: 300, child: list })] }, 'list'],
  ['a scroll view as the only node of a page that doesn’t scroll', { physics: 'never', body: [scrollView] }, 'list'],
  [
    'a list in the free space of a page that doesn’t scroll',
    { physics: 'never', body: [node('column', { children: [row('top'), node('expanded', { child: list })] })] },
    'list',
  ],
])('%s: either the page or the list scrolls, and not both', (_, page, scroller) => {
  drawPageContent(page);
  // An element that can't scroll keeps a `scrollTop` of 0, so trying each one leaves only the real
  // scrollers. Comparing the whole list below also catches a second scroller.
  const scrolling = [...drawn.element.querySelectorAll('main, main *')].filter((element) => {
    element.scrollTop = 10;
    return element.scrollTop > 0;
  });
  expect(scrolling).toEqual([
    scroller === 'page' ? drawn.element.querySelector('main') : drawn.find('list').firstChild,
  ]);
});

test('a page can scroll to a row of a long list that is not drawn yet', async () => {
  const far = rows(300).map((one, index) => ({ ...one, scrollKey: `place ${index}` }));
  const head = node('sliverTopNavigation', { title: 'Shop', expandedHeight: 200 });
  const body = [node('customScrollView', { children: [head, node('sliverList', { children: far })] })];
  const initialScrollPosition = { scrollExtentPercentage: 0.5 };
  const { page, topOf } = await openPageInApp({ physics: 'never', body, initialScrollPosition });
  // Half of the scroll extent of 300 equal rows lies near row 150. The check only asks for a place
  // on the screen, because the head above the rows also counts towards the extent.
  await expect.poll(() => topOf('place 150')).toSatisfy((top: number) => 0 < top && top < 844);
  page.content.scrollTo({ widgetKey: 'place 250', scrollExtentPercentage: undefined });
  await expect.poll(() => topOf('place 250')).toBe(56);
});

test.each([
  ['a page that can be pulled down', true],
  ['a page that only has an action for pulling down', undefined],
])('%s keeps the first part of its scroll view in place, and sends one request', async (_, pullToRefresh) => {
  const body = [node('customScrollView', { children: [row('head'), row('first'), row('second')] })];
  const pullToRefreshAction = { type: 'get', url: '/refresh' };
  const { sent, topOf, find } = await openPageInApp({ pullToRefresh, pullToRefreshAction, body });
  // The page is pulled down below its last element, where it is empty.
  pullDown(find('second').closest('main') as HTMLElement, 200);
  // The gap of 64 pixels opens below the head: "first" moves from 100 to 164 and "second" from 200
  // to 264, while "head" stays at 0.
  await expect.poll(() => ['head', 'first', 'second'].map(topOf)).toEqual([0, 164, 264]);
  await expect.poll(sent).toEqual([['/refresh', {}]]);
  // Waits until the gap has closed again. Only then are the requests counted once more, so that a
  // second one sent in the meantime would be noticed.
  await expect.poll(() => topOf('first')).toBe(100);
  expect(sent()).toHaveLength(1);
});

test('a scroll view scrolls in spite of "never" if the page can be pulled down', async () => {
  const body = [node('customScrollView', { physics: 'never', children: rows(20) }, 'list')];
  // Both the page and the list say "never" here, so the refresh action is the only thing that lets
  // the list scroll.
  const { find } = await openPageInApp({ physics: 'never', pullToRefreshAction: { url: '/refresh' }, body });
  find('list').firstElementChild?.scrollTo(0, 100);
  expect(find('list').firstElementChild?.scrollTop).toBe(100);
});

test.each([
  ['topStart', 0],
  ['center', 372],
  ['bottomStart', 744],
])('a layer with shrinkWrap stays at "%s" while the other layer scrolls', async (alignment, top) => {
  // A height of 100.4 puts the exact tops at fractions: on a screen of 844 pixels, the centre
  // gives 371.8 and the bottom 743.6, which `topOf` rounds to 372 and 744.
  const short = node('section', { shrinkWrap: true, children: [row('short', 100.4)] });
  const rows = Array.from({ length: 20 }, (_, index) => row(`row ${index}`));
  const children = [node('section', { children: rows }), short];
  const body = [node('sliverStackLinkedScroll', { alignment, children })];
  const { topOf, find } = await openPageInApp({ physics: 'never', body });
  // The rows are 2000 pixels high and can scroll by 1156 on this screen, so even 1000 is reached
  // in full and row 0 ends at exactly -1000.
  for (const scrolled of [100, 300, 1000]) {
    // The parent of a row is its layer, and the parent of the layer is the element that scrolls
    // all layers together.
    const scroller = find('row 0').parentElement?.parentElement as HTMLElement;
    scroller.scrollTop = scrolled;
    await expect.poll(() => [topOf('row 0'), topOf('short')]).toEqual([-scrolled, top]);
  }
});

/** Opens a page with the whole page component around it, as in the app. */
async function openPageInApp(render: JsonMap) {
  const host = openPage({ components });
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  // Set before anything is rendered, so that the page is also removed if a later step fails. React
  // unmounts first, while its element is still in the document.
  remove = () => {
    root.unmount();
    element.remove();
  };
  root.render(
    <ThemeScope theme={getBuiltInTheme()}>
      <PageHost controller={host.page} />
    </ThemeScope>,
  );
  await host.answer('action:load_page', { render });
  // The cast hides that the result is null for a key that isn't drawn. Some tests rely on that
  // null.
  const find = (key: string) => element.querySelector<HTMLElement>(`[data-testid="${key}"]`) as HTMLElement;
  await expect.poll(() => element.querySelector('main')).toBeTruthy();
  // For a missing element, `topOf` returns NaN, which equals no expected position, so a poll goes
  // on until the element is there.
  return { ...host, find, topOf: (key: string) => Math.round(find(key)?.getBoundingClientRect().top) };
}

test('tiles of different sizes leave no gaps in a grid', async () => {
  // Only a tile with a given height fits its content, as "c" with 30 pixels. The others are as
  // high as a cell, although their row is just 10 pixels high.
  const tile = (key: string, crossAxisCellCount: number, height?: number) =>
    node('gridItem', { crossAxisCellCount, fit: height !== undefined, child: row(key, height ?? 10) }, `${key} tile`);
  const children = [tile('a', 2), tile('b', 1), tile('c', 1, 30), tile('d', 2), tile('e', 1), tile('f', 9)];
  const spacing = { crossAxisSpacing: 15, mainAxisSpacing: 20 };
  const measures = { crossAxisCount: 3, horizontalPadding: 'qx-space-0', topPadding: 'qx-space-0' };
  drawPageContent({ body: [node('gridView', { fit: false, ...measures, stylesOverrides: spacing, children })] });
  const places = () =>
    ['a', 'b', 'c', 'd', 'e', 'f'].map((key) => {
      const { x, y, width, height } = drawn.find(`${key} tile`).getBoundingClientRect();
      return [x, y, width, height];
    });
  // Three columns in 390 pixels with two gaps of 15 are 120 wide each, so two columns take 255.
  // "e" moves up below the short "c", to 140 + 30 + 20 = 190. "f" asks for 9 columns but gets the
  // 3 that exist, at 190 + 120 + 20 = 330.
  await expect.poll(places).toEqual([
    [0, 0, 255, 120],
    [270, 0, 120, 120],
    [0, 140, 120, 30],
    [135, 140, 255, 120],
    [0, 190, 120, 120],
    [0, 330, 390, 120],
  ]);
});

test('pulling down a refreshIndicator in a scroll view moves its content and runs its action once', async () => {
  const onRefresh = { type: 'get', url: '/own' };
  const inside = node('refreshIndicator', { onRefresh, child: row('inside') });
  const head = row('head');
  drawPageContent({ body: [node('customScrollView', { children: [head, inside, row('last')] })] });
  pullDown(drawn.find('last'), 60);
  expect(drawn.runs).toEqual([]);
  pullDown(drawn.find('inside'), 60);
  // The short pull must have sprung back before the next one begins, or the two would mix.
  await expect.poll(() => drawn.find('inside').style.translate).toBe('');
  pullDown(drawn.find('inside'), 200);
  expect([drawn.find('inside').style.translate, drawn.find('last').style.translate]).toEqual(['0px 64px', '']);
  // The list covers all three pulls: the one outside the indicator and the one of 60 pixels add
  // nothing to it.
  expect(drawn.runs.map(({ action }) => action.url)).toEqual(['/own']);
});

test.each([
  ['a refreshIndicator around a list', node('refreshIndicator', { onRefresh: { url: '/own' }, child: row('list') })],
  [
    'a legacyScaffold with a short body',
    node('legacyScaffold', { appBar: row('bar'), pullToRefresh: true, onRefresh: { url: '/own' }, body: row('list') }),
  ],
  [
    'a scroll view with a sliverRefreshIndicator',
    node('customScrollView', {
      children: [node('sliverRefreshIndicator', { onRefresh: { url: '/own' }, delayMs: 0, child: row('ring') })],
    }),
  ],
])('%s at the end of a short page can be pulled down in the empty space below it', async (_, last) => {
  drawPageContent({ body: [row('head'), last] });
  // The content is at most 300 pixels high, so the point at 700 lies in the empty space below it.
  pullDown(document.elementFromPoint(50, 700) as HTMLElement, 200);
  await expect.poll(() => drawn.runs.map(({ action }) => action.url)).toEqual(['/own']);
});

test('long lists in tabs only lay out rows near the screen, and each tab keeps its scroll position', async () => {
  const listOf = (name: string) => {
    const children = Array.from({ length: 400 }, (_, index) => row(`${name} ${index}`));
    return node('listView', { children });
  };
  const contents = [listOf('drink'), listOf('snack'), row('gift')];
  const { find } = await openPageInApp({
    body: [node('tabs', { titles: ['Drinks', 'Snacks', 'Gifts'], contents }, 'tabs')],
  });
  // The row exists in the document, but `checkVisibility` returns false because the browser skips
  // its content. While the row is missing, the result is undefined and the poll goes on.
  await expect.poll(() => find('drink 300')?.checkVisibility({ contentVisibilityAuto: true })).toBe(false);
  // A tab that hasn't been opened yet has no such row in the document at all.
  expect(find('snack 40')).toBe(null);

  const page = find('tabs').closest('main') as HTMLElement;
  page.scrollTop = 8000;
  find('tabs_tab_2').click();
  // The third tab has a single row, so the page can't stay at 8000. Waiting for 0 makes sure that
  // the next 8000 is restored and not just left over.
  await expect.poll(() => page.scrollTop).toBe(0);
  find('tabs_tab_0').click();
  await expect.poll(() => page.scrollTop).toBe(8000);
  find('tabs_tab_1').click();
  await expect.poll(() => find('snack 300')?.checkVisibility({ contentVisibilityAuto: true })).toBe(false);
});

test.each([
  ['with fit', { fit: true }, 300],
  ['in square cells', { fit: false }, 300],
  ['in a thousand rows', { fit: true }, 3600],
])('tiles %s are not laid out far from the screen, and removed tiles leave no holes', async (_, parameters, count) => {
  const last = count - 1;
  const tiles = Array.from({ length: count }, (_, index) => row(`tile ${index}`, 120));
  const grid = (children: readonly unknown[]) => {
    const spacing = { crossAxisSpacing: 15, mainAxisSpacing: 20 };
    const measures = { crossAxisCount: 3, horizontalPadding: 'qx-space-0', topPadding: 'qx-space-0' };
    return node('gridView', { ...parameters, ...measures, stylesOverrides: spacing, nodeId: 'grid', children });
  };
  const { page, find } = await openPageInApp({
    body: [grid(tiles)],
    initialScrollPosition: { scrollExtentPercentage: 1 },
  });
  const isAwake = (index: number) => find(`tile ${index}`)?.checkVisibility({ contentVisibilityAuto: true });
  // The page opens at its end, so the last tile is laid out, and tile 150, far above it, isn't.
  await expect.poll(() => [150, last].map(isAwake)).toEqual([false, true]);
  const placeOf = (key: string, first: string) => {
    find(key).scrollIntoView();
    const { x, y } = find(key).getBoundingClientRect();
    // The height is measured from the first tile, because scrolling the tile into view moves both.
    return [x, y - find(first).getBoundingClientRect().top];
  };
  const places = [50, 150, last - 1];
  const closed = places.map((at) => [135 * (at % 3), 140 * Math.floor(at / 3)]);
  const withFaulty = tiles.toSpliced(50, 1, node('unheardOf', {}));
  // 120 tiles fill 40 whole lines, so the faulty node moves from index 50 to 170 but stays in the
  // same column.
  const added = Array.from({ length: 120 }, (_, index) => row(`new ${index}`, 120));
  // A tile has been removed or can't be drawn, also after new tiles were added above it.
  for (const children of [tiles.toSpliced(50, 1), withFaulty, [...added, ...withFaulty]]) {
    // Each round starts from the full grid. Without waiting for tile 50 to return, the wait for
    // its absence could succeed on what the previous round left behind.
    page.content.replaceNodes([{ targetNodeId: 'grid', widget: grid(tiles) }]);
    await expect.poll(() => find('tile 50')).toBeTruthy();
    page.content.replaceNodes([{ targetNodeId: 'grid', widget: grid(children) }]);
    await expect.poll(() => find('tile 50')).toBe(null);
    // A node without a key falls back to an empty list and drops out, so the keys count only tiles
    // that are drawn. With the faulty node at 50, `keys[50]` is "tile 51", which must stand in the
    // place of tile 50.
    const keys = children.flatMap(({ key = [] }) => key);
    expect(places.map((at) => placeOf(keys[at] as string, keys[0] as string))).toEqual(closed);
  }
});

test('a long grid stays fast while scrolling if a node can’t be drawn', async () => {
  const tiles = Array.from({ length: 3000 }, (_, index) => row(`tile ${index}`, 120));
  drawPageContent({
    body: [node('gridView', { crossAxisCount: 3, children: tiles.with(5, node('unheardOf', {}, 'faulty')) })],
  });
  const scroller = drawn.element.querySelector('main') as HTMLElement;
  const scrolled = () => {
    // Each attempt jumps to what is the end at that moment, until tile 1500 of the 3000 has been
    // drawn.
    scroller.scrollTop = scroller.scrollHeight;
    return drawn.element.querySelector('[data-testid="tile 1500"]');
  };
  // If the grid looked for its end tile by tile, this would take minutes.
  await expect.poll(scrolled, { interval: 10, timeout: 100_000 }).toBeTruthy();
});
