/*
 * Checks in a browser how components react to taps, keys, scrolling and answers, by reading the
 * drawn elements and the actions or requests that result. Small helpers build the documents as
 * plain JSON nodes. Some tests draw these with `drawNodes` and read the recorded actions from the
 * shared `drawn`, which is removed after the test. Others open a page with `openWith`, answer its
 * requests by hand and end with `close`. Where nothing may happen, a test typically first waits
 * for intersection observers or animation frames, because a look taken too early would pass
 * without proving anything.
 */
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createActionCallFromItem } from '../../engine/actions/actionCall';
import { NodeReplacement } from '../../engine/actions/records';
import { type ActionResult, failedResult, unansweredResult } from '../../engine/actions/response';
import { NodeView } from '../../engine/nodes/NodeView';
import { NodeDefinition } from '../../engine/nodes/node';
import { NodeScopeContext } from '../../engine/nodes/nodeScope';
import { TestOverlays } from '../../engine/overlays/testing';
import { PageHost } from '../../engine/pages/PageHost';
import { openPage } from '../../engine/pages/testing';
import { CauseChain } from '../../engine/state/causeChain';
import type { JsonMap } from '../../records/codecs';
import { components, type Drawn, drawNodes } from '../testing';

let drawn: Drawn | undefined;
// Runs after a failed test too, so fake timers can't leak into the next test. It only knows
// `drawn`: a test that opens a page itself must also remove it itself.
afterEach(() => {
  vi.useRealTimers();
  drawn?.remove();
});

const go = (url: string) => ({ type: 'get', url });
/**
 * The key is also the text on the screen, so a check of `textContent` shows which nodes are drawn.
 */
const text = (key: string) => ({ type: 'text', key, parameters: { text: key } });
const node = (type: string, key: string, parameters: object) => ({ type, key, parameters });
/**
 * The width of 200 is part of the expected numbers in the tests that measure sizes and positions.
 */
const box = (key: string, height: number) => node('sizedBox', key, { width: 200, height });

/** Waits until all intersection observers have been called. Browsers call them in order, and the newest last. */
const waitForIntersectionObservers = () =>
  new Promise((resolve) => new IntersectionObserver(resolve).observe(document.documentElement));

/** The URLs of the actions that ran. */
const runs = () => drawn?.runs.map(({ action }) => action.url);

test.each(['gestureDetector', 'inkWell'])(
  '%s: a tap on a button inside runs only the button’s action',
  async (type) => {
    const button = node('button', 'button', { text: 'Add', onTap: go('/add') });
    const children = [text('name'), button];
    drawn = drawNodes([node(type, 'area', { action: go('/open'), child: node('column', 'column', { children }) })]);
    await userEvent.click(drawn.find('name'));
    await userEvent.click(drawn.find('button'));
    // The click left the focus on the inner button. Shift+Tab goes back to the area's own button,
    // which comes before its child in the tab order, so Enter must run `/open` and not `/add`.
    await userEvent.tab({ shift: true });
    await userEvent.keyboard('{Enter}');
    expect(runs()).toEqual(['/open', '/add', '/open']);
  },
);

test('taps on an ignorePointer reach the area behind it', async () => {
  const child = node('button', 'button', { text: 'Pay', onTap: go('/pay') });
  const ignoring = node('ignorePointer', 'ignoring', { child });
  drawn = drawNodes([node('gestureDetector', 'area', { action: go('/open'), child: ignoring })]);
  const { x, y, width, height } = drawn.find('button').getBoundingClientRect();
  // `elementFromPoint` finds what a finger would hit at the centre of the button. Calling `click`
  // on the button itself would skip this hit test and run `/pay` even if the button ignored
  // pointers.
  (document.elementFromPoint(x + width / 2, y + height / 2) as HTMLElement).click();
  expect(runs()).toEqual(['/open']);
});

