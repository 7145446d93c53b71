import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drag, tap } from '../../../tests/finger';
import { drawNodes } from '../testing';

const slide = (text: string, more: object = {}) => ({
  type: 'carouselItem',
  parameters: { child: { type: 'text', parameters: { text } }, ...more },
});

function draw(names: string, parameters: object, options?: Parameters<typeof drawNodes>[1]) {
  const children = [...names].map((name) => slide(name));
  const drawn = drawNodes([{ type: 'carousel', key: 'x', parameters: { children, ...parameters } }], options);
  return { ...drawn, shown: () => shownIn(drawn.find('x')) };
}

/** The text of the slide in the middle. */
function shownIn(carousel: HTMLElement) {
  const { left, top, width, height } = carousel.getBoundingClientRect();
  const slide = document.elementFromPoint(left + width / 2, top + height / 3)?.closest('[data-testid^=x_item_]');
  return slide?.textContent;
}

afterEach(() => vi.useRealTimers());

test.each<[parameters: object, height: number]>([
  [{}, 195],
  [{ aspectRatio: 3 }, 130],
  [{ aspectRatio: 0 }, 195],
  [{ perPage: 0, styleOverrides: { height: 120 } }, 120],
  [{ children: [] }, 0],
  [{ children: [slide('a'), { type: 'container', parameters: { height: 300 } }] }, 316],
  [{ children: [slide('a'), { type: 'image', parameters: { path: '/api/pictures/beer.svg' } }] }, 195],
])('%o is %i px high', (parameters, height) => {
  const { find, problems, remove } = draw('abc', parameters);
  expect(find('x').getBoundingClientRect().height).toBeCloseTo(height, 0);
  expect(problems).toEqual([]);
  remove();
});

test.each<[names: string, parameters: object, way: string, seen: string]>([
  ['abc', {}, '>>>><', 'bcaba'],
  ['abc', {}, '<<', 'cb'],
  ['ab', {}, '>><<<', 'babab'],
  ['abcd', { haveInfiniteScroll: false }, '<>>>>', 'abcdd'],
])('of the slides %s with %o the arrows %s show %s', async (names, parameters, way, seen) => {
  for (const direction of ['ltr', 'rtl'] as const) {
    const tap = { haveAutoPlay: false, interactionType: 'tap', ...parameters };
    const { find, shown, remove } = draw(names, tap, { direction });
    await expect.poll(shown).toBe('a');
    for (const [step, arrow] of [...way].entries()) {
      find(arrow === '>' ? 'x_next_button' : 'x_previous_button').click();
      await expect.poll(shown).toBe(seen[step]);
    }
    remove();
  }
});

test('a second press on an arrow counts while the first slide has hardly moved', async () => {
  const { find, shown, remove } = draw('abcd', { haveAutoPlay: false, interactionType: 'tap' });
  const scroller = find('x_item_0').parentElement?.parentElement as HTMLElement;
  await new Promise((resolve) => scroller.addEventListener('scrollend', resolve, { once: true }));
  const start = scroller.scrollLeft;
  find('x_next_button').click();
  while (scroller.scrollLeft === start) await new Promise(requestAnimationFrame);
  find('x_next_button').click();
  await expect.poll(shown).toBe('c');
  remove();
});

test('the slide that the keyboard comes to shows, and Enter presses the one that shows', async () => {
  const children = [...'abc'].map((name) => slide(name, { action: { url: '/cart' } }));
  const { find, remove } = drawNodes([{ type: 'carousel', key: 'x', parameters: { children } }]);
  for (const [keys, seen] of [
    ['{Tab}', 'a'],
    ['{Tab}', 'b'],
    ['{Tab}', 'c'],
    ['{Shift>}{Tab}{/Shift}', 'b'],
    ['{ArrowRight}', 'c'],
  ] as const) {
    await userEvent.keyboard(keys);
    await expect.poll(() => shownIn(find('x'))).toBe(seen);
    await expect.poll(() => document.activeElement?.closest('[data-testid^=x_item_]')?.textContent).toBe(seen);
  }
  remove();
});

test('a tray that a slide has opened leaves the carousel where it is', async () => {
  const text = (text: string) => ({ type: 'text', parameters: { text } });
  const tray = { type: 'tray', key: 'tray', parameters: { child: text('b'), content: text('open') } };
  const children = [slide('a'), slide('', { child: tray })];
  const { find, remove } = drawNodes([{ type: 'carousel', key: 'x', parameters: { children } }]);
  await userEvent.keyboard('{Tab}');
  await expect.poll(() => shownIn(find('x'))).toBe('b');
  const scrolls = vi.spyOn(find('x_item_0').parentElement?.parentElement as HTMLElement, 'scrollTo');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => document.querySelector('dialog')?.contains(document.activeElement)).toBe(true);
  expect(scrolls).not.toHaveBeenCalled();
  remove();
});

