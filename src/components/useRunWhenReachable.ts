import { type RefObject, useEffect, useEffectEvent } from 'react';
import { runAsAutomaticAction } from '../engine/state/causeChain';
import { runWhenVisible } from '../platform/runWhenVisible';

/**
 * Calls `run` once, after the shopper has been able to reach the element for `reachableForMs` milliseconds without
 * interruption. An element can't be reached in another tab or page, in a closed section, below an overlay, or while
 * another app is in front. Without `reachableForMs`, `run` is never called.
 */
export function useRunWhenReachable(
  element: RefObject<Element | null>,
  reachableForMs: number | undefined,
  run: () => void,
): void {
  const runNow = useEffectEvent(run);
  useEffect(() => {
    const target = element.current;
    if (!target || reachableForMs === undefined) return;
    let stopTimer: (() => void) | undefined;
    const finish = () => {
      observer.disconnect();
      runAsAutomaticAction(runNow);
    };
    const startOrStopTimer = () => {
      if (!target.closest('[inert], [data-away]')) {
        stopTimer ??= runWhenVisible(finish, reachableForMs);
      } else {
        stopTimer?.();
        stopTimer = undefined;
      }
    };
    const observer = new MutationObserver(startOrStopTimer);
    observer.observe(document, { attributeFilter: ['inert', 'data-away'], subtree: true });
    startOrStopTimer();
    return () => {
      observer.disconnect();
      stopTimer?.();
    };
  }, [element, reachableForMs]);
}
