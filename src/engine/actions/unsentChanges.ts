import { Listeners } from '../state/listeners';
import type { ActionEvent, Control, Telling } from './event';
import type { ActionQueues } from './queue';

/** What a component tells the backend. */
export interface Message extends Telling {
  /** Runs the action. Its event takes `more` along: what the component wants to hear, and what the shopper has done. */
  run(more: Pick<ActionEvent, 'telling' | 'deed'>): void;
}

/**
 * What the components of a page have still to tell. Nothing that the shopper does next overtakes it: it is sent before
 * another action runs, and when the page or the app is left.
 */
export class UnsentChanges {
  /** Those who have something to tell only when the shopper leaves, such as a field that they are still in. */
  readonly leaving = new Listeners();
  /** Hears that the shopper is back on the page. */
  readonly returning = new Listeners();
  /** The shopper is on another page. */
  isLeft = false;

  constructor(readonly outbox: Pick<ActionQueues, 'drafts' | 'belonging' | 'sendAll' | 'runAlone'>) {}

  leave(): void {
    this.isLeft = true;
    this.leaving.notify();
    this.sendAll();
  }

  comeBack(): void {
    this.isLeft = false;
    this.returning.notify();
  }

  /** Also for the pages before this one. True when nobody has seen yet what that has changed on the page. */
  readonly sendAll = (next?: Control): boolean => this.outbox.sendAll(next);
}

/** One thing that the shopper may change several times in a row. Only the latest is told, after a pause. */
export class UnsentChange {
  private next: Message | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** The shopper is still who they were when they set it, in the same shop. */
  private isTheirs = () => true;

  constructor(private readonly page: UnsentChanges) {}

  put(message: Message, pause = 0): void {
    this.isTheirs = this.page.outbox.belonging();
    this.keep(message);
    if (pause > 0 && !this.page.isLeft) this.timer = setTimeout(() => this.send(), pause);
    else this.send();
  }

  /** Tells what waits at once. */
  send(): void {
    const message = this.next;
    this.keep(undefined);
    if (!message || message.isOver?.()) return;
    if (this.isTheirs()) this.page.outbox.runAlone(() => message.run({ telling: message, deed: message.deeds?.[0] }));
    else message.onRefused?.();
  }

  /** Until it is told, no answer can know of what the shopper has done. */
  private keep(message: Message | undefined): void {
    clearTimeout(this.timer);
    for (const deed of this.next?.deeds ?? []) deed.isPutOff = false;
    for (const deed of message?.deeds ?? []) deed.isPutOff = true;
    this.next = message;
    const { drafts } = this.page.outbox;
    if (message) drafts.add(this);
    else drafts.delete(this);
  }
}
