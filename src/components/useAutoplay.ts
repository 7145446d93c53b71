import { type RefObject, useEffect, useEffectEvent } from 'react';
import { runAsAutomaticAction } from '../engine/state/causeChain';
import { runWhenVisible } from '../platform/runWhenVisible';
import { observeVisibility } from './observeVisibility';

/**
 * Calls `run` every `intervalMs` milliseconds, for example to show the next slide. The calls pause while the shopper
 * touches the element or uses it with the keyboard. They also pause while the element is scrolled away or covered, or
 * another app is in front. Without `intervalMs`, `run` is never called.
 */
export function useAutoplay(element: RefObject<Element | null>, intervalMs: number | undefined, run: () => void): void {
  const runNow = useEffectEvent(run);
  useEffect(() => {
    const target = element.current;
    if (!target || intervalMs === undefined) return;
    let isVisible = false;
    const stopObserving = observeVisibility(target, 0, (isVisibleNow) => {
      isVisible = isVisibleNow;
    });
    let stopTimer = () => {};
    // While the element is hidden, the timer keeps restarting, but `run` isn't called.
    const restartTimer = () => {
      stopTimer();
      stopTimer = runWhenVisible(() => {
        restartTimer();
        if (isVisible && !target.matches(coveredOrKeyboardFocused)) runAsAutomaticAction(runNow);
      }, intervalMs);
    };
    restartTimer();
    const listeners = new AbortController();
    const { signal } = listeners;
    target.addEventListener('touchstart', () => stopTimer(), { passive: true, signal });
    for (const eventType of ['touchend', 'touchcancel']) target.addEventListener(eventType, restartTimer, { signal });
    return () => {
      listeners.abort();
      stopObserving?.();
      stopTimer();
    };
  }, [element, intervalMs]);
}

/**
 * Matches elements that are inert because something covers them, and elements with the keyboard focus. `:focus-visible`
 * is used because `:focus` also matches a button that was only tapped.
 */
const coveredOrKeyboardFocused = '[inert], [inert] *, :focus-visible, :has(:focus-visible)';