test('a tap turns a card, a second tap during the animation is ignored, and a later one turns the card back', async () => {
  const back = node('container', 'back', { child: text('code') });
  const front = node('flipperAction', 'front', { child: box('offer', 80) });
  drawn = drawNodes([
    node('column', 'column', { children: [node('flipper', 'card', { front, back, durationMs: 60_000 })] }),
  ]);
  const { find } = drawn;
  // The side that faces away is inert, so an inert ancestor of the front's content means that the
  // card is turned.
  const isTurned = () => find('offer').closest('[inert]') !== null;
  const size = () => [find('back').offsetWidth, find('back').offsetHeight];
  // The back only contains a short text, but it must be as large as the front, whose box is 200 by
  // 80.
  expect([isTurned(), size()]).toEqual([false, [200, 80]]);
  find('front').click();
  find('front').click();
  await expect.poll(isTurned).toBe(true);
  find('card_action_back_touch').click();
  // Gives the page a frame to react, because a turn that wrongly started would not be visible
  // right after the click.
  await new Promise(requestAnimationFrame);
  expect(isTurned()).toBe(true);
  for (const animation of find('card_flipper_provider').getAnimations()) animation.finish();
  find('card_action_back_touch').click();
  await expect.poll(isTurned).toBe(false);
});

test('after turning a card with the keyboard, the focus is on the visible side', async () => {
  const front = node('flipperAction', 'front', { child: text('offer') });
  const card = (more: object) => node('flipper', 'card', { front, back: text('code'), durationMs: 0, ...more });
  drawn = drawNodes([card({})]);
  // The focused element is a button without a key of its own in some components, so the nearest
  // ancestor with a test id tells which side has the focus.
  const focusedKey = () => document.activeElement?.closest('[data-testid]')?.getAttribute('data-testid');
  drawn.find('front').querySelector('button')?.focus();
  await userEvent.keyboard('{Enter}');
  expect(focusedKey()).toBe('card_action_back_touch');
  await userEvent.keyboard('{Enter}');
  expect(focusedKey()).toBe('front');
  // The card shows its front again here. Even if a tap on the back no longer turns the card, the
  // focus must move to the back and not stay on the hidden side.
  drawn.redraw([card({ flipOnTouchBack: false })]);
  await userEvent.keyboard('{Enter}');
  expect(focusedKey()).toBe('card_action_back_touch');
});

test('a flipperAction outside of a card has no button', () => {
  drawn = drawNodes([node('flipperAction', 'action', { child: text('code') })]);
  expect(drawn.find('action').querySelector('button')).toBeNull();
});

test('only one part of a page can be selected, and a second tap deselects it', async () => {
  const part = (key: string) => node('widgetSelection', key, { widgetKey: key, child: text(`${key} text`) });
  drawn = drawNodes([part('a'), part('b')]);
  const { find, redraw } = drawn;
  // The selector matches any value of `aria-current`, even "false", so parts that aren't selected
  // must not have the attribute at all.
  const selected = () =>
    ['a', 'b', 'c'].filter((key) => document.querySelector(`[data-testid="${key}"] [aria-current]`));
  const after = async (key: string) => {
    await userEvent.click(find(key));
    return selected();
  };
  // The elements of the array are evaluated from left to right, so the first entry is read before
  // any tap, and each tap builds on the one before. The second tap on `b` gives the empty list.
  expect([selected(), await after('a'), await after('b'), await after('b'), await after('a')]).toEqual([
    [],
    ['a'],
    ['b'],
    [],
    ['a'],
  ]);
  // A part that is added later must join the existing selection and not reset it.
  redraw([part('a'), part('b'), part('c')]);
  expect(selected()).toEqual(['a']);
});

test('visibilityChanged runs an action when its child appears on the screen, and another when it disappears', async () => {
  const watched = (more: object) =>
    node('visibilityChanged', 'watched', { onAppear: go('/seen'), onDisappear: go('/gone'), ...more });
  drawn = drawNodes([box('space', 2000), watched({ child: box('offer', 80) }), box('more', 2000)]);
  await waitForIntersectionObservers();
  // The child starts 2000 pixels down, out of view. `/gone` must not run for a child that was
  // never seen.
  expect(runs()).toEqual([]);
  drawn.find('offer').scrollIntoView();
  await expect.poll(runs).toEqual(['/seen']);
  window.scrollTo(0, 0);
  await expect.poll(runs).toEqual(['/seen', '/gone']);
  // The child had already left the screen, so the second `/gone` comes from `visible` turning
  // false and not from scrolling.
  drawn.redraw([watched({ visible: false, child: box('offer', 80) })]);
  await expect.poll(runs).toEqual(['/seen', '/gone', '/gone']);
  expect(drawn.element.textContent).toBe('');
});

