import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { widthOf } from '../scrolling/pages';

/** Follows a row of leaves while it scrolls, and turns them. */
export function useLeaves(scroller: RefObject<HTMLElement | null>, first: number) {
  const [shown, setShown] = useState(first);
  const [jump, setJump] = useState({ to: first });
  useLayoutEffect(() => scrollTo(scroller.current, jump.to, 'instant'), [scroller, jump]);
  /** The leaf that is on its way by itself. */
  const coming = useRef<number>(undefined);

  /** At once, however far it is. */
  const show = (place: number) => {
    coming.current = undefined;
    setShown(place);
    setJump({ to: place });
  };
  return {
    shown,
    show,
    /** To the next leaf or the one before. Whoever taps quickly doesn't wait for the one that is still on its way. */
    turn(by: number) {
      const from = coming.current ?? shown;
      if (coming.current !== undefined) flushSync(() => show(from));
      coming.current = from + by;
      scrollTo(scroller.current, from + by);
    },
    handlers: {
      onScroll() {
        if (scroller.current) setShown(placeOf(scroller.current));
      },
      onScrollEnd() {
        if (scroller.current && placeOf(scroller.current) === coming.current) coming.current = undefined;
      },
      onTouchStart() {
        coming.current = undefined;
      },
    },
  };
}

function scrollTo(box: HTMLElement | null, place: number, behavior?: ScrollBehavior): void {
  if (!box) return;
  box.scrollTo({ left: (isRightToLeft(box) ? -1 : 1) * place * widthOf(box), behavior });
}

function placeOf(box: HTMLElement): number {
  return Math.round(Math.abs(box.scrollLeft) / widthOf(box));
}
