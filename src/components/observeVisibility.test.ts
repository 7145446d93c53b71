/*
 * Checks, with a simulated IntersectionObserver, which combinations of box, visible part and
 * required fraction `observeVisibility` reports as visible.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { observeVisibility } from './observeVisibility';

afterEach(() => void vi.unstubAllGlobals());

test.each<
  [what: string, fraction: number, box: readonly [number, number], visible: readonly [number, number], boolean]
>([
  ['visible: a part of it is on the screen', 0, [36, 19], [36, 4], true],
  ['hidden: nothing of it is on the screen', 0, [36, 19], [0, 0], false],
  ['hidden: browsers report one row of pixels in a closed section', 0, [36, 19], [37, 1], false],
  ['visible: all of a line that is one pixel high', 0, [390, 1], [390, 1], true],
  ['hidden: less than the required fraction is on the screen', 0.5, [100, 100], [100, 49], false],
  ['visible: everything but half a pixel, which was rounded off', 1, [100, 100], [100, 99.5], true],
  ['visible: an element higher than the screen fills the screen', 1, [390, 3000], [390, 844], true],
])('an element is reported as %s', (_, fraction, [width, height], [visibleWidth, visibleHeight], expected) => {
  // `isIntersecting` is true in every case, so the box with a visible part of 0 by 0 is hidden
  // because of its area alone.
  const entry = {
    isIntersecting: true,
    boundingClientRect: { width, height },
    intersectionRect: { width: visibleWidth, height: visibleHeight },
  };
  class Observer {
    constructor(private readonly callback: (entries: readonly object[]) => void) {}
    /**
     * Calls back synchronously, so `onChange` can be checked right after the call, without
     * waiting.
     */
    observe = () => this.callback([entry]);
  }
  vi.stubGlobal('IntersectionObserver', Observer);
  // The screen limits the area to cover: a box of 390 by 3000 counts as 390 by 844.
  vi.stubGlobal('innerWidth', 390);
  vi.stubGlobal('innerHeight', 844);
  const onChange = vi.fn();
  observeVisibility({} as Element, fraction, onChange);
  expect(onChange).toHaveBeenCalledWith(expected);
});
