import { Listeners } from '../state/listeners';
import type { ActionEvent, ChangeCallbacks, Control } from './event';
import type { CallQueue } from './queue';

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

  constructor(readonly queue: Pick<CallQueue, 'unsentChanges' | 'sessionCheck' | 'sendAll' | 'runAlone'>) {}

  leave(): void {
    this.isLeft = true;
    this.leaveListeners.notify();
    this.sendAll();
  }

  comeBack(): void {
    this.isLeft = false;
    this.returnListeners.notify();
  }

  /** Also for the pages before this one. True when nobody has seen yet what that has changed on the page. */
  readonly sendAll = (next?: Control): boolean => this.queue.sendAll(next);
}

/** One thing that the shopper may change several times in a row. Only the latest is told, after a pause. */
export class DebouncedChange {
  private next: UnsentChange | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** The shopper is still who they were when they set it, in the same shop. */
  private isTheirs = () => true;

  constructor(private readonly page: PageOutbox) {}

  schedule(change: UnsentChange, pause = 0): void {
    this.isTheirs = this.page.queue.sessionCheck();
    this.keep(change);
    if (pause > 0 && !this.page.isLeft) this.timer = setTimeout(() => this.send(), pause);
    else this.send();
  }

  /** Tells what waits at once. */
  send(): void {
    const change = this.next;
    this.keep(undefined);
    if (!change || change.isReplaced?.()) return;
    if (this.isTheirs()) this.page.queue.runAlone(() => change.run({ callbacks: change, edit: change.edits?.[0] }));
    else change.onRefused?.();
  }

  /** Until it is told, no answer can know of what the shopper has done. */
  private keep(change: UnsentChange | undefined): void {
    clearTimeout(this.timer);
    for (const edit of this.next?.edits ?? []) edit.isPostponed = false;
    for (const edit of change?.edits ?? []) edit.isPostponed = true;
    this.next = change;
    const { unsentChanges } = this.page.queue;
    if (change) unsentChanges.add(this);
    else unsentChanges.delete(this);
  }
}
