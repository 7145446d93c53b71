import { cdp } from 'vitest/browser';

/**
 * Drags an element with a finger, within half a second, and rests before lifting the finger. The distance includes the
 * first 15 pixels, in which the browser doesn't recognise a drag yet.
 */
export async function drag(element: Element, rightPx: number, downPx: number): Promise<void> {
  const end = Date.now() / 1000;
  const middle = middleOf(element);
  const at = (part: number) => ({
    touchPoints: [{ x: middle.x + rightPx * part * middle.scale, y: middle.y + downPx * part * middle.scale }],
    timestamp: end - 1 + part / 2,
  });
  await touch('touchStart', at(0));
  for (let step = 1; step <= 20; step++) await touch('touchMove', at(step / 20));
  await touch('touchEnd', { touchPoints: [], timestamp: end });
}

/** Taps on the middle of an element, or on whatever covers it. `meanwhile` runs while the finger is down. */
export async function tap(element: Element, meanwhile = () => {}): Promise<void> {
  const { x, y } = middleOf(element);
  const click = new Promise((resolve) => addEventListener('click', resolve, { capture: true, once: true }));
  await touch('touchStart', { touchPoints: [{ x, y }] });
  meanwhile();
  await touch('touchEnd', { touchPoints: [] });
  await click;
}

/** Returns the middle of an element on the screen. The frame with the test may be scaled down. */
function middleOf(element: Element) {
  const { x, y, width, height } = element.getBoundingClientRect();
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect();
  const scale = frame.width / innerWidth;
  return { x: frame.x + (x + width / 2) * scale, y: frame.y + (y + height / 2) * scale, scale };
}

function touch(type: 'touchStart' | 'touchMove' | 'touchEnd', at: object): Promise<unknown> {
  return cdp().send('Input.dispatchTouchEvent', { type, ...at } as never);
}
