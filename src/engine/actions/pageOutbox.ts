import { Listeners } from '../state/listeners';
import type { Control } from './actionEvent';
import type { CallQueue } from './callQueue';

/**
 * Tells the controls of a page when the shopper leaves the page or returns, and sends delayed changes. A change is
 * delayed while the shopper is still typing, or if its first request got lost. All delayed changes are sent before
 * another action runs, and when the shopper leaves the page or the app, so that the backend receives everything in the
 * right order.
 */
export class PageOutbox {
  /** Called when the shopper leaves the page. A text field that still has the focus then sends its text. */
  readonly leaveListeners = new Listeners();
  /** Called when the shopper returns to the page. */
  readonly returnListeners = new Listeners();
  /** Whether the shopper is on another page. */
  isLeft = false;

  constructor(
    readonly queue: Pick<CallQueue, 'debouncedChanges' | 'createSessionCheck' | 'sendOrDropPendingChanges'>,
  ) {}

  markPageLeftAndNotifyListeners(): void {
    this.isLeft = true;
    this.leaveListeners.notify();
  }

  markPageReturnedAndNotifyListeners(): void {
    this.isLeft = false;
    this.returnListeners.notify();
  }

  /**
   * Sends the delayed changes of all pages, and sends lost changes again. Exception: a lost change of the control
   * `exceptLostChangesOf` isn't sent again, because this control is about to send a newer value.
   */
  readonly sendPendingChanges = (exceptLostChangesOf?: Control): void =>
    this.queue.sendOrDropPendingChanges(exceptLostChangesOf);
}
