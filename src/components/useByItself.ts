import { type RefObject, useEffect, useEffectEvent } from 'react';
import { whenInFront } from '../platform/inFront';

/**
 * For what a component does without a tap: it happens every `pause` milliseconds, and never without a `pause`. It waits
 * while the shopper has a finger on the element or is in it with the keyboard, and while they can't see it: it is off the
 * screen, something lies over it, or another app is in front.
 */
export function useByItself(element: RefObject<Element | null>, pause: number | undefined, run: () => void): void {
  const runNow = useEffectEvent(run);
  useEffect(() => {
    const box = element.current;
    if (!box || pause === undefined) return;
    let stop = () => {};
    const wait = () => {
      stop();
      stop = whenInFront(() => {
        wait();
        if (isFree(box)) runNow();
      }, pause);
    };
    wait();
    const listening = new AbortController();
    const { signal } = listening;
    box.addEventListener('touchstart', () => stop(), { passive: true, signal });
    for (const end of ['touchend', 'touchcancel']) box.addEventListener(end, wait, { signal });
    return () => {
      listening.abort();
      stop();
    };
  }, [element, pause]);
}

/** A button that was tapped keeps the focus, but nobody is in it any more. */
function isFree(box: Element): boolean {
  const { top, bottom } = box.getBoundingClientRect();
  const isSeen = bottom > 0 && top < innerHeight && !box.closest('[inert]');
  return isSeen && !box.matches(':focus-visible, :has(:focus-visible)');
}
