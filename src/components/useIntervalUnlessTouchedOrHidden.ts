import { type RefObject, useEffect, useEffectEvent } from 'react';
import { runAsAutomaticAction } from '../engine/state/causeChain';
import { runWhenVisible } from '../platform/runWhenVisible';
import { observeVisibility } from './observeVisibility';

/**
 * Runs `run` every `intervalMs` milliseconds, for example to show the next slide. It pauses while the shopper touches
 * the element, uses it with the keyboard, or can't see it: because it is scrolled away or covered, or because another
 * app is in front. Without `intervalMs`, it never runs.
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
 * Matches elements that are covered by something else, or that contain the keyboard focus. `:focus` would also match
 * after a tap on a button, for as long as nothing else is focused.
 */
const coveredOrKeyboardFocused = '[inert], [inert] *, :focus-visible, :has(:focus-visible)';
