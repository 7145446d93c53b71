import type { ActionEvent, ChangeCallbacks } from './actionEvent';
import type { PageOutbox } from './pageOutbox';

/** A change that a component sends to the backend. */
export interface UnsentChange extends ChangeCallbacks {
  /** Runs the action that sends the change. The event of this action must include the fields of `more`. */
  run(more: Pick<ActionEvent, 'callbacks' | 'edit'>): void;
}

/**
 * Waits for a pause, and then sends only the latest of several changes. Example: three quick taps on "+" send one
 * amount.
 */
export class DebouncedChange {
  private pendingChange: UnsentChange | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Whether account and shop are still the same as when the shopper made the change. */
  private isSameSession = () => true;

  constructor(private readonly page: PageOutbox) {}

  /**
   * Sends the change after the delay, or immediately if the shopper has left the page. If an earlier change is still
   * waiting, the new change replaces it.
   */
  send(change: UnsentChange, delayMs = 0): void {
    this.isSameSession = this.page.queue.createSessionCheck();
    this.replacePendingAndMarkEditsPostponed(change);
    if (delayMs > 0 && !this.page.isLeft) this.timer = setTimeout(() => this.sendPendingOrDropIfObsolete(), delayMs);
    else this.sendPendingOrDropIfObsolete();
  }

  /**
   * Sends the pending change immediately. The change is dropped if its control has a newer value, or if the shopper has
   * switched to another account or shop.
   */
  sendPendingOrDropIfObsolete(): void {
    const change = this.pendingChange;
    this.replacePendingAndMarkEditsPostponed(undefined);
    if (!change || change.isReplaced?.()) return;
    if (this.isSameSession()) change.run({ callbacks: change, edit: change.edits?.[0] });
    else change.onRefused?.();
  }

  /** Drops the pending change without sending it. Returns whether there was a pending change. */
  cancel(): boolean {
    const wasPending = this.pendingChange !== undefined;
    this.replacePendingAndMarkEditsPostponed(undefined);
    return wasPending;
  }

  /**
   * Stores the change to send next. Its edits are marked as postponed: the backend doesn't know them yet, so responses
   * must not overwrite them.
   */
  private replacePendingAndMarkEditsPostponed(newChange: UnsentChange | undefined): void {
    clearTimeout(this.timer);
    for (const edit of this.pendingChange?.edits ?? []) edit.isPostponed = false;
    for (const edit of newChange?.edits ?? []) edit.isPostponed = true;
    this.pendingChange = newChange;
    const { debouncedChanges } = this.page.queue;
    if (newChange) debouncedChanges.add(this);
    else debouncedChanges.delete(this);
  }
}
