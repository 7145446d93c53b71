/*
 * Tests `PageHost` in a real browser, since what they check depends on layout, scrolling, focus
 * and skipped rendering. `show` opens a page with a controller, answers its `action:load_page`
 * request with the given document and waits for a `main` element. A test then acts on the page
 * through `page.content` or real input, lets `answer` play the server, and compares the screen,
 * the states and the requests that `sent` lists. Drawing happens some time after a change, so
 * results are polled, while checks that nothing happened wait a few frames first. The tests share
 * `draws`, `overlays` and `remove`, which have to be reset between them.
 */
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ThemeScope } from '../../design/ThemeScope';
import { getBuiltInTheme } from '../../design/theme';
import type { JsonMap } from '../../records/codecs';
import { type ActionResult, failedResult, unansweredResult } from '../actions/response';
import { OverlayPanel } from '../overlays/OverlayPanel';
import { TestOverlays } from '../overlays/testing';
import { ContextDataStore } from '../state/contextDataStore';
import type { PageOptions } from './PageController';
import { PageHost } from './PageHost';
import { box, draws, openPage, pullDown } from './testing';
// Pages load this code when they need it. These tests import it, so that it is there at once.
import '../../design/themeDocument';

// A page that has waited too long for this code appears without its theme. On a busy machine the test server may be
// that slow.
await import('../../design/themeDocument');

document.body.style.margin = '0';
/**
 * The page background when no theme override applies. The test with an unreadable theme expects
 * this colour.
 */
const grey = 'rgb(250, 250, 250)';
const overlays = new TestOverlays();
/**
 * `show` puts the real clean-up here. The empty function lets `afterEach` run even if a test fails
 * before it has opened a page.
 */
let remove = () => {};
beforeEach(() => draws.clear());
// The arrow function looks up `remove` when the test ends. Passing `remove` itself would register
// the empty function, and pages would stay on the screen for the next test.
afterEach(() => remove());

test('draws only the replaced one of 300 cards, and keeps typed texts, states and the scroll position', async () => {
  const cards = Array.from({ length: 300 }, (_, index) =>
    box(`card ${index}`, 50, { nodeId: `card ${index}`, children: [{ type: 'input', key: `input ${index}` }] }),
  );
  const cart = { id: 'cart', contextData: [{ path: 'count', value: 1 }] };
  // A document with a scroll target makes `PageHost` set `drawsAllNodes`, so all 300 cards are
  // there from the start. Otherwise rows drawn later could get into `draws` and spoil the exact
  // list below.
  const fromFarDown = { initialScrollPosition: { scrollExtentPercentage: 1 } };
  const { page } = await show({ body: [box('list', 0, { context: cart, children: cards })], ...fromFarDown });
  const input = find('input 7') as HTMLInputElement;
  input.value = 'typed';
  body().scrollTop = 200;
  page.scope.states.findOrCreateDeclaredState('cart')?.set('count', 2);
  // Forgets the draws caused by opening the page and by setting the state, so that only those
  // caused by the replacement count.
  draws.clear();

  page.content.replaceNodes([{ targetNodeId: 'card 5', widget: box('new card', 50) }]);
  await expect.poll(() => find('new card')).toBeTruthy();
  // The list is drawn again because it holds the new child. The other 299 cards must not appear
  // here.
  expect([...draws.keys()]).toEqual(['list', 'new card']);
  // Comparing the element itself, not just its text, shows that the input was kept and not created
  // again. The new card is 50 px high like the old one, so the scroll position has no reason to
  // change.
  expect([find('input 7'), input.value, body().scrollTop]).toEqual([input, 'typed', 200]);
  expect(page.scope.states.findOrCreateDeclaredState('cart')?.get('count')).toBe(2);
});