test.each([400, 3000])(
  'a contentFragment %i pixels high requests its content once, when enough of it is visible',
  async (height) => {
    const fragment = (more: object) =>
      node('contentFragment', 'fragment', {
        event: go('/load'),
        skeleton: box('empty', height),
        child: text('full'),
        ...more,
      });
    drawn = drawNodes([box('space', 2000), fragment({}), box('more', 2000)]);
    const scroll = (visible: number) => {
      // Puts the top of the fragment `visible` pixels above the bottom edge of the window, below
      // the space of 2000 pixels.
      window.scrollTo(0, 2000 + visible - innerHeight);
      return waitForIntersectionObservers();
    };
    const requests = () => drawn?.runs.map(({ event }) => event.values);
    // The share counts against the window if the fragment is taller than it, as otherwise a very
    // tall fragment might never show enough. For a height of 400 in a window at least as high, 120
    // pixels are enough: 80 visible pixels send nothing, and 160 send the request.
    const enough = 0.3 * Math.min(height, innerHeight);
    await scroll(enough - 40);
    expect(requests()).toEqual([]);
    await scroll(enough + 40);
    await expect.poll(requests).toEqual([{ page_load_interaction: 'true' }]);
    // Moves the fragment out of view and back in, which must not count as a new reason to ask.
    await scroll(0);
    await scroll(400);
    expect(requests()).toHaveLength(1);
    drawn.redraw([fragment({ loading: false })]);
    expect(drawn.element.textContent).toBe('full');
    // The page was reloaded, so the content is requested again.
    drawn.redraw([fragment({})]);
    await expect.poll(requests).toHaveLength(2);
  },
);

test('a contentFragment requests its content once, even if the response replaces it, and again after the page was reloaded', async () => {
  const fragment = (skeleton: string, url = '/prices') => {
    const parameters = { event: go(url), skeleton: text(skeleton), child: text('child'), nodeId: 'fragment' };
    return node('contentFragment', 'fragment', parameters);
  };
  const page1 = [fragment('empty')];
  const { page, answer, requests, element, close } = await openWith(page1);
  const answerWithUpdate = async (url: string, content: string, widget: JsonMap) => {
    await answer(url, { partialUpdates: [{ targetNodeId: 'fragment', widget }] });
    await expect.poll(() => element.textContent).toBe(content);
  };
  await expect.poll(requests).toEqual(['/prices']);
  await answerWithUpdate('/prices', 'full', fragment('full'));
  // The replacement has the same event as the fragment that was answered. Two frames give its
  // effects time to run, so a repeated request would show up here.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  expect(requests()).toEqual([]);
  // Another URL in the event is something new to ask for, even though the node keeps its key and
  // its `nodeId`.
  page.content.replaceNodes([{ targetNodeId: 'fragment', widget: fragment('of Porto', '/porto') }]);
  await expect.poll(requests).toEqual(['/porto']);
  await answerWithUpdate('/porto', 'full', fragment('full', '/porto'));
  // Not awaited, because the request stays open until the test answers it below.
  void page.runCallInQueue(
    createActionCallFromItem({ action: '/change', type: 'post', parameters: {} }, page.scope.states),
  );
  await answer('/change', {});
  page.sendChangesAndReloadWhenVisible();
  await answer('action:reload_page', { render: { body: page1 } });
  await expect.poll(requests).toEqual(['/prices']);
  close();
});

/**
 * The index changes the key, so each answer brings a part that counts as new and asks again. The
 * `nodeId` stays the same, so the next update finds its target.
 */