test('a carousel that is drawn smaller begins with its first slide, and an arrow shows the next one', async () => {
  const children = [...'abc'].map((name) => slide(name));
  const parameters = { children, haveAutoPlay: false, interactionType: 'tap' };
  const child = { type: 'carousel', key: 'x', parameters };
  const { find, remove } = drawNodes([{ type: 'transformScale', parameters: { scale: 0.6, child } }]);
  await expect.poll(() => shownIn(find('x'))).toBe('a');
  find('x_next_button').click();
  await expect.poll(() => shownIn(find('x'))).toBe('b');
  remove();
});

test('slides go on by themselves, but not under the finger, under the focus, below something else or out of sight', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const button = (key: string) => ({ type: 'button', key, parameters: { text: key, onTap: { url: '/cart' } } });
  const children = ['go', 'on'].map((key) => slide('', { child: button(key) }));
  const { element, find, remove } = draw('', { haveAutoPlay: true, children });
  const scroller = find('x_item_0').parentElement?.parentElement as HTMLElement;
  const scrolls = vi.spyOn(scroller, 'scrollTo').mockReturnValue();
  const turns = () => {
    scrolls.mockClear();
    vi.advanceTimersByTime(4500);
    return scrolls.mock.calls.length;
  };
  /** By the next frame all observers know. */
  const hasCome = (isSeen: boolean) =>
    new Promise((resolve) => {
      const look = ([entry]: IntersectionObserverEntry[]) =>
        entry?.isIntersecting === isSeen && requestAnimationFrame(resolve);
      new IntersectionObserver(look).observe(scroller);
    });
  await hasCome(true);
  await tap(find('go_button'));
  expect([document.activeElement, turns()]).toEqual([find('go_button'), 1]);
  await userEvent.tab();
  expect([document.activeElement, turns()]).toEqual([find('on_button'), 0]);
  find('on_button').blur();
  scroller.dispatchEvent(new Event('touchstart', { bubbles: true }));
  expect(turns()).toBe(0);
  scroller.dispatchEvent(new Event('touchend', { bubbles: true }));
  expect(turns()).toBe(1);
  element.inert = true;
  expect(turns()).toBe(0);
  element.inert = false;
  element.style.marginTop = '200vh';
  await hasCome(false);
  expect(turns()).toBe(0);
  remove();
});

test('what can’t be read or shows nothing is no slide', () => {
  const children = [5, slide('a'), slide('', { child: { type: 'nothing' } }), { type: 'carouselItem' }, slide('b')];
  const { find, problems, remove } = draw('', { children, indicator: true });
  expect([find('x_indicator_list').childElementCount, find('x').textContent, problems.length]).toEqual([2, 'ab', 3]);
  remove();
});

test('a tap runs the action of the slide, which follows the state of its carousel', () => {
  const text = (text: string) => ({ type: 'text', parameters: { text } });
  const context = { id: 'own', contextData: [{ path: 'held', value: text('b') }] };
  const children = [slide('', { child: { value: text('a'), reactivePath: 'held' }, action: { url: '/cart' } })];
  const { find, runs, remove } = draw('', { context, children });
  expect(find('x').textContent).toBe('b');
  find('x_carousel_item_0').querySelector('button')?.click();
  expect(runs.map(({ action, event }) => [action.url, event.contextId])).toEqual([['/cart', 'own']]);
  remove();
});

test.each([
  ['abc', 'bcabacb'],
  ['abcd', 'bcdadcb'],
])('a finger turns the slides %s without end, one at each swipe: %s', async (names, seen) => {
  const { find, shown, remove } = draw(names, { haveAutoPlay: false, haveInfiniteScroll: true });
  const middleOf = (element: Element) => element.getBoundingClientRect().x + element.clientWidth / 2;
  /** It rests when one slide stands in the middle, and others on both sides of it. */
  const resting = () => {
    const pages = [...names].map((_, index) => find(`x_item_${index}`).parentElement as HTMLElement);
    const places = pages.map((page) => Math.round((100 * (middleOf(page) - middleOf(find('x')))) / page.clientWidth));
    return [-100, 0, 100].every((place) => places.includes(place)) && shown();
  };
  await expect.poll(resting).toBe('a');
  for (const [swipe, name] of [...seen].entries()) {
    await drag(find('x'), swipe < 4 ? -260 : 260, 0);
    await expect.poll(resting, { message: `swipe ${swipe + 1}` }).toBe(name);
  }
  remove();
});