test('draws the rows of a long list when the scroll position comes near, and keeps drawn rows', async () => {
  const row = (index: number) => box(`row ${index}`, 50, { children: [{ type: 'input', key: `input ${index}` }] });
  const rows = Array.from({ length: 600 }, (_, index) => row(index));
  const { page } = await show({ body: [box('list', 0, { nodeId: 'list', children: rows })] });
  const isDrawn = (index: number) => document.querySelector(`[data-testid="row ${index}"]`) !== null;
  await expect.poll(() => isDrawn(90)).toBe(true);
  // A check that something is absent would pass at once. Ten more frames give the page the chance
  // to draw too many rows.
  await frames(10);
  expect(isDrawn(500)).toBe(false);

  (find('input 90') as HTMLInputElement).value = 'typed';
  // The two rows put in front move row 90 from index 90 to 92. Its typed text survives only if
  // drawn rows are matched by something other than their index.
  page.content.replaceNodes([
    { targetNodeId: 'list', widget: box('list', 0, { children: [row(-2), row(-1), ...rows] }) },
  ]);
  await expect.poll(() => isDrawn(-1)).toBe(true);
  // The list grows while more rows are drawn, so one jump may not reach the end. The browser
  // limits 1e6 to the current maximum, and each poll jumps again until row 599 exists.
  const throwFar = () => {
    body().scrollTop = 1e6;
    return isDrawn(599);
  };
  await expect.poll(throwFar, { interval: 20 }).toBe(true);
  expect((find('input 90') as HTMLInputElement).value).toBe('typed');
});

test.each([300, 1620])(
  'skips rendering of those of %d rows that are far from the screen, without moving the others',
  async (count) => {
    // For 300 rows these are the rows 100, 200 and 299, for 1620 rows 540, 1080 and 1619.
    const [near, far, last] = [count / 3, (2 * count) / 3, count - 1];
    const rows = Array.from({ length: count }, (_, index) =>
      box(`row ${index}`, 50, { nodeId: `row ${index}`, children: [{ type: 'input', key: `input ${index}` }] }),
    );
    const { page } = await show({ body: rows });
    // With this option, `checkVisibility` returns false for an element inside a part that the
    // browser skips because of `content-visibility: auto`. The element still exists, so `find`
    // succeeds either way.
    const isAwake = (index: number) => find(`row ${index}`).checkVisibility({ contentVisibilityAuto: true });
    const isAtEnd = () => {
      body().scrollTop = 1e6;
      return document.querySelector(`[data-testid="row ${last}"]`) !== null;
    };
    await expect.poll(isAtEnd, { interval: 20 }).toBe(true);
    await expect.poll(() => [0, near, far, last].map(isAwake)).toEqual([true, false, false, true]);
    // Skipped rows must keep their place: 300 rows of 50 px make 15000 px. If they collapsed, the
    // scrollbar and the rows on the screen would jump.
    expect(body().scrollHeight).toBe(count * 50);

    // Focusing an input scrolls it into view, which also has to wake its row. The last row is then
    // far away and falls asleep.
    (find(`input ${near}`) as HTMLElement).focus();
    await expect.poll(() => [near, far, last].map(isAwake)).toEqual([true, false, false]);
    expect(find(`input ${near}`).getBoundingClientRect().top).toBeGreaterThan(0);
    const place = body().scrollTop;
    // The replaced row lies below the screen and isn't rendered, so its 90 px don't count yet. The
    // page keeps its old height, 15000 px for 300 rows, until the row comes into view and adds 40
    // px.
    page.content.replaceNodes([{ targetNodeId: `row ${far}`, widget: box('higher', 90) }]);
    await expect.poll(() => document.querySelector('[data-testid="higher"]')).toBeTruthy();
    expect([body().scrollTop, body().scrollHeight]).toEqual([place, count * 50]);
    find('higher').scrollIntoView();
    await expect.poll(() => body().scrollHeight).toBe(count * 50 + 40);
  },
);

