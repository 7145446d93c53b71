import { cdp } from 'vitest/browser';

/**
 * For browser tests: a finger is put on the middle of an element, goes so many pixels to the right and down within half a
 * second, and rests there before it goes. The first 15 pixels move nothing yet.
 */
export async function drag(element: Element, right: number, down: number): Promise<void> {
  const { x, y, width, height } = element.getBoundingClientRect();
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect();
  // The tests' frame may be shown smaller than it is.
  const scale = frame.width / innerWidth;
  const end = Date.now() / 1000;
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', part?: number) => {
    const at = (from: number, size: number, way: number) => (from + size / 2 + way * (part ?? 0)) * scale;
    const point = { x: frame.x + at(x, width, right), y: frame.y + at(y, height, down) };
    return cdp().send(
      'Input.dispatchTouchEvent',
      part === undefined
        ? { type, touchPoints: [], timestamp: end }
        : { type, touchPoints: [point], timestamp: end - 1 + part / 2 },
    );
  };
  await touch('touchStart', 0);
  for (let step = 1; step <= 20; step++) await touch('touchMove', step / 20);
  await touch('touchEnd');
}
