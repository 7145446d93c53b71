/*
 * Draws page frames in a real browser and checks where their parts end up and which actions they
 * run. Each test puts its page into the shared `drawn`, which is removed after the test. Parts are
 * found by the key that `node` and `box` give them, and `reported` lists the actions that ran. The
 * expected positions come from a screen that is 844 pixels high.
 */
import { afterEach, expect, test } from 'vitest';
import { coverScreenEdges } from '../../../tests/coverScreenEdges';
import { type Drawn, drawPage } from '../testing';

// The browser's default margin of the body would shift the measured positions.
document.body.style.margin = '0';
let drawn: Drawn<unknown>;
afterEach(() => drawn.remove());

const node = (type: string, parameters: object, key?: string) => ({ type, key, parameters });
const box = (key: string, height: number) => node('container', { height }, key);
/**
 * Reduces each run to its address, the input and the values, so that a test can compare the
 * complete list in order.
 */
const reported = () => drawn.runs.map(({ action, event }) => [action.url, event.input, event.values]);

// Each position is the top and bottom edge in pixels. A bar of 80 pixels at the bottom of the
// screen starts at 844 - 80 = 764. The frame below the 100 pixel box keeps the full height and
// therefore ends at 100 + 844 = 944, and its content starts below its own bar at 100 + 56 = 156.
test.each<[what: string, frame: object, positions: Readonly<Record<string, readonly [top: number, bottom: number]>>]>([
  [
    'a frame as a whole page: its list fills the space above the bottom bar',
    node('scaffold', {
      body: node('listView', { children: [box('row', 2000)] }, 'list'),
      bottomNavigationBar: box('bar', 80),
    }),
    { list: [0, 764], bar: [764, 844] },
  ],
  [
    'a frame below another node is as high as the page’s body',
    {
      body: [box('above', 100), node('legacyScaffold', { appBar: box('bar', 56), body: box('content', 50) }, 'frame')],
    },
    { frame: [100, 944], bar: [100, 156], content: [156, 206] },
  ],
  [
    'with extendBody, the list continues behind the bottom bar',
    node('scaffold', {
      extendBody: true,
      body: node('listView', { children: [box('row', 2000)] }, 'list'),
      bottomNavigationBar: box('bar', 80),
    }),
    { list: [0, 844], bar: [764, 844] },
  ],
])('%s', (_, page, positions) => {
  drawn = drawPage(page);
  for (const [key, position] of Object.entries(positions)) {
    const { top, bottom } = drawn.find(key).getBoundingClientRect();
    // The key is part of both sides so that a failure tells which node is misplaced.
    expect([key, top, bottom]).toEqual([key, ...position]);
  }
});

test('the last row of a list that continues behind the bottom bar can be scrolled above the bar', async () => {
  const list = node('listView', { children: [box('rows', 2000), box('last', 50)] });
  drawn = drawPage(node('scaffold', { extendBody: true, body: list, bottomNavigationBar: box('bar', 80) }));
  // Scrolls to the row first and then further by more than is left, so that any space after the
  // last row comes into view too.
  const last = () => {
    drawn.find('last').scrollIntoView({ block: 'end' });
    drawn.find('last').closest('[class*=scroller]')?.scrollBy(0, 1000);
    return drawn.find('last').getBoundingClientRect().bottom;
  };
  // The space at the end depends on the height of the bar, which is stored by a size observer and
  // so may arrive after drawing. Each poll therefore scrolls again.
  await expect.poll(last).toBeLessThanOrEqual(764);
});

const rows = [box('rows', 2000), node('safeArea', { child: box('last', 50) })];

// The phone's controls take 48 pixels, so content ends at 844 - 48 = 796. The floating button
// keeps another 16 pixels of distance and ends at 780. With a bar of 80 pixels the last row ends
// at 796 - 80 = 716; if its safe area added the 48 pixels again, it would end at 668.
test.each([
  ['the end of a page', { body: [box('last', 2000)] }, 'last', 796],
  ['a floating button', { body: rows, floatingActionButton: box('button', 56) }, 'button', 780],
  ['the end of a page with a bottom bar', { body: rows, bottomBar: box('bar', 80) }, 'last', 716],
])('%s leaves space for the phone’s controls, but not twice', async (_, page, key, bottom) => {
  await coverScreenEdges({ bottom: 48 });
  drawn = drawPage(page);
  drawn.element.querySelector('main')?.scrollTo(0, 3000);
  expect(drawn.find(key).getBoundingClientRect().bottom).toBe(bottom);
});

// A scaffold has no field for a second drawer. It reads the entry `endDrawer` from the state that
// its `context` declares.
test('the second drawer comes from the state of the page', () => {
  const contextData = [{ path: 'endDrawer', value: node('sideNav', { semanticLabel: 'Filter' }) }];
  drawn = drawPage(node('scaffold', { body: box('body', 50), context: { id: 'page', contextData } }));
  expect(drawn.element.querySelector('[aria-haspopup=dialog]')?.textContent).toBe('Filter');
});

test('the top bar has a button that opens the drawer, which covers both bars', async () => {
  const drawer = node('container', { height: 844, semanticLabel: 'Menu' });
  drawn = drawPage({ appBar: node('topNavigation', { title: 'Shop' }), body: [], bottomBar: box('bar', 56), drawer });
  const buttons = [...drawn.element.querySelectorAll('button')].filter((button) => button.checkVisibility());
  expect(buttons.map(({ ariaLabel }) => ariaLabel)).toEqual(['Menu']);
  buttons[0]?.click();
  // Tells which dialog is on top at a height. The points 20 and 830 lie within the top bar and the
  // bottom bar, which starts at 844 - 56 = 788.
  const covers = (y: number) => document.elementFromPoint(100, y)?.closest('dialog')?.ariaLabel;
  await expect.poll(() => [covers(20), covers(830)]).toEqual(['Menu', 'Menu']);
});

test('onDrawerChanged runs when the drawer opens and when it closes', async () => {
  drawn = drawPage(
    node('scaffold', { body: box('body', 50), drawer: box('menu', 50), onDrawerChanged: { url: '/menu' } }),
  );
  const openers = drawn.element.querySelectorAll<HTMLElement>('[aria-haspopup=dialog]');
  expect(openers).toHaveLength(1);
  openers[0]?.click();
  await expect.poll(() => document.querySelector('dialog')).not.toBeNull();
  // A tap on the dialog's parent is a tap beside the menu. Polling repeats it until the closing is
  // reported; when no dialog is left, it does nothing.
  const tapBeside = () => {
    document.querySelector('dialog')?.parentElement?.click();
    return reported();
  };
  await expect.poll(tapBeside).toEqual([
    ['/menu', 'true', { isOpened: 'true' }],
    ['/menu', 'false', { isOpened: 'false' }],
  ]);
});

// The body gets what the bar leaves free, 844 - 44 = 800 pixels, and the height is reported as the
// text "800.0".
test('a legacyScaffold reports the height of its body once, and not if the document already contains it', async () => {
  const frame = (bodySize?: number) =>
    node('legacyScaffold', {
      appBar: box('bar', 44),
      body: box('body', 50),
      bodySizeCallback: { url: '/height' },
      bodySize,
    });
  drawn = drawPage(frame());
  await expect.poll(reported).toEqual([['/height', '800.0', {}]]);
  drawn.redraw(frame(800));
  // An absent report can't be polled for, so this gives a second one the time of a frame to turn
  // up.
  await new Promise(requestAnimationFrame);
  expect(reported()).toHaveLength(1);
});
