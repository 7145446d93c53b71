import { type RefObject, useEffect, useEffectEvent } from 'react';
import { runAsAutomatic } from '../engine/state/causeChain';
import { runWhenVisible } from '../platform/runWhenVisible';
import { watchVisibility } from './watchVisibility';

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
    let isSeen = false;
    const stopWatching = watchVisibility(box, 0, (isNow) => {
      isSeen = isNow;
    });
    let stop = () => {};
    const wait = () => {
      stop();
      stop = runWhenVisible(() => {
        wait();
        if (isSeen && !box.matches(taken)) runAsAutomatic(runNow);
      }, pause);
    };
    wait();
    const listening = new AbortController();
    const { signal } = listening;
    box.addEventListener('touchstart', () => stop(), { passive: true, signal });
    for (const end of ['touchend', 'touchcancel']) box.addEventListener(end, wait, { signal });
    return () => {
      listening.abort();
      stopWatching?.();
      stop();
    };
  }, [element, pause]);
}

/**
 * Below something else, or with a keyboard in it. A button that was tapped has the focus, too, but nobody is there any
 * more.
 */
const taken = '[inert], [inert] *, :focus-visible, :has(:focus-visible)';
