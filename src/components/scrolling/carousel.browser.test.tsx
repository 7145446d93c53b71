/*
 * Draws carousels in a real browser and checks them from the outside: their height, the slide in
 * view, the keyboard focus, automatic turns and swipes. `drawCarousel` makes one slide per letter
 * of a string and adds `shown`, which looks up the slide at a point on the screen instead of
 * asking the component for its state. Turns take time, so the tests poll until the expected slide
 * is there. Each test calls `remove` at its end, because all of them use the key "x" and would
 * otherwise find each other's elements.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drag, tap } from '../../../tests/finger';
import { drawNodes } from '../testing';

/**
 * These slides have the type "carouselItem", with which the pages change automatically by default.
 * Tests that need a carousel at rest therefore pass `haveAutoPlay: false`.
 */
const createSlide = (text: string, more: object = {}) => ({
  type: 'carouselItem',
  parameters: { child: { type: 'text', parameters: { text } }, ...more },
});

function drawCarousel(names: string, parameters: object, options?: Parameters<typeof drawNodes>[1]) {
  // The parameters are spread after these children, so a test that passes its own `children`
  // replaces the slides made from `names`.
  const children = [...names].map((name) => createSlide(name));
  const drawn = drawNodes([{ type: 'carousel', key: 'x', parameters: { children, ...parameters } }], options);
  // `shown` is a function, so that each poll measures the carousel again.
  return { ...drawn, shown: () => findVisibleSlideText(drawn.find('x')) };
}

/** Returns the text of the slide in the middle of the carousel. */
function findVisibleSlideText(carousel: HTMLElement) {
  const { left, top, width, height } = carousel.getBoundingClientRect();
  // The result is undefined if the point is outside the viewport or not on a slide, so a poll
  // simply tries again. The prefix "x_item_" contains the carousel's key, so the key has to be
  // "x".
  const slide = document.elementFromPoint(left + width / 2, top + height / 3)?.closest('[data-testid^=x_item_]');
  return slide?.textContent;
}

// Runs even after a failed test, so that fake timers can't stop the clock for the tests that
// follow.
afterEach(() => vi.useRealTimers());

// A height of 195 is a width of 390 divided by the default ratio 2, and a ratio of 3 gives 130.
// The ratio 0 can't be used for a division and falls back to 2. The container of 300 pixels shows
// that the height from the ratio is only a minimum.
test.each<[parameters: object, height: number]>([
  [{}, 195],
  [{ aspectRatio: 3 }, 130],
  [{ aspectRatio: 0 }, 195],
  [{ perPage: 0, styleOverrides: { height: 120 } }, 120],
  [{ children: [] }, 0],
  [{ children: [createSlide('a'), { type: 'container', parameters: { height: 300 } }] }, 316],
  [{ children: [createSlide('a'), { type: 'image', parameters: { path: '/api/pictures/beer.svg' } }] }, 195],
])('a carousel with %o is %i pixels high', (parameters, height) => {
  const { find, problems, remove } = drawCarousel('abc', parameters);
  expect(find('x').getBoundingClientRect().height).toBeCloseTo(height, 0);
  expect(problems).toEqual([]);
  remove();
});

// One character of `seen` belongs to each tap: from "a", the taps ">>>><" lead to b, c, a, b and
// back to a. Without infinite scrolling, the first "<" stays at "a" and the last ">" stays at "d".
test.each<[names: string, parameters: object, way: string, seen: string]>([
  ['abc', {}, '>>>><', 'bcaba'],
  ['abc', {}, '<<', 'cb'],
  ['ab', {}, '>><<<', 'babab'],
  ['abcd', { haveInfiniteScroll: false }, '<>>>>', 'abcdd'],
])(
  'in a carousel with the slides %s and %o, taps on the arrows %s show the slides %s',
  async (names, parameters, way, seen) => {
    // The arrows are found by their meaning and not by their side, so the same taps must show the
    // same slides in both writing directions.
    for (const direction of ['ltr', 'rtl'] as const) {
      const tap = { haveAutoPlay: false, interactionType: 'tap', ...parameters };
      const { find, shown, remove } = drawCarousel(names, tap, { direction });
      await expect.poll(shown).toBe('a');
      for (const [step, arrow] of [...way].entries()) {
        find(arrow === '>' ? 'x_next_button' : 'x_previous_button').click();
        await expect.poll(shown).toBe(seen[step]);
      }
      remove();
    }
  },
);

