import { Listeners } from '../state/listeners';
import type { ActionEvent, ChangeCallbacks, Control } from './actionEvent';
import type { CallQueue } from './callQueue';

/** What a component tells the backend. */
export interface UnsentChange extends ChangeCallbacks {
  /** Runs the action. Its event takes `more` along: what the component wants to hear, and what the shopper has done. */
  run(more: Pick<ActionEvent, 'callbacks' | 'edit'>): void;
}

/**
 * What the components of a page have still to tell. Nothing that the shopper does next overtakes it: it is sent before
 * another action runs, and when the page or the app is left.
 */
export class PageOutbox {
  /** Those who have something to tell only when the shopper leaves, such as a field that they are still in. */
  readonly leaveListeners = new Listeners();
  /** Hears that the shopper is back on the page. */
  readonly returnListeners = new Listeners();
  /** The shopper is on another page. */
  isLeft = false;

  constructor(
    readonly queue: Pick<
      CallQueue,
      'unsentChanges' | 'createSessionCheck' | 'sendLostAndPostponedChanges' | 'runWithoutSendingOthers'
    >,
  ) {}

  markLeftAndSendAll(): void {
    this.isLeft = true;
    this.leaveListeners.notify();
    this.sendLostAndPostponedChanges();
  }

  markReturned(): void {
    this.isLeft = false;
    this.returnListeners.notify();
  }

  /** Also for the pages before this one. True when nobody has seen yet what that has changed on the page. */
  readonly sendLostAndPostponedChanges = (nextControl?: Control): boolean =>
    this.queue.sendLostAndPostponedChanges(nextControl);
}

/** One thing that the shopper may change several times in a row. Only the latest is told, after a pause. */
export class DebouncedChange {
  private pendingChange: UnsentChange | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** The shopper is still who they were when they set it, in the same shop. */
  private isSameSession = () => true;

  constructor(private readonly page: PageOutbox) {}

  scheduleOrSend(change: UnsentChange, delayMs = 0): void {
    this.isSameSession = this.page.queue.createSessionCheck();
    this.setPendingChange(change);
    if (delayMs > 0 && !this.page.isLeft) this.timer = setTimeout(() => this.send(), delayMs);
    else this.send();
  }

  /** Tells what waits at once. */
  send(): void {
    const change = this.pendingChange;
    this.setPendingChange(undefined);
    if (!change || change.isReplaced?.()) return;
    if (this.isSameSession())
      this.page.queue.runWithoutSendingOthers(() => change.run({ callbacks: change, edit: change.edits?.[0] }));
    else change.onRefused?.();
  }

  /** Until it is told, no answer can know of what the shopper has done. */
  private setPendingChange(change: UnsentChange | undefined): void {
    clearTimeout(this.timer);
    for (const edit of this.pendingChange?.edits ?? []) edit.isPostponed = false;
    for (const edit of change?.edits ?? []) edit.isPostponed = true;
    this.pendingChange = change;
    const { unsentChanges } = this.page.queue;
    if (change) unsentChanges.add(this);
    else unsentChanges.delete(this);
  }
}
