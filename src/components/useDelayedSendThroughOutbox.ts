import { useLayoutEffect, useRef, useState } from 'react';
import { DebouncedChange } from '../engine/actions/debouncedChange';
import { useNodeScope } from '../engine/nodes/component';
import type { Edit } from '../engine/state/timeline';

interface DebouncedSend {
  /** Calls `send` after the delay. A new call restarts the delay. `edit` is the latest change by the shopper. */
  schedule(delayMs: number, edit: Edit | undefined): void;
  /**
   * Cancels the scheduled call of `send`. Use this when the value is sent in another way. Returns whether a call was
   * scheduled.
   */
  cancel(): boolean;
}

/**
 * Lets a component send a value when the shopper has stopped changing the value, or earlier if the shopper does
 * something else. The value is also sent if the component has disappeared in the meantime, for example because its tray
 * was closed.
 */
export function useDelayedSendThroughOutbox(send: () => void): DebouncedSend {
  const { outbox } = useNodeScope();
  const [change] = useState(() => new DebouncedChange(outbox));
  const latestSend = useRef(send);
  useLayoutEffect(() => {
    latestSend.current = send;
  });
  return {
    schedule(delayMs, edit) {
      change.send({ run: () => latestSend.current(), edits: edit && [edit] }, delayMs);
    },
    cancel: () => change.cancel(),
  };
}
