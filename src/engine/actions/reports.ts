import type { ActionEvent } from './event';
import type { ActionResult } from './response';

/** What a component tells the backend. */
export interface Message {
  /** Runs the action. Its event takes `onCall` along. */
  run(onCall: ActionEvent['onCall']): void;
  /** The backend has it. */
  onArrived?(): void;
  /** The backend does not want it. */
  onRefused?(): void;
}

/**
 * What the components of a page have still to tell. Nothing that the shopper does next overtakes it: it is sent before
 * another action runs, and when the page or the app is left.
 */
export class Reports {
  /** Requests are numbered. What the page shows answers this one. */
  asOf = 0;
  /** The shopper is elsewhere. */
  isLeft = false;
  private readonly waiting = new Set<Report>();
  private isSending = false;

  leave(): void {
    this.isLeft = true;
    this.sendAll();
  }

  sendAll(): void {
    // What a report runs sends no other ones.
    if (!this.isSending) for (const report of [...this.waiting]) report.send();
  }

  wait(report: Report, isWaiting: boolean): void {
    if (isWaiting) this.waiting.add(report);
    else this.waiting.delete(report);
  }

  run(message: Message, onCall: ActionEvent['onCall']): void {
    const wasSending = this.isSending;
    this.isSending = true;
    message.run(onCall);
    this.isSending = wasSending;
  }
}

/**
 * One thing that the shopper may change several times in a row. Only the latest is told, after a pause, and never before
 * the one before it has its answer: on their way they could change places. What had no answer is told again together
 * with whatever the page sends next.
 */
export class Report {
  private next: Message | undefined;
  private onItsWay: Message | undefined;
  private openCalls = 0;
  private latestCall = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Its pause is over, but not the call before it. */
  private isDue = false;
  private isRepeated = false;

  constructor(private readonly reports: Reports) {}

  tell(message: Message, pause = 0): void {
    this.put(message);
    if (pause > 0 && !this.reports.isLeft) this.timer = setTimeout(() => this.send(), pause);
    else this.send();
  }

  send(): void {
    clearTimeout(this.timer);
    const message = this.next;
    this.isDue = message !== undefined;
    if (!message || this.openCalls > 0) return;
    this.put(undefined);
    this.onItsWay = message;
    this.reports.run(message, (order) => {
      this.latestCall = order;
      this.openCalls++;
      return (result) => this.end(message, result);
    });
  }

  /** Something else holds by now. */
  forget(): void {
    this.put(undefined);
    this.onItsWay = undefined;
  }

  /** The shopper has changed something that the backend has not been told. */
  get isNew(): boolean {
    return this.next !== undefined && !this.isRepeated;
  }

  /** What the page shows was written before the backend knew the latest. */
  get isAhead(): boolean {
    return this.isNew || this.reports.asOf < this.latestCall;
  }

  /** What the page shows is the answer to the latest. */
  get isAnswered(): boolean {
    return this.latestCall > 0 && this.reports.asOf === this.latestCall;
  }

  private put(message: Message | undefined, isRepeated = false): void {
    clearTimeout(this.timer);
    this.isDue = false;
    this.isRepeated = isRepeated;
    this.next = message;
    this.reports.wait(this, message !== undefined);
  }

  private end(message: Message, { failed, unanswered }: ActionResult): void {
    this.openCalls--;
    const isLatest = message === this.onItsWay && !this.next;
    if (!failed) message.onArrived?.();
    else if (isLatest && unanswered && !this.reports.isLeft) this.put(message, true);
    else if (isLatest) message.onRefused?.();
    if (this.isDue) this.send();
  }
}