test('finds the states of rows that aren’t drawn yet', async () => {
  const row = (index: number) =>
    box(`row ${index}`, 50, {
      context: { id: `row ${index}`, contextData: [{ path: 'chosen', value: 'no' }] },
      text: { value: '', reactivePath: 'chosen' },
    });
  const list = (count: number) =>
    box('list', 0, { nodeId: 'list', children: Array.from({ length: count }, (_, index) => row(index)) });
  const { page } = await show({ body: [list(300)] });
  const { states } = page.scope;
  expect(document.querySelector('[data-testid="row 299"]')).toBe(null);
  // Setting a value before the row exists is the point here: the row must later start with this
  // state and not with the "no" of its document.
  for (const state of states.listStatesCreatingMissing()) state.set('chosen', 'yes');
  // The second call must find the 300 states of the first one. Creating them anew would bring back
  // "no".
  expect([
    states.listStatesCreatingMissing().length,
    states.findOrCreateDeclaredState('row 299')?.get('chosen'),
  ]).toEqual([300, 'yes']);
  const lastRow = () => {
    body().scrollTop = 1e6;
    return document.querySelector('[data-testid="row 299"]')?.textContent;
  };
  await expect.poll(lastRow, { interval: 20 }).toBe('yes');
  // The shorter list drops the rows 200 to 299, and their states have to go with them.
  page.content.replaceNodes([{ targetNodeId: 'list', widget: list(200) }]);
  await expect.poll(() => states.listStatesCreatingMissing().length).toBe(200);
});

test('doesn’t report errors in rows that aren’t drawn yet when a state is looked up', async () => {
  // Row 250 has a context without an `id`. It lies 12500 px down, far outside the part that is
  // drawn first.
  const rows = Array.from({ length: 300 }, (_, index) => box(`row ${index}`, 50, index === 250 ? { context: {} } : {}));
  const { page, problems } = await show({ body: [box('list', 0, { children: rows })] });
  // No row declares "nobody", so the lookup can't stop early at a match and has to deal with the
  // faulty row too.
  expect(page.scope.states.findOrCreateDeclaredState('nobody')).toBeUndefined();
  expect(problems).toEqual([]);
});

test('gives a new document its own state', async () => {
  const shop = (id: string) => ({
    body: [
      box('name', 40, {
        context: { id, contextData: [{ path: 'name', value: `${id}'s` }] },
        text: { value: '', reactivePath: 'name' },
      }),
    ],
  });
  const { page } = await show(shop('Ana'));
  // Both documents have the same structure and differ only in the context. The box must not carry
  // Ana's state over to Ben's.
  page.content.showUnlessScreenAlreadyMatches(shop('Ben'));
  await expect.poll(() => find('name').textContent).toBe("Ben's");
  expect(page.scope.states.listStatesCreatingMissing().map(({ id }) => id)).toEqual(['Ben']);
});

test('scrolls to the position that the document or an action gives', async () => {
  const boxesBelow = Array.from({ length: 20 }, (_, index) => ({
    ...box(`box ${index}`, 100),
    scrollKey: `box ${index}`,
  }));
  const { page } = await show({ body: boxesBelow, initialScrollPosition: { scrollExtentPercentage: 0.5 } });
  // 20 boxes of 100 px make 2000 px, and the screen is 844 px high. The page can thus scroll by
  // 1156 px, and half of that is 578.
  expect(body().scrollTop).toBe((2000 - 844) / 2);
  page.content.scrollTo({ widgetKey: 'box 3', scrollExtentPercentage: undefined });
  await expect.poll(() => body().scrollTop).toBe(300);
  // `PageHost` scrolls to a key only if the document contains it, so this new target leaves the
  // page at 300.
  page.content.scrollTo({ widgetKey: 'unknown', scrollExtentPercentage: undefined });
  await frames(2);
  expect(body().scrollTop).toBe(300);
});

test('focuses the text field to which the page scrolls when it opens', async () => {
  // The field is the only one in its node, which is the condition for focusing it. With a second
  // field or a button next to it, the page would only scroll.
  const search = { ...box('search', 40, { children: [{ type: 'input', key: 'words' }] }), scrollKey: 'search' };
  await show({ body: [search], initialScrollPosition: { widgetKey: 'search' } });
  await frames(2);
  expect(document.activeElement).toBe(find('words'));
});