test('a second tap on an arrow counts although the first turn has just begun', async () => {
  const { find, shown, remove } = drawCarousel('abcd', { haveAutoPlay: false, interactionType: 'tap' });
  const scroller = find('x_item_0').parentElement?.parentElement as HTMLElement;
  // The carousel's first scroll has to end before `start` is read. Otherwise, the loop below could
  // take that movement for the turn.
  await new Promise((resolve) => scroller.addEventListener('scrollend', resolve, { once: true }));
  const start = scroller.scrollLeft;
  find('x_next_button').click();
  // Waits frame by frame until the first turn has visibly moved the slides, so the second tap
  // comes in the middle of it. Both taps together must lead two pages on, from "a" to "c".
  while (scroller.scrollLeft === start) await new Promise(requestAnimationFrame);
  find('x_next_button').click();
  await expect.poll(shown).toBe('c');
  remove();
});

test('the slide with the keyboard focus is always the visible one', async () => {
  // The action gives each slide something to focus.
  const children = [...'abc'].map((name) => createSlide(name, { action: { url: '/cart' } }));
  const { find, remove } = drawNodes([{ type: 'carousel', key: 'x', parameters: { children } }]);
  for (const [keys, seen] of [
    ['{Tab}', 'a'],
    ['{Tab}', 'b'],
    ['{Tab}', 'c'],
    ['{Shift>}{Tab}{/Shift}', 'b'],
    ['{ArrowRight}', 'c'],
  ] as const) {
    await userEvent.keyboard(keys);
    await expect.poll(() => findVisibleSlideText(find('x'))).toBe(seen);
    // Checks the focus as well, because the right slide could be visible while the focus is still
    // in another one.
    await expect.poll(() => document.activeElement?.closest('[data-testid^=x_item_]')?.textContent).toBe(seen);
  }
  remove();
});

test('the carousel does not scroll when the focus moves into a tray that a slide has opened', async () => {
  const text = (text: string) => ({ type: 'text', parameters: { text } });
  const tray = { type: 'tray', key: 'tray', parameters: { child: text('b'), content: text('open') } };
  // Slide "a" has no action, so the first Tab goes to the tray in slide "b".
  const children = [createSlide('a'), createSlide('', { child: tray })];
  const { find, remove } = drawNodes([{ type: 'carousel', key: 'x', parameters: { children } }]);
  await userEvent.keyboard('{Tab}');
  await expect.poll(() => findVisibleSlideText(find('x'))).toBe('b');
  // The spy starts only now, because the Tab above has to scroll to "b". From here on, no call is
  // allowed.
  const scrolls = vi.spyOn(find('x_item_0').parentElement?.parentElement as HTMLElement, 'scrollTo');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => document.querySelector('dialog')?.contains(document.activeElement)).toBe(true);
  expect(scrolls).not.toHaveBeenCalled();
  remove();
});

// Scaling changes what `getBoundingClientRect` returns but not scroll offsets: at 0.6, a page with
// a layout width of 350 pixels measures 210. Positions that mix the two would miss the slide.
test('a carousel that is scaled down begins with its first slide, and an arrow shows the next one', async () => {
  const children = [...'abc'].map((name) => createSlide(name));
  const parameters = { children, haveAutoPlay: false, interactionType: 'tap' };
  const child = { type: 'carousel', key: 'x', parameters };
  const { find, remove } = drawNodes([{ type: 'transformScale', parameters: { scale: 0.6, child } }]);
  await expect.poll(() => findVisibleSlideText(find('x'))).toBe('a');
  find('x_next_button').click();
  await expect.poll(() => findVisibleSlideText(find('x'))).toBe('b');
  remove();
});

