import { type RefObject, useEffect, useEffectEvent } from 'react';
import { runAsAutomaticAction } from '../engine/state/causeChain';
import { runWhenVisible } from '../platform/runWhenVisible';

/**
 * For what a component does once without a tap: it happens when the shopper has been able to reach the element for `reachableForMs`
 * milliseconds on end, and never without a `reachableForMs`. They can't in another tab or page, in a section that is closed, while
 * something lies over it, or while another app is in front.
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
