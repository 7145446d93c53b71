import { useLayoutEffect, useRef, useState } from 'react';
import { DebouncedChange } from '../engine/actions/pageOutbox';
import { useNodeScope } from '../engine/nodes/component';
import type { Edit } from '../engine/state/timeline';

/**
 * Tells something when the shopper has come to rest, or goes on to do something else, even if the tray around it has closed
 * by then.
 */
export function useDebouncedChange(run: () => void) {
  const { outbox } = useNodeScope();
  const [change] = useState(() => new DebouncedChange(outbox));
  const latest = useRef(run);
  useLayoutEffect(() => {
    latest.current = run;
  });
  const isWaiting = useRef(false);
  return {
    /** So many milliseconds from now, unless it begins anew. It is about what the shopper has done last. */
    schedule(delayMs: number, edit: Edit | undefined) {
      isWaiting.current = true;
      const run = () => {
        isWaiting.current = false;
        latest.current();
      };
      change.scheduleOrSend({ run, edits: edit && [edit], isReplaced: () => !isWaiting.current }, delayMs);
    },
    /** It is told in another way. True when it has been waiting. */
    cancel(): boolean {
      const wasWaiting = isWaiting.current;
      isWaiting.current = false;
      return wasWaiting;
    },
  };
}
