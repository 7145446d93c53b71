import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { observeSize } from '../../platform/observeSize';
import { scrollOffsetFromCenterToCenter } from '../scrolling/centerDistance';

const itemsPerChunk = 100;

/**
 * Keeps the selected item in the middle of a scrollable strip. After the shopper has scrolled, calls `onScrollEnd` with
 * the index of the new item in the middle. All items must have the same size. Only the items near the middle are drawn.
 * The returned `firstDrawn` is the index of the first of them.
 */
export function useVirtualizedScrollStrip(
  selectedIndex: number,
  count: number,
  isHorizontal: boolean,
  onScrollEnd: (index: number) => void,
) {
  const ref = useRef<HTMLDivElement>(null);
  const lastSize = useRef('');
  const [middleIndex, setMiddleIndex] = useStateWithReset(selectedIndex);
  const { firstDrawn, drawnCount } = findDrawnRange(middleIndex, count);

  const scrollToSelected = () => {
    const strip = ref.current;
    const item = strip?.children[selectedIndex - firstDrawn];
    if (!strip || !item) return;
    const { x, y } = scrollOffsetFromCenterToCenter(item, strip);
    if (isHorizontal) strip.scrollLeft += x;
    else strip.scrollTop += y;
  };
  /**
   * Browsers may move the strip to any position when its size changes or when it becomes visible. In this case, scrolls
   * back to the selected item and returns true, so that the caller doesn't select the item at the accidental position.
   */
  const scrollBackIfResized = (strip: HTMLElement): boolean => {
    const size = `${strip.clientWidth} ${strip.clientHeight}`;
    if (size === lastSize.current) return false;
    lastSize.current = size;
    scrollToSelected();
    return true;
  };
  const passOnMiddleIndex = (listener: (index: number) => void) => {
    const strip = ref.current;
    if (!strip || scrollBackIfResized(strip)) return;
    listener(firstDrawn + findIndexInMiddle(strip, isHorizontal ? 'x' : 'y'));
  };

  const scrollToSelectedNow = useEffectEvent(scrollToSelected);
  const handleResize = useEffectEvent(scrollBackIfResized);
  // Scrolls only when one of these values changes, not after each render. While a finger moves the strip, `middleIndex`
  // changes, but the strip must not scroll back.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these values moves the selected item
  useLayoutEffect(() => scrollToSelectedNow(), [selectedIndex, count, isHorizontal]);
  useLayoutEffect(() => {
    const strip = ref.current as HTMLElement;
    handleResize(strip);
    return observeSize([strip], () => handleResize(strip));
  }, []);
  const events = {
    onScroll: () => passOnMiddleIndex(setMiddleIndex),
    onScrollEnd: () => passOnMiddleIndex(onScrollEnd),
  };
  return { ref, middleIndex, firstDrawn, drawnCount, events };
}

/** Like `useState`, but the state is reset whenever the component passes another `initialState`. */
function useStateWithReset(initialState: number) {
  const [state, setState] = useState(initialState);
  const [previousInitialState, setPreviousInitialState] = useState(initialState);
  if (previousInitialState !== initialState) {
    setPreviousInitialState(initialState);
    setState(initialState);
  }
  return [state, setState] as const;
}

/** Returns which items to draw: the chunk that contains the item in the middle, and the chunks next to it. */
function findDrawnRange(middleIndex: number, count: number): { firstDrawn: number; drawnCount: number } {
  const middleChunk = Math.floor(middleIndex / itemsPerChunk);
  const firstDrawn = Math.max(0, middleChunk - 1) * itemsPerChunk;
  const drawnCount = Math.min(count - firstDrawn, 3 * itemsPerChunk);
  return { firstDrawn, drawnCount };
}

/**
 * Returns the index of the drawn item that is nearest to the middle. All items have the same size, so the distance
 * between the first two is enough to calculate it.
 */
function findIndexInMiddle(strip: Element, axis: 'x' | 'y'): number {
  const [first, second] = strip.children;
  if (!first || !second) return 0;
  const firstDistance = scrollOffsetFromCenterToCenter(first, strip)[axis];
  const itemSize = scrollOffsetFromCenterToCenter(second, strip)[axis] - firstDistance;
  // In a hidden strip, all sizes and distances are 0, so the result of the division is NaN.
  return Math.round(-firstDistance / itemSize || 0);
}