test('moves the focus to the replacement of a pressed button, but not to a text field', async () => {
  const button = (key: string) => ({ type: 'button', key });
  const amount = (...children: unknown[]) => box('amount', 40, { nodeId: 'amount', children });
  const add = amount(button('add'));
  const { page } = await show({ body: [box('row', 0, { children: [button('open'), add, button('next')] })] });
  // Each step starts with the focus where the previous one left it. The first replacement offers a
  // text field before its buttons, yet a button gets the focus. The last one has no button, so the
  // box itself gets it.
  const steps = [
    [amount({ type: 'input', key: 'count' }, button('minus'), button('plus')), 'plus'],
    [add, 'add'],
    [box('amount', 40, { text: 'In your cart' }), 'In your cart'],
  ] as const;
  await userEvent.click(find('add'));
  for (const [widget, successor] of steps) {
    page.content.replaceNodes([{ targetNodeId: 'amount', widget }]);
    await expect.poll(() => document.activeElement?.textContent).toBe(successor);
  }
});

test('sends both of two taps on neighbouring buttons, one after the other', async () => {
  const onTap = (index: number) => ({ url: `/add/${index}`, type: 'post' });
  const buttons = Array.from({ length: 30 }, (_, index) => ({
    type: 'button',
    key: `button ${index}`,
    parameters: { onTap: onTap(index) },
  }));
  const { sent, answer } = await show({ body: buttons });
  // Both clicks happen before any response, so the second one must be kept and not lost.
  for (const index of [14, 15]) await userEvent.click(find(`button ${index}`));
  // The second request waits for the first response, so that the responses can't arrive in the wrong order.
  expect(sent().map(([url]) => url)).toEqual(['/add/14']);
  await answer('/add/14', {});
  expect(sent().map(([url]) => url)).toEqual(['/add/15']);
});

test('requests each further part once when the shopper comes near the end of the page', async () => {
  const part = (number: number) => ({
    body: [box(`part ${number}`, 2000)],
    loadMore: true,
    updatePageUrl: `/${number + 1}`,
  });
  const { sent, answer } = await show(part(1));
  await frames(3);
  // The part is 2000 px high and the screen 844 px, so the end of the page is still too far away
  // for a request.
  expect(sent()).toEqual([]);
  body().scrollTop = 1e6;
  await expect.poll(() => sent()).toEqual([['/2', {}]]);
  await answer('/2', { render: part(2) });
  await expect.poll(() => find('part 2')).toBeTruthy();
  await frames(3);
  // The page is now about 4000 px long and still scrolled to where the first part ended, so the
  // end is far away again. A request here would mean that parts load without scrolling.
  expect(sent()).toEqual([]);
  body().scrollTop = 1e6;
  await expect.poll(() => sent()).toHaveLength(1);
});

const list = (height: number) => box('list', height, { nodeId: 'list' });

// The last column is the number of requests after the answer. The page stays shorter than the
// screen in all cases, so its end stays in view. If a part without height led to another request,
// the requests would go on without end.
test.each<[string, Partial<ActionResult>, number]>([
  ['an empty part', { render: { body: [], loadMore: true, updatePageUrl: '/more' } }, 0],
  ['a part without height', { render: { body: [box('thin', 0)], loadMore: true, updatePageUrl: '/more' } }, 0],
  ['an update with the same height', { partialUpdates: [{ targetNodeId: 'list', widget: list(100) }] }, 0],
  ['a short part', { render: { body: [box('row', 50)], loadMore: true, updatePageUrl: '/more' } }, 1],
  ['a longer update', { partialUpdates: [{ targetNodeId: 'list', widget: list(150) }] }, 1],
])('after %s, the next part is requested only if the page has become longer', async (_, more, requests) => {
  const { sent, answer } = await show({ body: [list(100)], loadMore: true, updatePageUrl: '/more' });
  await expect.poll(() => sent()).toHaveLength(1);
  const end = document.querySelector('[data-testid^=lazyLoading]');
  const waits = () => end?.checkVisibility({ visibilityProperty: true });
  await expect.poll(waits).toBe(true);
  await answer('/more', more);
  await frames(5);
  expect(sent()).toHaveLength(requests);
  await expect.poll(waits).toBe(requests > 0);
});

