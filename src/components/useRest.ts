import { useLayoutEffect, useRef, useState } from 'react';
import { Report } from '../engine/actions/reports';
import { useNodeScope } from '../engine/nodes/component';

/**
 * Tells something when the shopper has come to rest, or goes on to do something else on the page, even if the tray around
 * it has closed by then. Only who leaves the page wants it no longer.
 */
export function useRest(tell: () => void) {
  const { reports } = useNodeScope();
  const [report] = useState(() => new Report(reports));
  const latest = useRef(tell);
  useLayoutEffect(() => {
    latest.current = tell;
  });
  const isWaiting = useRef(false);
  return {
    /** So many milliseconds from now, unless it begins anew. */
    begin(milliseconds: number) {
      isWaiting.current = true;
      const run = () => {
        isWaiting.current = false;
        latest.current();
      };
      report.tell({ run, isOver: () => !isWaiting.current || reports.isLeft }, milliseconds);
    },
    /** It is told in another way. True when it has been waiting. */
    end(): boolean {
      const wasWaiting = isWaiting.current;
      isWaiting.current = false;
      return wasWaiting;
    },
  };
}
