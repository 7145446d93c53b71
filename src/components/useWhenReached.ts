import { type RefObject, useEffect, useEffectEvent } from 'react';
import { runAsAutomatic } from '../engine/state/causeChain';
import { runWhenVisible } from '../platform/runWhenVisible';

/**
 * For what a component does once without a tap: it happens when the shopper has been able to reach the element for `delay`
 * milliseconds on end, and never without a `delay`. They can't in another tab or page, in a section that is closed, while
 * something lies over it, or while another app is in front.
 */
export function useWhenReached(element: RefObject<Element | null>, delay: number | undefined, run: () => void): void {
  const runNow = useEffectEvent(run);
  useEffect(() => {
    const place = element.current;
    if (!place || delay === undefined) return;
    let stop: (() => void) | undefined;
    const finish = () => {
      observer.disconnect();
      runAsAutomatic(runNow);
    };
    const look = () => {
      if (!place.closest('[inert], [data-away]')) {
        stop ??= runWhenVisible(finish, delay);
      } else {
        stop?.();
        stop = undefined;
      }
    };
    const observer = new MutationObserver(look);
    observer.observe(document, { attributeFilter: ['inert', 'data-away'], subtree: true });
    look();
    return () => {
      observer.disconnect();
      stop?.();
    };
  }, [element, delay]);
}
