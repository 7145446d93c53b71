import { afterEach, expect, test } from 'vitest';
import { coverEdges } from '../../../tests/coverEdges';
import { type Drawn, drawPage } from '../testing';

document.body.style.margin = '0';
let drawn: Drawn<unknown>;
afterEach(() => drawn.remove());

const node = (type: string, parameters: object, key?: string) => ({ type, key, parameters });
const box = (key: string, height: number) => node('container', { height }, key);
const told = () => drawn.runs.map(({ action, event }) => [action.url, event.input, event.values]);

test.each<[what: string, frame: object, places: Readonly<Record<string, readonly [top: number, bottom: number]>>]>([
  [
    'a frame is a page’s whole document: its list has the room that the bars leave',
    node('scaffold', {
      body: node('listView', { children: [box('row', 2000)] }, 'list'),
      bottomNavigationBar: box('bar', 80),
    }),
    { list: [0, 764], bar: [764, 844] },
  ],
  [
    'among other nodes it is as high as the page’s body',
    {
      body: [box('above', 100), node('legacyScaffold', { appBar: box('bar', 56), body: box('content', 50) }, 'frame')],
    },
    { frame: [100, 944], bar: [100, 156], content: [156, 206] },
  ],
  [
    'the body goes on behind the bar',
    node('scaffold', {
      extendBody: true,
      body: node('listView', { children: [box('row', 2000)] }, 'list'),
      bottomNavigationBar: box('bar', 80),
    }),
    { list: [0, 844], bar: [764, 844] },
  ],
])('%s', (_, page, places) => {
  drawn = drawPage(page);
  for (const [key, place] of Object.entries(places)) {
    const { top, bottom } = drawn.find(key).getBoundingClientRect();
    expect([key, top, bottom]).toEqual([key, ...place]);
  }
});

test('the last row of a list can be seen above the bar that it goes on behind', async () => {
  const list = node('listView', { children: [box('rows', 2000), box('last', 50)] });
  drawn = drawPage(node('scaffold', { extendBody: true, body: list, bottomNavigationBar: box('bar', 80) }));
  const last = () => {
    drawn.find('last').scrollIntoView({ block: 'end' });
    drawn.find('last').closest('[class*=scroller]')?.scrollBy(0, 1000);
    return drawn.find('last').getBoundingClientRect().bottom;
  };
  await expect.poll(last).toBeLessThanOrEqual(764);
});

const rows = [box('rows', 2000), node('safeArea', { child: box('last', 50) })];

test.each([
  ['the end of a page', { body: [box('last', 2000)] }, 'last', 796],
  ['a floating button', { body: rows, floatingActionButton: box('button', 56) }, 'button', 780],
  ['the end of a page with a bottom bar', { body: rows, bottomBar: box('bar', 80) }, 'last', 716],
])('%s stays clear of the phone’s own controls, and does so once', async (_, page, key, bottom) => {
  await coverEdges({ bottom: 48 });
  drawn = drawPage(page);
  drawn.element.querySelector('main')?.scrollTo(0, 3000);
  expect(drawn.find(key).getBoundingClientRect().bottom).toBe(bottom);
});

test('a menu at the end comes from the state of the page', () => {
  const contextData = [{ path: 'endDrawer', value: node('sideNav', { semanticLabel: 'Filter' }) }];
  drawn = drawPage(node('scaffold', { body: box('body', 50), context: { id: 'page', contextData } }));
  expect(drawn.element.querySelector('[aria-haspopup=dialog]')?.textContent).toBe('Filter');
});

test('a top bar has a button for the menu, and what opens lies over the bars', async () => {
  const drawer = node('container', { height: 844, semanticLabel: 'Menu' });
  drawn = drawPage({ appBar: node('topNavigation', { title: 'Shop' }), body: [], bottomBar: box('bar', 56), drawer });
  const buttons = [...drawn.element.querySelectorAll('button')].filter((button) => button.checkVisibility());
  expect(buttons.map(({ ariaLabel }) => ariaLabel)).toEqual(['Menu']);
  buttons[0]?.click();
  const covers = (y: number) => document.elementFromPoint(100, y)?.closest('dialog')?.ariaLabel;
  await expect.poll(() => [covers(20), covers(830)]).toEqual(['Menu', 'Menu']);
});

test('a page hears when its menu opens and closes', async () => {
  drawn = drawPage(
    node('scaffold', { body: box('body', 50), drawer: box('menu', 50), onDrawerChanged: { url: '/menu' } }),
  );
  const openers = drawn.element.querySelectorAll<HTMLElement>('[aria-haspopup=dialog]');
  expect(openers).toHaveLength(1);
  openers[0]?.click();
  await expect.poll(() => document.querySelector('dialog')).not.toBeNull();
  const tapBeside = () => {
    document.querySelector('dialog')?.parentElement?.click();
    return told();
  };
  await expect.poll(tapBeside).toEqual([
    ['/menu', 'true', { isOpened: 'true' }],
    ['/menu', 'false', { isOpened: 'false' }],
  ]);
});

test('an older frame tells the height of its body once', async () => {
  const frame = (bodySize?: number) =>
    node('legacyScaffold', {
      appBar: box('bar', 44),
      body: box('body', 50),
      bodySizeCallback: { url: '/height' },
      bodySize,
    });
  drawn = drawPage(frame());
  await expect.poll(told).toEqual([['/height', '800.0', {}]]);
  drawn.redraw(frame(800));
  await new Promise(requestAnimationFrame);
  expect(told()).toHaveLength(1);
});
