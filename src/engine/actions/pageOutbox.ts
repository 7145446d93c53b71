import { Listeners } from '../state/listeners';
import type { Control } from './actionEvent';
import type { CallQueue } from './callQueue';

/**
 * The changes of a page that haven't been sent yet. They are sent before another action runs, and when the shopper
 * leaves the page or the app, so that the backend receives everything in the right order.
 */
export class PageOutbox {
  /** Called when the shopper leaves the page. A text field that still has the focus sends its text then. */
  readonly leaveListeners = new Listeners();
  /** Called when the shopper returns to the page. */
  readonly returnListeners = new Listeners();
  /** Whether the shopper is on another page. */
  isLeft = false;

  constructor(
    readonly queue: Pick<
      CallQueue,
      'unsentChanges' | 'createSessionCheck' | 'sendLostAndPostponedChanges' | 'runWithoutSendingOthers'
    >,
  ) {}

  notifyPageLeftAndSendAllChanges(): void {
    this.isLeft = true;
    this.leaveListeners.notify();
    this.sendLostAndPostponedChanges();
  }

  notifyPageReturned(): void {
    this.isLeft = false;
    this.returnListeners.notify();
  }

  /**
   * Sends lost changes again, and postponed changes without further delay, on all pages. The lost change of `exceptOf`
   * isn't sent, because this control is about to send a newer value.
   */
  readonly sendLostAndPostponedChanges = (exceptOf?: Control): void => this.queue.sendLostAndPostponedChanges(exceptOf);
}
