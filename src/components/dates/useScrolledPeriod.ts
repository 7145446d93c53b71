import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { getUnscaledWidth } from '../scrolling/centerDistance';

/** Tells which month (or which two weeks) a calendar shows, and scrolls to others. */
export function useScrolledPeriod(scroller: RefObject<HTMLElement | null>, initialIndex: number) {
  const [shown, setShown] = useState(initialIndex);
  const [jump, setJump] = useState({ to: initialIndex });
  useLayoutEffect(() => scrollToIndex(scroller.current, jump.to, 'instant'), [scroller, jump]);
  /** The index to which an animated scroll is on its way. */
  const coming = useRef<number>(undefined);

  /** Shows a month without an animation, however far away it is. */
  const jumpTo = (place: number) => {
    coming.current = undefined;
    setShown(place);
    setJump({ to: place });
  };
  return {
    shown,
    show: jumpTo,
    /**
     * Scrolls to the next or previous month. If the last animation is still running, it is skipped, so that quick taps
     * are not lost.
     */
    scrollBy(by: number) {
      const from = coming.current ?? shown;
      if (coming.current !== undefined) flushSync(() => jumpTo(from));
      coming.current = from + by;
      scrollToIndex(scroller.current, from + by);
    },
    handlers: {
      onScroll() {
        if (scroller.current) setShown(readScrolledIndex(scroller.current));
      },
      onScrollEnd() {
        if (scroller.current && readScrolledIndex(scroller.current) === coming.current) coming.current = undefined;
      },
      onTouchStart() {
        coming.current = undefined;
      },
    },
  };
}

function scrollToIndex(box: HTMLElement | null, place: number, behavior?: ScrollBehavior): void {
  if (!box) return;
  box.scrollTo({ left: (isRightToLeft(box) ? -1 : 1) * place * getUnscaledWidth(box), behavior });
}

function readScrolledIndex(box: HTMLElement): number {
  return Math.round(Math.abs(box.scrollLeft) / getUnscaledWidth(box));
}
