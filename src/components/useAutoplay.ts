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
    // The timer continues while the element is hidden, but `run` isn't called.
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
 * Matches elements that are covered by something else, or that contain the keyboard focus. `:focus` would also match
 * after a tap on a button, for as long as nothing else is focused.
 */
const coveredOrKeyboardFocused = '[inert], [inert] *, :focus-visible, :has(:focus-visible)';
