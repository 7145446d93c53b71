import { afterEach, expect, test, vi } from 'vitest';
import { observeVisibility } from './observeVisibility';

afterEach(() => void vi.unstubAllGlobals());

test.each<[what: string, part: number, box: readonly [number, number], seen: readonly [number, number], boolean]>([
  ['a part of it', 0, [36, 19], [36, 4], true],
  ['nothing', 0, [36, 19], [0, 0], false],
  ['the row of pixels that browsers see between two of them in a closed place', 0, [36, 19], [37, 1], false],
  ['all of a line', 0, [390, 1], [390, 1], true],
  ['less than is asked for', 0.5, [100, 100], [100, 49], false],
  ['all but what was rounded off', 1, [100, 100], [100, 99.5], true],
  ['a screen full of it', 1, [390, 3000], [390, 844], true],
])('an element counts as seen or not: %s', (_, part, [width, height], [seenWidth, seenHeight], expected) => {
  const entry = {
    isIntersecting: true,
    boundingClientRect: { width, height },
    intersectionRect: { width: seenWidth, height: seenHeight },
  };
  class Observer {
    constructor(private readonly look: (entries: readonly object[]) => void) {}
    observe = () => this.look([entry]);
  }
  vi.stubGlobal('IntersectionObserver', Observer);
  vi.stubGlobal('innerWidth', 390);
  vi.stubGlobal('innerHeight', 844);
  const tell = vi.fn();
  observeVisibility({} as Element, part, tell);
  expect(tell).toHaveBeenCalledWith(expected);
});
