import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { getUnscaledWidth } from '../scrolling/centerDistance';

/**
 * Returns the index of the period (a month or two weeks) that a calendar shows, and functions that scroll to other
 * periods.
 */
export function usePeriodNavigation(scroller: RefObject<HTMLElement | null>, initialIndex: number) {
  const [shownIndex, setShownIndex] = useState(initialIndex);
  // This state is an object, so that a second jump to the same index runs the effect below again.
  const [jumpTarget, setJumpTarget] = useState({ index: initialIndex });
  useLayoutEffect(() => scrollToIndex(scroller.current, jumpTarget.index, 'instant'), [scroller, jumpTarget]);
  /** The index of the period (a month or two weeks) to which the calendar is scrolling with an animation. */
  const animatedTo = useRef<number>(undefined);

  /** Shows a period (a month or two weeks) at once, without scrolling there. */
  const showAtOnce = (index: number) => {
    animatedTo.current = undefined;
    setShownIndex(index);
    setJumpTarget({ index });
  };
  return {
    shownIndex,
    showAtOnce,
    /**
     * Scrolls to the next or previous period (a month or two weeks). A running animation is skipped, so that quick taps
     * are not lost.
     */
    scrollBy(offset: number) {
      const startIndex = animatedTo.current ?? shownIndex;
      const isAnimated = animatedTo.current !== undefined;
      if (isAnimated) flushSync(() => showAtOnce(startIndex));
      animatedTo.current = startIndex + offset;
      scrollToIndex(scroller.current, startIndex + offset);
    },
    handlers: {
      onScroll() {
        if (scroller.current) setShownIndex(readScrolledIndex(scroller.current));
      },
      onScrollEnd() {
        const hasArrived = scroller.current && readScrolledIndex(scroller.current) === animatedTo.current;
        if (hasArrived) animatedTo.current = undefined;
      },
      onTouchStart() {
        animatedTo.current = undefined;
      },
    },
  };
}

function scrollToIndex(scroller: HTMLElement | null, index: number, behavior?: ScrollBehavior): void {
  if (!scroller) return;
  const distance = index * getUnscaledWidth(scroller);
  scroller.scrollTo({ left: isRightToLeft(scroller) ? -distance : distance, behavior });
}

function readScrolledIndex(scroller: HTMLElement): number {
  return Math.round(Math.abs(scroller.scrollLeft) / getUnscaledWidth(scroller));
}