test.each([
  ['a missing response', unansweredResult],
  ['a refusal', failedResult],
])('repeats the request for the next part after %s when the network may be back', async (_, result) => {
  const { page, sent, answer } = await show({ body: [list(100)], loadMore: true, updatePageUrl: '/more' });
  await expect.poll(() => sent()).toHaveLength(1);
  // This call comes while the request is still running, so there is nothing to repeat. It must not
  // be remembered either: the failure that follows causes no request until the next call.
  page.refetcher.repeatFailedSearchesAndParts();
  await answer('/more', result);
  await frames(3);
  expect(sent()).toEqual([]);
  page.refetcher.repeatFailedSearchesAndParts();
  await expect.poll(() => sent()).toHaveLength(1);
});

test('runs the refresh action one second after the page was pulled down far enough from its top', async () => {
  const pullToRefreshAction = { type: 'get', url: '/refresh' };
  const { sent } = await show({ body: [box('long', 2000)], pullToRefresh: true, pullToRefreshAction });
  const content = find('long').parentElement as HTMLElement;
  // A pull of 100 px is too short, and one of 200 px counts only if the page is at its very top,
  // not 10 px below it.
  await pull(100);
  expect(content.style.translate).toBe('');
  body().scrollTop = 10;
  await pull(200);
  expect(content.style.translate).toBe('');

  body().scrollTop = 0;
  await pull(200);
  expect(content.style.translate).toBe('0px 64px');
  expect(sent()).toEqual([]);
  // The request comes only after the delay of one second in `PageHost`. It is never answered here,
  // which shows that the page moves back up without the response.
  await expect.poll(() => sent()).toEqual([['/refresh', {}]]);
  await expect.poll(() => content.style.translate).toBe('');
});

test.each([
  ['shows a page with its own theme from the start', { qxColorNeutral10: '#ff008000' }, 'rgb(0, 128, 0)', 0],
  ['reports a theme that can’t be read, and keeps that of the app', { qxColorNeutral10: 'green' }, grey, 1],
])('%s', async (_, light, background, reports) => {
  const themeDataOverride = { tokens: { modes: { light } } };
  const { problems } = await show({ body: [box('box')], themeDataOverride });
  // Not polled on purpose: the page must have its own colour as soon as it appears.
  expect(getComputedStyle(body().parentElement as Element).backgroundColor).toBe(background);
  await expect.poll(() => problems).toHaveLength(reports);
});

test('keeps typed text behind a placeholder, makes the page inert, and then focuses the field again', async () => {
  const { page, answer } = await show({ body: [{ type: 'input', key: 'input' }] });
  const input = find('input') as HTMLInputElement;
  input.value = 'typed';
  // The page takes the focus itself after opening. Without this wait, that could happen after
  // `input.focus()` and take the focus away again.
  await expect.poll(() => document.activeElement).toBe(body());
  input.focus();
  page.content.showPlaceholder({ body: [box('skeleton')] });
  await expect.poll(() => find('skeleton')).toBeTruthy();
  expect([input.value, input.closest('[inert]') !== null]).toEqual(['typed', true]);
  expect(document.elementFromPoint(10, 10)).toBe(find('skeleton'));
  // The browser takes the focus from an element that becomes inert. The page therefore has to
  // remember the field to focus it again later.
  await expect.poll(() => document.activeElement).toBe(document.body);
  page.sendChangesAndReloadWhenVisible();
  await answer('action:reload_page', {});
  page.content.removePlaceholder();
  await expect.poll(() => input.closest('[inert]')).toBe(null);
  expect(find('input')).toBe(input);
  await expect.poll(() => document.activeElement).toBe(input);
});

test('keeps the focus in a tray when a placeholder disappears from the page below', async () => {
  const { page } = await show({ body: [box('box')] });
  overlays.showOverlay({
    modal: true,
    view: () => (
      <OverlayPanel modal testId="tray">
        <input data-testid="note" />
      </OverlayPanel>
    ),
  });
  await expect.poll(() => document.activeElement?.getAttribute('data-testid')).toBe('tray');
  page.content.showPlaceholder({ body: [box('skeleton')] });
  await expect.poll(() => document.querySelector('[data-testid=skeleton]')).toBeTruthy();
  (find('note') as HTMLElement).focus();
  page.content.removePlaceholder();
  await expect.poll(() => document.querySelector('[data-testid=skeleton]')).toBe(null);
  // Gives a late attempt to restore the focus in the page below time to show itself.
  await frames(2);
  expect(document.activeElement).toBe(find('note'));
});

