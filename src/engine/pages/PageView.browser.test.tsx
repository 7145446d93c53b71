/*
 * Draws whole page documents in a real browser and checks where their boxes land, how the drawer
 * opens and closes, and what happens when code arrives late. A test hands a JSON document to
 * `draw`, which mounts it synchronously, and then measures boxes that `find` looks up by test id.
 * The expected coordinates assume a viewport 844 pixels high. `draw` leaves its cleanup in the
 * shared `remove`, which holds a single function, so a test may draw just once.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ThemeScope } from '../../design/ThemeScope';
import { getBuiltInTheme } from '../../design/theme';
import type { JsonMap } from '../../records/codecs';
import { record } from '../../records/record';
import { component } from '../nodes/component';
import { header } from '../nodes/node';
import { TestOverlays } from '../overlays/testing';
import { box, boxes, openPage, StandalonePage } from './testing';

// The browser's default body margin would shift the measured coordinates.
document.body.style.margin = '0';
let remove = () => {};
afterEach(() => remove());

const bars = { appBar: box('top', 56), bottomBar: box('bottom', 80) };

// With the 80px bar, the body ends at 844 - 80 = 764. A 48px button above it ends 16px higher, at
// 748. Docked, it is centred on 764, so it covers 740 to 788. Without a bar, centring on 844 would
// push half of it off the screen, so 796 to 844 is expected.
test.each([
  ['keeps the bars above and below the body', bars, { top: [0, 56], first: [56, 156], bottom: [764, 844] }],
  [
    'places a floating button above the bottom bar',
    { ...bars, floatingActionButton: box('button', 48) },
    { button: [700, 748] },
  ],
  [
    'centres a docked button on the edge of the bottom bar',
    { ...bars, floatingActionButton: box('button', 48), floatingActionButtonLocation: 'centerDocked' },
    { button: [740, 788] },
  ],
  [
    'places a docked button inside the screen if there is no bar',
    { floatingActionButton: box('button', 48), floatingActionButtonLocation: 'centerDocked' },
    { button: [796, 844] },
  ],
  [
    'places a button at the top if there is no bar',
    { floatingActionButton: box('button', 48), floatingActionButtonLocation: 'centerTop' },
    { button: [0, 48] },
  ],
  ['lets a single node fill a page that does not scroll', { physics: 'never', body: [box('a', 10)] }, { a: [0, 844] }],
  ['draws a document that is not a page as a single node', box('a', 10), { a: [0, 844] }],
])('%s', (_, document, expected) => {
  // The document is spread last, so a case with its own `body` replaces these two boxes. The
  // 2000px box makes the default page taller than the screen.
  draw({ body: [box('first', 100), box('last', 2000)], ...document });
  for (const [key, place] of Object.entries(expected)) {
    const { top, bottom } = find(key).getBoundingClientRect();
    // The key is part of both arrays so that a failure names the misplaced box.
    expect([key, top, bottom]).toEqual([key, ...place]);
  }
});

test('centres the nodes of a page that does not scroll', () => {
  draw({ physics: 'never', body: [box('a', 10, { text: 'Welcome' }), box('b', 10)] });
  const { left, right } = find('a').getBoundingClientRect();
  // A node stretched to the full width would start near 0, and would also pass the symmetry check
  // below.
  expect(left).toBeGreaterThan(100);
  expect(left).toBeCloseTo(innerWidth - right, 0);
});

test('limits the height of bars that are taller than the screen, and makes them scroll', async () => {
  draw({ body: [box('first', 100)], appBar: box('top', 3000), bottomBar: box('bottom', 3000) });
  // The point is at half the screen height (844 / 2). A bar with its full 3000px would cover it.
  const shown = () => document.elementFromPoint(20, 422)?.closest('[data-testid]');
  await expect.poll(shown).toBe(find('first'));
  // The browser clamps the offset to the end of the scroll range, which brings the lower edge of
  // the box to the screen's edge.
  find('bottom').parentElement?.scrollTo(0, 3000);
  expect(find('bottom').getBoundingClientRect().bottom).toBeCloseTo(844, 0);
});

test('opens the drawer with a swipe from the edge, and closes it with a tap beside it', async () => {
  draw({ body: [box('first', 100)], drawer: box('menu', 100) });
  // Both swipes move 100px to the right, so only the starting point decides whether the drawer
  // opens.
  swipe(find('first'), 200, 300);
  expect(document.querySelector('dialog')).toBeNull();
  swipe(find('first'), 10, 110);
  expect(find('menu').getBoundingClientRect().width).toBe(304);
  // The drawer is 304px wide, so x = 380 is beside it. Polling repeats the tap until the dialog is
  // gone.
  const tapBeside = () => userEvent.click(document.body, { position: { x: 380, y: 400 } });
  await expect.poll(() => tapBeside().then(() => document.querySelector('dialog'))).toBeNull();
});

test('opens a drawer when the code for its content is loaded', async () => {
  let come = () => {};
  const coming = new Promise<void>((resolve) => {
    come = resolve;
  });
  const menu = component(record('Menu', header), () => <p>Offers</p>);
  draw(
    { body: [], drawer: { type: 'menu' } },
    boxes().addLazy(['menu'], () => coming.then(() => ({ menu }))),
  );
  document.querySelector<HTMLElement>('button[aria-haspopup]')?.click();
  // Waits for a frame, so that a dialog opened too early would be noticed.
  await new Promise(requestAnimationFrame);
  expect(document.querySelector('dialog')).toBeNull();
  come();
  await expect.poll(() => document.querySelector('dialog')?.textContent).toBe('Offers');
});

test('wraps a page in its products provider even if the code for that loads late', async () => {
  const list = component(record('List', header), (_, { wrapped }) => <div data-testid="list">{wrapped}</div>);
  const components = boxes().addLazy(['productsProvider'], async () => ({ productsProvider: list }));
  // The data must not be empty, because a page without initial amounts gets no provider.
  draw({ body: [box('first', 100)], productsProviderData: { points: 1 } }, components);
  expect(find('first').closest('[data-testid="list"]')).toBeNull();
  await expect.poll(() => find('first').closest('[data-testid="list"]')).not.toBeNull();
});

function swipe(target: Element, from: number, to: number): void {
  for (const [type, clientX] of [
    ['touchstart', from],
    ['touchmove', to],
  ] as const) {
    const touches = [new Touch({ identifier: 1, target, clientX, clientY: 50 })];
    // Flushing applies state updates before the next touch event and before the caller's checks.
    flushSync(() => void target.dispatchEvent(new TouchEvent(type, { touches, bubbles: true })));
  }
}

function draw(page: JsonMap, components = boxes()): void {
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  const { showOverlay, PageWithOverlays } = new TestOverlays();
  const report = ({ error }: { error: unknown }) => {
    throw error;
  };
  const { scope } = openPage({ showOverlay, report, components }).page;
  // Set before rendering, so that the element is removed even if rendering throws.
  remove = () => {
    root.unmount();
    element.remove();
  };
  flushSync(() =>
    root.render(
      <ThemeScope theme={getBuiltInTheme()}>
        <PageWithOverlays>
          <StandalonePage document={page} scope={scope} />
        </PageWithOverlays>
      </ThemeScope>,
    ),
  );
}

function find(key: string): Element {
  const found = document.querySelector(`[data-testid="${key}"]`);
  if (!found) throw new Error(`"${key}" is not drawn.`);
  return found;
}
