/*
 * Draws pages with top bars in a real browser and checks the resulting geometry, colours and
 * actions. `node`, `text` and `rows` build the document, `draw` or `drawPage` puts it on the
 * screen, and `measureHeader` scrolls it step by step through `scroll`. The tests share `drawn`:
 * each one assigns it before it looks anything up, and the hook removes that page afterwards, so
 * that no page is left to disturb the next test.
 */
import { afterEach, expect, test } from 'vitest';
import { type Drawn, drawPage } from '../testing';

// The browser's default margin would shift every rectangle, and the expected pixels count from the
// edge of the window.
document.body.style.margin = '0';
let drawn: Drawn<unknown>;
afterEach(() => drawn.remove());

/**
 * The key is what `drawn.find` looks for later, so only nodes that a test measures need one.
 */
const node = (type: string, parameters: object, key?: string) => ({ type, key, parameters });
/**
 * Thirty rows of 100 pixels make 3000 pixels of content, which leaves room to scroll to 600, the
 * furthest position in these tests.
 */
const rows = Array.from({ length: 30 }, (_, index) => node('container', { height: 100 }, `row ${index}`));
const text = (words: string) => node('text', { text: words });

function draw(header: object): void {
  drawn = drawPage({
    body: [
      node('customScrollView', {
        children: [node('sliverTopNavigation', { title: 'Shop', ...header }, 'head'), ...rows],
      }),
    ],
  });
}

/** Scrolls to several positions, and returns how many pixels of the screen the header covers at each of them. */
async function measureHeader(scrollPositions: readonly number[]): Promise<number[]> {
  const heights: number[] = [];
  for (const scrollTop of scrollPositions) {
    await scroll(scrollTop);
    // The bottom edge is negative once the header has left the screen, and `Math.max` turns that
    // into 0 covered pixels.
    heights.push(Math.max(0, Math.round(drawn.find('head').getBoundingClientRect().bottom)));
  }
  return heights;
}

async function scroll(scrollTop: number): Promise<void> {
  const page = drawn.element.querySelector('main') as HTMLElement;
  page.scrollTop = scrollTop;
  // The scroll event and the drawing that follows it come with later frames, so measuring right
  // after the assignment could still see the old layout.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
}

// The positions are visited in order on one page, because a floating header depends on the
// direction as well as the position. In the last case, going up from 500 to 460 adds 40 pixels to
// the collapsed 56, which gives 96; at 300 the full 200 are back, and going down to 320 takes 20
// away again, which leaves 180.
test.each<[what: string, header: object, scrollPositions: readonly number[], heights: readonly number[]]>([
  ['a pinned header collapses and stays', { expandedHeight: 200 }, [0, 100, 500, 100], [200, 100, 56, 100]],
  [
    'the bottom node of a pinned header also stays',
    { expandedHeight: 200, bottom: text('Search') },
    [0, 50, 500],
    [200, 150, 112],
  ],
  ['a header that isn’t pinned scrolls away', { pinned: false }, [0, 20, 500, 400], [56, 36, 0, 0]],
  [
    'a floating header comes back when the shopper scrolls up',
    { pinned: false, floating: true },
    [0, 20, 500, 460, 400, 300, 310, 600, 20, 0],
    [56, 36, 0, 24, 56, 56, 46, 0, 56, 56],
  ],
  [
    'a header that is pinned and floating expands when the shopper scrolls up',
    { expandedHeight: 200, floating: true },
    [0, 500, 460, 300, 320],
    [200, 56, 96, 200, 180],
  ],
])('%s', async (_, header, scrollPositions, heights) => {
  draw(header);
  expect(await measureHeader(scrollPositions)).toEqual(heights);
});

// The scroll view holds nothing but the header here, and the rows are its siblings. A sticky
// element can't leave its containing block, so a header confined to the scroll view would be gone
// at 500.
test('a pinned header also stays above the parts of the page that follow its scroll view', async () => {
  drawn = drawPage({
    body: [node('customScrollView', { children: [node('sliverTopNavigation', { title: 'Shop' }, 'head')] }), ...rows],
  });
  expect(await measureHeader([500])).toEqual([56]);
});

test('an element that the page scrolls to is not covered by the header', async () => {
  draw({ expandedHeight: 200 });
  // The padding may be set only after the first drawing, hence the poll. It has to match the
  // collapsed 56 pixels, not the expanded 200, since the header has collapsed by the time row 9
  // reaches the top.
  await expect
    .poll(() => getComputedStyle(drawn.element.querySelector('main') as Element).scrollPaddingTop)
    .toBe('56px');
  drawn.find('row 9').scrollIntoView();
  expect(drawn.find('row 9').getBoundingClientRect().top).toBe(56);
});

test('a long title above a coloured background is no wider than the bar', () => {
  const title = 'Everything that you have ever ordered from the shops around the harbour';
  drawn = drawPage({ body: [node('topNavigationBackgroundSliver', { title, children: rows }, 'page')] });
  expect(drawn.find('page_title_text').getBoundingClientRect().right).toBeLessThanOrEqual(390 - 16);
});

// Centring must not shrink the field, so its right edge has to be at exactly 390 - 16 = 374, where
// the long title above may also end earlier.
test('a search field instead of the title fills the bar', () => {
  draw({ title: node('inputText', { label: 'Search' }, 'search'), alignment: 'center' });
  expect(drawn.find('search').getBoundingClientRect().right).toBe(390 - 16);
});

// The two bars report the choice under different names, `selectedItem` and `index`. Both send the
// position as a string counted from 0, so "Work", the second item, gives "1".
test.each([
  ['sliverTopNavigation', { selectorPosition: 'bottom', bottomSelectorText: 'Where to' }, { selectedItem: '1' }],
  ['topNavigationBackgroundSliver', { selectorText: 'Where to', children: rows }, { index: '1' }],
])('a tap on the line below the title of "%s" opens the selector', async (type, more, values) => {
  const selectorItems = [text('Home'), text('Work')];
  // The override can't be drawn, so the items are shown.
  const choice = { selectorItems, selectorContentOverride: node('nothing', {}), selectorAction: { url: '/go' } };
  drawn = drawPage({ body: [node(type, { title: 'Shop', ...choice, ...more })] });
  const find = (words: string) => [...document.querySelectorAll('span')].find((one) => one.textContent === words);
  const { x, y, width, height } = (find('Where to') as Element).getBoundingClientRect();
  // `click()` reaches an element even when another one covers it. Therefore the test first asks
  // what lies at 10, 50 and 90 percent of the line's height.
  for (const part of [0.1, 0.5, 0.9]) {
    const touched = document.elementFromPoint(x + width / 2, y + part * height);
    expect(touched?.closest('[data-testid$=_selector], div')?.textContent).toBe('Where to');
  }
  find('Where to')?.click();
  await expect.poll(() => find('Work')).toBeTruthy();
  find('Work')?.click();
  expect(drawn.runs.map(({ action, event }) => [action.url, event.values])).toEqual([['/go', values]]);
});

test('a top bar is transparent until the content scrolls below it', async () => {
  drawn = drawPage({ body: [node('topNavigationBackgroundSliver', { title: 'Shop', children: rows }, 'page')] });
  const bar = drawn.find('page').querySelector('[data-status-bar]') as Element;
  const colors: string[] = [];
  for (const scrollTop of [0, 500]) {
    await scroll(scrollTop);
    colors.push(getComputedStyle(bar).backgroundColor);
  }
  expect(colors).toEqual(['rgba(0, 0, 0, 0)', 'rgb(164, 123, 232)']);
});
