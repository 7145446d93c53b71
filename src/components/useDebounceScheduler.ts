import { useLayoutEffect, useRef, useState } from 'react';
import { DebouncedChange } from '../engine/actions/debouncedChange';
import { useNodeScope } from '../engine/nodes/component';
import type { Edit } from '../engine/state/timeline';

/**
 * Lets a component send a value after the shopper has stopped changing it, or earlier if the shopper does something
 * else. This also works if the tray that contains the component has closed in the meantime.
 */
export function useDebounceScheduler(send: () => void) {
  const { outbox } = useNodeScope();
  const [change] = useState(() => new DebouncedChange(outbox));
  const latestSend = useRef(send);
  useLayoutEffect(() => {
    latestSend.current = send;
  });
  return {
    /** Calls `send` after the delay. A new call restarts the delay. `edit` is the latest change by the shopper. */
    schedule(delayMs: number, edit: Edit | undefined) {
      change.scheduleOrSend({ run: () => latestSend.current(), edits: edit && [edit] }, delayMs);
    },
    /** Cancels the scheduled call of `send`, for example because the value is sent in another way. */
    cancel: () => change.cancel(),
  };
}