const watched = (index: number) => {
  const onAppear = { ...go('/next'), type: 'post' };
  return node('visibilityChanged', `seen ${index}`, { onAppear, child: text('x'), nodeId: 'part' });
};
const fragment = (index: number) => {
  const parameters = { event: go('/next'), skeleton: text('empty'), child: text('full'), nodeId: 'part' };
  return node('contentFragment', `fragment ${index}`, parameters);
};

test.each<[string, (index: number) => JsonMap, (widget: JsonMap) => object]>([
  ['an update with a visibilityChanged', watched, (widget) => ({ partialUpdates: [{ targetNodeId: 'part', widget }] })],
  ['a page with a visibilityChanged', watched, (widget) => ({ render: { body: [widget] } })],
  ['an update with a contentFragment', fragment, (widget) => ({ partialUpdates: [{ targetNodeId: 'part', widget }] })],
])(
  'when each response contains %s with another request, requests slow down to one per second until the shopper does something',
  async (_, part, createResponse) => {
    // Only these three are faked. Intersection observers stay real, so the parts still notice that
    // they are visible, while a delayed request waits until the test advances the time.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    const { answer, requests, close } = await openWith([part(0)]);
    let index = 0;
    const answerNext = async (count: number) => {
      // `end` is computed once, before `index` grows. Each turn waits for the open request and
      // answers it with the next part, which causes the following request.
      for (const end = index + count; index < end; ) {
        await expect.poll(requests).toEqual(['/next']);
        await answer('/next', createResponse(part(++index)));
      }
    };
    // Ten requests follow each other without a delay. The one that the tenth answer causes is held
    // back until a second has passed, and so is the one after it.
    await answerNext(10);
    await waitForIntersectionObservers();
    expect(requests()).toEqual([]);
    await vi.advanceTimersByTimeAsync(1000);
    await answerNext(1);
    await waitForIntersectionObservers();
    expect(requests()).toEqual([]);
    await vi.advanceTimersByTimeAsync(1000);
    // Stands for something the shopper does. The ten requests after it must come without the time
    // being advanced again.
    CauseChain.startAtUserInput();
    await answerNext(10);
    close();
  },
);

test('thirty rows that scroll into view send their requests immediately, even if the responses replace the rows', async () => {
  // The test never advances the time, so a request that was delayed would never be sent and the
  // poll would fail.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const rows = Array.from({ length: 30 }, (_, index) => {
    const parameters = { onAppear: go(`/row/${index}`), child: box(`box ${index}`, 2000), nodeId: `row ${index}` };
    return node('visibilityChanged', `row ${index}`, parameters);
  });
  const { answer, requests, close, element } = await openWith(rows);
  for (let index = 0; index < 30; index++) {
    // Scrolls again at each poll, since the row may have been redrawn in between. The replacement
    // is as high as the row, so the rows below keep their places.
    const scrollAndReadRequests = () => {
      element.querySelector(`[data-testid="box ${index}"]`)?.scrollIntoView();
      return requests();
    };
    await expect.poll(scrollAndReadRequests).toContain(`/row/${index}`);
    await answer(`/row/${index}`, {
      partialUpdates: [{ targetNodeId: `row ${index}`, widget: box(`box ${index}`, 2000) }],
    });
  }
  close();
});

test.each<[string, Partial<ActionResult>]>([
  ['no response', unansweredResult],
  ['an error', failedResult],
])(
  'after %s, a contentFragment requests its content again when the network may be back, but the loaded ones don’t',
  async (_, result) => {
    const part = (name: string, skeleton = 'empty') => {
      const parameters = { event: go(`/${name}`), skeleton: text(skeleton), child: text('full'), nodeId: name };
      return node('contentFragment', name, parameters);
    };
    const { page, answer, requests, close } = await openWith([part('offers'), part('prices')]);
    // Sorted, because the order in which the two fragments ask doesn't matter.
    await expect.poll(() => requests().sort()).toEqual(['/offers', '/prices']);
    await answer('/offers', { partialUpdates: [{ targetNodeId: 'offers', widget: part('offers', 'cola') }] });
    await answer('/prices', result);
    // Only `/prices` failed, so it alone is sent again. After its successful answer, the same call
    // must send nothing.
    page.refetcher.repeatFailedSearchesAndParts();
    await expect.poll(requests).toEqual(['/prices']);
    await waitForIntersectionObservers();
    expect(requests()).toEqual(['/prices']);
    await answer('/prices', {});
    page.refetcher.repeatFailedSearchesAndParts();
    await waitForIntersectionObservers();
    expect(requests()).toEqual([]);
    close();
  },
);

