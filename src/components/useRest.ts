import { useLayoutEffect, useRef } from 'react';
import { useNodeScope } from '../engine/nodes/component';

/**
 * Tells something when the shopper has come to rest, even if the tray around it has closed by then. Only whoever leaves
 * the page wants it no longer.
 */
export function useRest(tell: () => void) {
  const { reports } = useNodeScope();
  const latest = useRef(tell);
  useLayoutEffect(() => {
    latest.current = tell;
  });
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const end = () => {
    const isWaiting = timer.current !== undefined;
    clearTimeout(timer.current);
    timer.current = undefined;
    return isWaiting;
  };
  return {
    /** So many milliseconds from now, unless it begins anew. */
    begin(milliseconds: number) {
      end();
      timer.current = setTimeout(() => {
        timer.current = undefined;
        if (!reports.isLeft) latest.current();
      }, milliseconds);
    },
    /** It is no longer needed. True when it has been waiting. */
    end,
  };
}
