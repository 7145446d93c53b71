import type { ActionEvent, ChangeCallbacks } from './actionEvent';
import type { PageOutbox } from './pageOutbox';

/** A change that a component sends to the backend. */
export interface UnsentChange extends ChangeCallbacks {
  /**
   * Runs the action that sends the change. Implementations must add the fields of `more` to the event of the action.
   */
  run(more: Pick<ActionEvent, 'callbacks' | 'edit'>): void;
}

/** Sends only the latest of several changes in a row, after a pause. Three quick taps on "+" send one amount. */
export class DebouncedChange {
  private pendingChange: UnsentChange | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Whether account and shop are still the same as when the shopper made the change. */
  private isSameSession = () => true;

  constructor(private readonly page: PageOutbox) {}

  /** Sends the change after the delay, or immediately if the shopper has left the page. Replaces an earlier change. */
  send(change: UnsentChange, delayMs = 0): void {
    this.isSameSession = this.page.queue.createSessionCheck();
    this.setPendingAndStopTimer(change);
    if (delayMs > 0 && !this.page.isLeft) this.timer = setTimeout(() => this.sendOrDropPending(), delayMs);
    else this.sendOrDropPending();
  }

  /**
   * Sends the pending change immediately. Drops the change if the control has a newer value, or if the shopper has
   * changed the account or the shop.
   */
  sendOrDropPending(): void {
    const change = this.pendingChange;
    this.setPendingAndStopTimer(undefined);
    if (!change || change.isReplaced?.()) return;
    if (this.isSameSession()) change.run({ callbacks: change, edit: change.edits?.[0] });
    else change.onRefused?.();
  }

  /** Drops the pending change without sending it. Returns whether there was one. */
  cancel(): boolean {
    const wasPending = this.pendingChange !== undefined;
    this.setPendingAndStopTimer(undefined);
    return wasPending;
  }

  /**
   * Stores the change that is sent next. Its edits are marked as postponed, because no response can reflect them yet.
   */
  private setPendingAndStopTimer(change: UnsentChange | undefined): void {
    clearTimeout(this.timer);
    for (const edit of this.pendingChange?.edits ?? []) edit.isPostponed = false;
    for (const edit of change?.edits ?? []) edit.isPostponed = true;
    this.pendingChange = change;
    const { debouncedChanges } = this.page.queue;
    if (change) debouncedChanges.add(this);
    else debouncedChanges.delete(this);
  }
}