test('a form is drawn like a column, and reads its context from next to its parameters', () => {
  const context = { id: 'address', contextData: [{ path: 'side', value: 'end' }] };
  const side = { value: 'start', reactivePath: 'side' };
  drawn = drawNodes([
    { ...node('form', 'form', { padding: 16, crossAxisAlignment: side, children: [box('field', 20)] }), context },
  ]);
  // The bound value `end` must win over `start`. The drawing is 390 pixels wide, so the box starts
  // at 390 − 16 − 200 = 174. With `start` it would be at 16.
  expect(drawn.find('field').getBoundingClientRect()).toMatchObject({ x: 174, y: 16 });
});

test('a theme only affects its child', () => {
  const padded = (key: string) => node('padding', key, { padding: 'qx-space-4', child: box(`${key} child`, 20) });
  const data = { tokens: { spacing: { qxSpace4: 40 } } };
  drawn = drawNodes([
    node('column', 'column', { children: [node('theme', 'theme', { data, child: padded('a') }), padded('b')] }),
  ]);
  const widths = ['theme', 'a', 'b'].map((key) => drawn?.find(key).offsetWidth);
  // Inside the theme the padding is 40 on each side: 200 + 2 × 40 = 280. Outside it stays 16: 200
  // + 2 × 16 = 232.
  expect(widths).toEqual([280, 280, 232]);
});

test('a tap on an openContainer opens its page, and closing the page sends only the request of onClosed', async () => {
  const details = node('text', 'details', { text: 'details', nodeId: 'details' });
  // The queue and the reactions are there to be ignored: the request must still be sent when the
  // page closes.
  const onClosed = { ...go('/closed'), queue: 'slow', logicReactions: [{ operation: 'eq', value: 1 }] };
  const offer = node('openContainer', 'offer', {
    closedChild: text('offer'),
    openChild: { parameters: { body: [details, node('button', 'more', { text: 'More', onTap: go('/more') })] } },
    onClosed,
  });
  const { showOverlay, closeAll, PageWithOverlays } = new TestOverlays();
  // The page shows its overlays through `showOverlay`, and `PageWithOverlays` draws them, so the
  // opened page ends up inside `element`.
  const { page, answer, sent } = openPage({ components, showOverlay });
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  root.render(
    <NodeScopeContext value={page.scope}>
      <PageWithOverlays>
        <NodeView node={NodeDefinition.read(offer)} />
      </PageWithOverlays>
    </NodeScopeContext>,
  );
  await expect.poll(() => element.textContent).toBe('offer');
  await userEvent.click(element.querySelector('[data-testid="offer"]') as Element);
  // The box stays drawn below the opened page, so its text comes first.
  await expect.poll(() => element.textContent).toBe('offerdetailsMore');
  await userEvent.click(element.querySelector('[data-testid="more"]') as Element);
  // The update targets a node of the opened page, so it must be applied there while the box keeps
  // its text.
  await answer('/more', { partialUpdates: [NodeReplacement.read({ targetNodeId: 'details', widget: text('all') })] });
  await expect.poll(() => element.textContent).toBe('offerallMore');
  closeAll();
  expect(sent().at(-1)?.[0]).toBe('/closed');
  root.unmount();
  element.remove();
});

/** Opens a page whose requests wait until the test answers them. */
async function openWith(body: readonly JsonMap[]) {
  const { page, answer, sent } = openPage({ components });
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  root.render(<PageHost controller={page} />);
  // Answers the first load right away, so the caller starts with the body in place and only sees
  // the requests that the body causes.
  await answer('action:load_page', { render: { body } });
  const requests = () => sent().map(([url]) => url);
  const close = () => {
    page.sendChangesAndClose();
    root.unmount();
    element.remove();
  };
  return { page, answer, requests, element, close };
}
