import { type RefObject, useEffect, useEffectEvent } from 'react';
import { runAsAutomaticAction } from '../engine/state/causeChain';
import { runWhenVisible } from '../platform/runWhenVisible';
import { observeVisibility } from './observeVisibility';

/**
 * For what a component does without a tap: it happens every `intervalMs` milliseconds, and never without a `intervalMs`. It waits
 * while the shopper has a finger on the element or is in it with the keyboard, and while they can't see it: it is off the
 * screen, something lies over it, or another app is in front.
 */
export function useIntervalUnlessTouchedOrHidden(
  element: RefObject<Element | null>,
  intervalMs: number | undefined,
  run: () => void,
): void {
  const runNow = useEffectEvent(run);
  useEffect(() => {
    const box = element.current;
    if (!box || intervalMs === undefined) return;
    let isVisible = false;
    const stopWatching = observeVisibility(box, 0, (isNow) => {
      isVisible = isNow;
    });
    let stop = () => {};
    const wait = () => {
      stop();
      stop = runWhenVisible(() => {
        wait();
        if (isVisible && !box.matches(coveredOrKeyboardFocused)) runAsAutomaticAction(runNow);
      }, intervalMs);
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
  }, [element, intervalMs]);
}

/**
 * Below something else, or with a keyboard in it. A button that was tapped has the focus, too, but nobody is there any
 * more.
 */
const coveredOrKeyboardFocused = '[inert], [inert] *, :focus-visible, :has(:focus-visible)';
