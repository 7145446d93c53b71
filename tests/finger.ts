import { cdp } from 'vitest/browser';

/**
 * A finger is put on the middle of an element, goes so many pixels to the right and down within half a
 * second, and rests there before it goes. The first 15 pixels move nothing yet.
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

/** A finger taps on the middle of an element, or on whatever lies there. Something may happen while it is down. */
export async function tap(element: Element, meanwhile = () => {}): Promise<void> {
  const { x, y } = middleOf(element);
  const click = new Promise((resolve) => addEventListener('click', resolve, { capture: true, once: true }));
  await touch('touchStart', { touchPoints: [{ x, y }] });
  meanwhile();
  await touch('touchEnd', { touchPoints: [] });
  await click;
}

/** On the screen. The tests' frame may be shown smaller than it is. */
function middleOf(element: Element) {
  const { x, y, width, height } = element.getBoundingClientRect();
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect();
  const scale = frame.width / innerWidth;
  return { x: frame.x + (x + width / 2) * scale, y: frame.y + (y + height / 2) * scale, scale };
}

function touch(type: 'touchStart' | 'touchMove' | 'touchEnd', at: object): Promise<unknown> {
  return cdp().send('Input.dispatchTouchEvent', { type, ...at } as never);
}