test('leaves no elements, states, style rules or listeners behind after opening a page 200 times', async () => {
  const listeners = countListeners();
  const cart = { id: 'cart', contextData: [{ path: 'count', value: 1 }] };
  const pages = { loadMore: true, updatePageUrl: '/2', pullToRefresh: true, pullToRefreshAction: { url: '/refresh' } };
  // All rounds share this store, so that a state left behind by a closed page shows up in the
  // count.
  const states = new ContextDataStore();
  const round = async () => {
    await show({ body: [box('card', 2000, { context: cart, text: 'Hi' })], ...pages }, { states });
    expect(states.listStatesCreatingMissing()).toHaveLength(1);
    remove();
  };
  const left = () => [
    states.listStatesCreatingMissing().length,
    document.querySelectorAll('*').length,
    listeners.size,
    ruleCount(),
  ];
  // The first round isn't measured, because some things, such as style rules, may be created once
  // and then stay. Only growth after it is a leak.
  await round();
  const before = left();
  for (let count = 0; count < 200; count++) await round();
  expect(left()).toEqual(before);
  listeners.stop();
});

/** Opens a page and waits until its document is on the screen. */
async function show(render: JsonMap, options: Partial<PageOptions> = {}) {
  const all = openPage(options);
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  root.render(
    <ThemeScope theme={getBuiltInTheme()}>
      <overlays.PageWithOverlays>
        <PageHost controller={all.page} />
      </overlays.PageWithOverlays>
    </ThemeScope>,
  );
  // Has to bear a second call: the test with 200 rounds calls it itself, and `afterEach` calls it
  // again.
  remove = () => {
    overlays.closeAll();
    root.unmount();
    element.remove();
    all.page.sendChangesAndClose();
  };
  await all.answer('action:load_page', { render });
  // The short interval hands the page to the test soon after it appears, so that tests can check
  // its first look.
  await expect.poll(body, { interval: 1 }).toBeTruthy();
  return all;
}

function body(): HTMLElement {
  // `PageHost` draws a placeholder after the page, so the first `main` is that of the page.
  const found = document.querySelector('main');
  if (!found) throw new Error('No page is on the screen.');
  return found;
}

function find(key: string): Element {
  const found = document.querySelector(`[data-testid="${key}"]`);
  // `expect.poll` counts an error as a failed try and goes on, so `find` can also be used to wait
  // for an element.
  if (!found) throw new Error(`"${key}" is not drawn.`);
  return found;
}

async function pull(distance: number) {
  pullDown(find('long') as HTMLElement, distance);
  await frames(1);
}

async function frames(count: number) {
  // The promise passes its `resolve` function to `requestAnimationFrame` as the callback. Each
  // turn thus waits for the next frame, one after the other.
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame);
}

function ruleCount() {
  return document.adoptedStyleSheets.reduce((sum, sheet) => sum + sheet.cssRules.length, 0);
}

/** Counts the listeners that are added to the window and the document from now on, minus those that are removed. */
function countListeners() {
  // Keeps the original methods, which the replacements below call and `stop` puts back.
  const { addEventListener, removeEventListener } = EventTarget.prototype;
  const lasting = (target: EventTarget) => target === window || target === document;
  const counter = {
    size: 0,
    stop: () => Object.assign(EventTarget.prototype, { addEventListener, removeEventListener }),
  };
  EventTarget.prototype.addEventListener = function (...values: Parameters<typeof addEventListener>) {
    // A plain call of `addEventListener` without an object has no `this` and means the window.
    // This needs a `function`, as an arrow function wouldn't see the target.
    if (lasting(this ?? window)) counter.size++;
    return addEventListener.apply(this, values);
  };
  EventTarget.prototype.removeEventListener = function (...values: Parameters<typeof removeEventListener>) {
    if (lasting(this ?? window)) counter.size--;
    return removeEventListener.apply(this, values);
  };
  return counter;
}
