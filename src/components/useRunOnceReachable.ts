import { type RefObject, useEffect, useEffectEvent } from 'react';
import { runAsAutomaticAction } from '../engine/state/causeChain';
import { runWhenVisible } from '../platform/runWhenVisible';

/**
 * Runs `run` once, after the shopper has been able to reach the element for `reachableForMs` milliseconds without
 * interruption. An element can't be reached in another tab or page, in a closed section, below an overlay, or while
 * another app is in front. Without `reachableForMs`, it never runs.
 */
export function useRunOnceReachable(
  element: RefObject<Element | null>,
  reachableForMs: number | undefined,
  run: () => void,
): void {
  const runNow = useEffectEvent(run);
  useEffect(() => {
    const place = element.current;
    if (!place || reachableForMs === undefined) return;
    let stop: (() => void) | undefined;
    const finish = () => {
      observer.disconnect();
      runAsAutomaticAction(runNow);
    };
    const startOrStopTimer = () => {
      if (!place.closest('[inert], [data-away]')) {
        stop ??= runWhenVisible(finish, reachableForMs);
      } else {
        stop?.();
        stop = undefined;
      }
    };
    const observer = new MutationObserver(startOrStopTimer);
    observer.observe(document, { attributeFilter: ['inert', 'data-away'], subtree: true });
    startOrStopTimer();
    return () => {
      observer.disconnect();
      stop?.();
    };
  }, [element, reachableForMs]);
}