test('slides change automatically, but not while they are touched, focused, covered or off the screen', async () => {
  // Only these two functions are faked, since `hasCome` needs real animation frames.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const button = (key: string) => ({ type: 'button', key, parameters: { text: key, onTap: { url: '/cart' } } });
  const children = ['go', 'on'].map((key) => createSlide('', { child: button(key) }));
  const { element, find, remove } = drawCarousel('', { haveAutoPlay: true, children });
  const scroller = find('x_item_0').parentElement?.parentElement as HTMLElement;
  // The replaced `scrollTo` does nothing, so turns are counted while the first slide stays in
  // place.
  const scrolls = vi.spyOn(scroller, 'scrollTo').mockReturnValue();
  const turns = () => {
    scrolls.mockClear();
    // With a turn every 4 seconds, 4500 milliseconds are enough for one turn but too short for two
    // full periods.
    vi.advanceTimersByTime(4500);
    return scrolls.mock.calls.length;
  };
  /**
   * Waits until an IntersectionObserver has reported this visibility, and one frame more, so that the carousel knows
   * it, too.
   */
  const hasCome = (isSeen: boolean) =>
    new Promise((resolve) => {
      // A new observer reports the current state once without any change, so this also resolves if
      // the visibility is already the expected one.
      const look = ([entry]: IntersectionObserverEntry[]) =>
        entry?.isIntersecting === isSeen && requestAnimationFrame(resolve);
      new IntersectionObserver(look).observe(scroller);
    });
  await hasCome(true);
  await tap(find('go_button'));
  // Focus that comes from a tap doesn't stop the turns, but focus from the Tab key below does.
  expect([document.activeElement, turns()]).toEqual([find('go_button'), 1]);
  await userEvent.tab();
  expect([document.activeElement, turns()]).toEqual([find('on_button'), 0]);
  find('on_button').blur();
  scroller.dispatchEvent(new Event('touchstart', { bubbles: true }));
  expect(turns()).toBe(0);
  scroller.dispatchEvent(new Event('touchend', { bubbles: true }));
  expect(turns()).toBe(1);
  // An inert carousel stands for one that is covered, for example by a dialog.
  element.inert = true;
  expect(turns()).toBe(0);
  element.inert = false;
  // Two screen heights of margin push the carousel out of view.
  element.style.marginTop = '200vh';
  await hasCome(false);
  expect(turns()).toBe(0);
  remove();
});

test('nodes that are invalid or draw nothing get no slide and no dot', () => {
  const children = [
    5,
    createSlide('a'),
    createSlide('', { child: { type: 'nothing' } }),
    { type: 'carouselItem' },
    createSlide('b'),
  ];
  const { find, problems, remove } = drawCarousel('', { children, indicator: true });
  // Only "a" and "b" remain, and each of the other three children is expected to add one problem.
  expect([find('x_indicator_list').childElementCount, find('x').textContent, problems.length]).toEqual([2, 'ab', 3]);
  remove();
});

test('a slide shows the state of its carousel, and a tap runs its action', () => {
  const text = (text: string) => ({ type: 'text', parameters: { text } });
  // The context holds "b" at the path "held", which must win over the child's own value "a". The
  // action must also run with the id of this context.
  const context = { id: 'own', contextData: [{ path: 'held', value: text('b') }] };
  const children = [createSlide('', { child: { value: text('a'), reactivePath: 'held' }, action: { url: '/cart' } })];
  const { find, runs, remove } = drawCarousel('', { context, children });
  expect(find('x').textContent).toBe('b');
  find('x_carousel_item_0').querySelector('button')?.click();
  expect(runs.map(({ action, event }) => [action.url, event.contextId])).toEqual([['/cart', 'own']]);
  remove();
});

// The first four swipes go forwards and the last three go back: "abc" shows b, c, a, b and then a,
// c, b.
test.each([
  ['abc', 'bcabacb'],
  ['abcd', 'bcdadcb'],
])('each swipe changes the slides %s by one, without an end: %s', async (names, seen) => {
  const { find, shown, remove } = drawCarousel(names, { haveAutoPlay: false, haveInfiniteScroll: true });
  const middleOf = (element: Element) => element.getBoundingClientRect().x + element.clientWidth / 2;
  /** Returns the slide in the middle once the carousel has stopped, with a slide on each side of it. */
  const resting = () => {
    const pages = [...names].map((_, index) => find(`x_item_${index}`).parentElement as HTMLElement);
    // The distance of each page from the middle of the carousel, in percent of the page's width.
    // Rounding hides fractions of a pixel.
    const places = pages.map((page) => Math.round((100 * (middleOf(page) - middleOf(find('x')))) / page.clientWidth));
    // Gives false while the pages still move or a neighbour is missing on one side, so the poll
    // goes on.
    return [-100, 0, 100].every((place) => places.includes(place)) && shown();
  };
  await expect.poll(resting).toBe('a');
  for (const [swipe, name] of [...seen].entries()) {
    await drag(find('x'), swipe < 4 ? -260 : 260, 0);
    await expect.poll(resting, { message: `swipe ${swipe + 1}` }).toBe(name);
  }
  remove();
});
