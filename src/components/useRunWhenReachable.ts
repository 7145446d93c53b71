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
      if (target.closest(unreachable)) {
        stopTimer?.();
        stopTimer = undefined;
      } else {
        stopTimer ??= runWhenVisible(finish, reachableForMs);
      }
    };
    // When `inert` or `data-away` changes on an element around the target, the shopper can gain or lose access to the
    // target.
    const observer = new MutationObserver(startOrStopTimer);
    observer.observe(document, { attributeFilter: ['inert', 'data-away'], subtree: true });
    startOrStopTimer();
    return () => {
      observer.disconnect();
      stopTimer?.();
    };
  }, [element, reachableForMs]);
}

/**
 * Matches parts of the page that the shopper can't reach: parts below an overlay are `inert`, and closed sections and
 * hidden slides have the attribute `data-away`.
 */
const unreachable = '[inert], [data-away]';
