/*
 * Mounts `Notices` into the real page and checks what a shopper would see there: the text, its
 * timing and its position. A test passes content to a real `Messages` object, whose listeners make
 * React draw again, and then reads the DOM. The state changes run inside `flushSync`, so that the
 * DOM is up to date on the next line. Tests about time draw through a helper that controls the
 * timers and `document.hidden`, and the others use real time. Each drawing stores its own cleanup
 * in `remove`, which runs after the test.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { drag, tap } from '../../../tests/finger';
import { ThemeScope } from '../../design/ThemeScope';
import { getBuiltInTheme } from '../../design/theme';
import { OverlayMessage } from '../../engine/actions/response';
import { Navigation } from '../navigation/navigation';
import { Messages } from './messages';
import { Notices } from './Notices';

/**
 * Does nothing until a test draws, so the cleanup also works if a test fails before that.
 */
let remove = () => {};
afterEach(() => {
  remove();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function drawNotices() {
  const messages = new Messages({ navigation: new Navigation(), run() {} });
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  const view = <Notices messages={messages} />;
  flushSync(() => root.render(<ThemeScope theme={getBuiltInTheme()}>{view}</ThemeScope>));
  remove = () => {
    root.unmount();
    element.remove();
  };
  return { messages, element };
}

/** Draws notices with simulated time, in an app that can be hidden. */
function drawInTime() {
  // Only these two timers are simulated. `queueMicrotask` stays real, and `Messages` needs it to
  // notice where one response ends.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  const { messages, element } = drawNotices();
  return {
    messages,
    text: () => element.textContent,
    pass: (seconds: number) => flushSync(() => void vi.advanceTimersByTime(1000 * seconds)),
    putInFront(isInFront: boolean) {
      // The value changes before the event, so that a listener that reads `document.hidden` finds
      // the new state.
      isHidden.mockReturnValue(!isInFront);
      document.dispatchEvent(new Event('visibilitychange'));
    },
  };
}

test('the lifetime of a notice stops while the app is hidden', () => {
  const { messages, text, pass, putInFront } = drawInTime();
  flushSync(() => messages.showOrPostpone({ message: 'Not ordered', waitForSeconds: 5 }));
  pass(4);
  putInFront(false);
  pass(60);
  putInFront(true);
  // The lifetime starts again in full when the app returns. The notice was visible for 4 seconds
  // before, and is still there after 4 more. It goes in the fifth second after the return.
  pass(4);
  expect(text()).toBe('Not ordered');
  pass(1);
  expect(text()).toBe('');
});

test('shows a success at once, and an older error after it', async () => {
  const { messages, text, pass, putInFront } = drawInTime();
  flushSync(() => messages.showOrPostpone({ type: 'banner', style: 'error', message: 'Not saved' }));
  // Lets the microtask run that ends the first response. Otherwise "Ordered" would queue behind
  // the error as part of the same response.
  await undefined;
  flushSync(() => messages.showOrPostpone({ message: 'Ordered' }));
  putInFront(false);
  pass(60);
  putInFront(true);
  // "Ordered" has 7 letters, so its reading time is the minimum of 2 seconds. After 1.5 + 0.5
  // seconds it gives way to the waiting error.
  pass(1.5);
  expect(text()).toBe('Ordered');
  pass(0.5);
  expect(text()).toBe('Not saved');
});

test('a tap or a swipe removes a notice', async () => {
  const { messages, element } = drawNotices();
  const text = () => element.textContent;
  for (const [message, touch] of [
    ['Saved', tap],
    ['Not saved', (notice: Element) => drag(notice, -300, 0)],
  ] as const) {
    // With such a long lifetime, only the touch can remove the notice during the test.
    flushSync(() => messages.showOrPostpone({ type: 'banner', message, durationInSeconds: 999 }));
    expect(text()).toBe(message);
    await touch(element.querySelector('[data-testid=notice]') as Element);
    await expect.poll(text).toBe('');
  }
});

test('a message never covers the input into which the shopper types', async () => {
  const root = document.documentElement;
  onTestFinished(async () => {
    root.removeAttribute('data-typing');
    await page.viewport(390, 844);
  });
  await page.viewport(360, 350);
  root.setAttribute('data-typing', '');
  const { messages, element } = drawNotices();
  const message = 'Your cart costs more by now. Look at it, and order once more if it is right. '.repeat(3);
  flushSync(() => messages.showOrPostpone({ type: 'banner', message, durationInSeconds: 999 }));
  const notice = element.querySelector('[data-message]') as Element;
  // The box is only measured at its final position, after the animation of its appearance.
  await Promise.all(notice.getAnimations().map(({ finished }) => finished));
  // Seven fields of 50 pixels fill the 350 pixels of the screen. At 150, the sum of top and bottom
  // is 150 + 200 = 350, which doesn't count as the lower half yet. From 200 on, the notice has to
  // move to the top.
  const hidden = [0, 50, 100, 150, 200, 250, 300].filter((top) => {
    const field = element.appendChild(document.createElement('input'));
    field.style.cssText = `position: fixed; box-sizing: border-box; top: ${top}px; height: 50px`;
    flushSync(() => field.focus());
    const box = notice.getBoundingClientRect();
    field.remove();
    // Two boxes overlap if each starts before the other ends. Boxes that only touch don't count.
    return box.top < top + 50 && top < box.bottom;
  });
  expect(hidden).toEqual([]);
});

test('the text and the buttons of a long banner are visible in landscape with a large font', async () => {
  onTestFinished(async () => {
    document.documentElement.style.fontSize = '';
    await page.viewport(390, 844);
  });
  await page.viewport(844, 390);
  document.documentElement.style.fontSize = '200%';
  const { messages, element } = drawNotices();
  const message = 'Some things in your cart come a day later, and we bring all at once. '.repeat(8);
  const actions = ['Wait', 'Send now'].map((label) => ({ label }));
  flushSync(() => messages.showOrPostpone(OverlayMessage.read({ type: 'banner', message, actions })));
  // The elements come in document order, so the text is first and the buttons follow. Comparing
  // with two values below also proves that both buttons exist.
  const [start, ...answers] = [...element.querySelectorAll('[data-testid=notice_message], button')];
  expect(start?.getBoundingClientRect().top).toBeGreaterThan(0);
  expect(answers.map((answer) => answer.getBoundingClientRect().bottom < innerHeight)).toEqual([true, true]);
});
