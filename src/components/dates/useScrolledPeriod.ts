import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { getUnscaledWidth } from '../scrolling/centerDistance';

/** Follows a row of leaves while it scrolls, and turns them. */
export function useScrolledPeriod(scroller: RefObject<HTMLElement | null>, initialIndex: number) {
  const [shown, setShown] = useState(initialIndex);
  const [jump, setJump] = useState({ to: initialIndex });
  useLayoutEffect(() => scrollToIndex(scroller.current, jump.to, 'instant'), [scroller, jump]);
  /** The leaf that is on its way by itself. */
  const coming = useRef<number>(undefined);

  /** At once, however far it is. */
  const jumpTo = (place: number) => {
    coming.current = undefined;
    setShown(place);
    setJump({ to: place });
  };
  return {
    shown,
    show: jumpTo,
    /** To the next leaf or the one before. Whoever taps quickly doesn't wait for the one that is still on its way. */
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
