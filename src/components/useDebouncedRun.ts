import { useLayoutEffect, useRef, useState } from 'react';
import { DebouncedChange } from '../engine/actions/pageOutbox';
import { useNodeScope } from '../engine/nodes/component';
import type { Edit } from '../engine/state/timeline';

/**
 * Runs `run` after the shopper has stopped changing a value, or earlier if the shopper does something else. This also
 * works if the tray that contains the component has closed in the meantime.
 */
export function useDebouncedRun(run: () => void) {
  const { outbox } = useNodeScope();
  const [change] = useState(() => new DebouncedChange(outbox));
  const latestRun = useRef(run);
  useLayoutEffect(() => {
    latestRun.current = run;
  });
  const isScheduled = useRef(false);
  return {
    /** Runs `run` after the delay. A new call restarts the delay. `edit` is the latest change by the shopper. */
    schedule(delayMs: number, edit: Edit | undefined) {
      isScheduled.current = true;
      const run = () => {
        isScheduled.current = false;
        latestRun.current();
      };
      // `isReplaced` is checked before the run: a cancelled run is skipped.
      change.scheduleOrSend({ run, edits: edit && [edit], isReplaced: () => !isScheduled.current }, delayMs);
    },
    /**
     * Cancels the scheduled run, for example because the value was already sent in another way. Returns whether a run
     * was scheduled.
     */
    cancel(): boolean {
      const wasScheduled = isScheduled.current;
      isScheduled.current = false;
      return wasScheduled;
    },
  };
}
