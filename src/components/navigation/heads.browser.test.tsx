import { afterEach, expect, test } from 'vitest';
import { type Drawn, drawPage } from '../testing';

document.body.style.margin = '0';
let drawn: Drawn<unknown>;
afterEach(() => drawn.remove());

const node = (type: string, parameters: object, key?: string) => ({ type, key, parameters });
const rows = Array.from({ length: 30 }, (_, index) => node('container', { height: 100 }, `row ${index}`));
const text = (words: string) => node('text', { text: words });

function draw(head: object): void {
  drawn = drawPage({
    body: [
      node('customScrollView', {
        children: [node('sliverTopNavigation', { title: 'Shop', ...head }, 'head'), ...rows],
      }),
    ],
  });
}

/** Scrolls from place to place, and tells each time how far down the head reaches. */
async function reach(places: readonly number[]): Promise<number[]> {
  const reached: number[] = [];
  for (const place of places) {
    await scroll(place);
    reached.push(Math.max(0, Math.round(drawn.find('head').getBoundingClientRect().bottom)));
  }
  return reached;
}

async function scroll(place: number): Promise<void> {
  const page = drawn.element.querySelector('main') as HTMLElement;
  page.scrollTop = place;
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
}

test.each<[what: string, head: object, places: readonly number[], reaches: readonly number[]]>([
  ['one that stays collapses first', { expandedHeight: 200 }, [0, 100, 500, 100], [200, 100, 56, 100]],
  [
    'what stands at its bottom stays, too',
    { expandedHeight: 200, bottom: text('Search') },
    [0, 50, 500],
    [200, 150, 112],
  ],
  ['one that doesn’t stay is gone', { pinned: false }, [0, 20, 500, 400], [56, 36, 0, 0]],
  [
    'one that floats comes back when the shopper turns round',
    { pinned: false, floating: true },
    [0, 20, 500, 460, 400, 300, 310, 600, 20, 0],
    [56, 36, 0, 24, 56, 56, 46, 0, 56, 56],
  ],
  [
    'one that stays and floats opens there',
    { expandedHeight: 200, floating: true },
    [0, 500, 460, 300, 320],
    [200, 56, 96, 200, 180],
  ],
])('%s', async (_, head, places, reaches) => {
  draw(head);
  expect(await reach(places)).toEqual(reaches);
});

test('one that stays does so over parts of the page that have come later', async () => {
  drawn = drawPage({
    body: [node('customScrollView', { children: [node('sliverTopNavigation', { title: 'Shop' }, 'head')] }), ...rows],
  });
  expect(await reach([500])).toEqual([56]);
});

test('what a page scrolls to is not behind its head', async () => {
  draw({ expandedHeight: 200 });
  await expect
    .poll(() => getComputedStyle(drawn.element.querySelector('main') as Element).scrollPaddingTop)
    .toBe('56px');
  drawn.find('row 9').scrollIntoView();
  expect(drawn.find('row 9').getBoundingClientRect().top).toBe(56);
});

test('a long title over a coloured ground ends where its bar does', () => {
  const title = 'Everything that you have ever ordered from the shops around the harbour';
  drawn = drawPage({ body: [node('topNavigationBackgroundSliver', { title, children: rows }, 'page')] });
  expect(drawn.find('page_title_text').getBoundingClientRect().right).toBeLessThanOrEqual(390 - 16);
});

test('a search field in the place of the title reaches to the end of the bar', () => {
  draw({ title: node('inputText', { label: 'Search' }, 'search'), alignment: 'center' });
  expect(drawn.find('search').getBoundingClientRect().right).toBe(390 - 16);
});

test.each([
  ['sliverTopNavigation', { selectorPosition: 'bottom', bottomSelectorText: 'Where to' }, { selectedItem: '1' }],
  ['topNavigationBackgroundSliver', { selectorText: 'Where to', children: rows }, { index: '1' }],
])('a line below the title of "%s" opens a choice', async (type, more, values) => {
  const selectorItems = [text('Home'), text('Work')];
  // What can't be drawn doesn't show in their place.
  const choice = { selectorItems, selectorContentOverride: node('nothing', {}), selectorAction: { url: '/go' } };
  drawn = drawPage({ body: [node(type, { title: 'Shop', ...choice, ...more })] });
  const find = (words: string) => [...document.querySelectorAll('span')].find((one) => one.textContent === words);
  const { x, y, width, height } = (find('Where to') as Element).getBoundingClientRect();
  for (const part of [0.1, 0.5, 0.9]) {
    const touched = document.elementFromPoint(x + width / 2, y + part * height);
    expect(touched?.closest('[data-testid$=_selector], div')?.textContent).toBe('Where to');
  }
  find('Where to')?.click();
  await expect.poll(() => find('Work')).toBeTruthy();
  find('Work')?.click();
  expect(drawn.runs.map(({ action, event }) => [action.url, event.values])).toEqual([['/go', values]]);
});

test('a bar shows the ground below it until the content comes there', async () => {
  drawn = drawPage({ body: [node('topNavigationBackgroundSliver', { title: 'Shop', children: rows }, 'page')] });
  const bar = drawn.find('page').querySelector('[data-status-bar]') as Element;
  const colors: string[] = [];
  for (const place of [0, 500]) {
    await scroll(place);
    colors.push(getComputedStyle(bar).backgroundColor);
  }
  expect(colors).toEqual(['rgba(0, 0, 0, 0)', 'rgb(164, 123, 232)']);
});
