import type { Device } from '../../platform/device';

/** Messages go out together: so many, unless told otherwise, or after so many milliseconds. */
const defaultBatchSize = 3;
const maxDelayMs = 30_000;
/** A service that is away for long hears only of the latest. */
const maxWaiting = 200;

interface Waiting<Message> {
  readonly message: Message;
  readonly mayLeave: () => Promise<boolean>;
}

interface Parts<Message> {
  readonly batchSize?: number;
  readonly device: Pick<Device, 'isOnline'>;
  readonly send: (messages: readonly Message[]) => Promise<void>;
  readonly report: (error: unknown) => void;
}

/**
 * What an outside service is to hear. Whether it may is asked twice: when something happens, and when it is sent. So
 * nothing leaves that was still waiting when the shopper withdrew the consent.
 */
export class Outbox<Message> {
  private waiting: Waiting<Message>[] = [];
  /** Ends when all that has happened so far is among the waiting, or may not be. */
  private added: Promise<void> = Promise.resolve();
  private sending: Promise<void> = Promise.resolve();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private hasFailed = false;
  /** So many letters have no answer yet. */
  private pendingRequests = 0;

  constructor(private readonly parts: Parts<Message>) {}

  add(message: Message, mayLeave: () => Promise<boolean>): Promise<void> {
    const adding = this.addIfAllowed(message, mayLeave);
    this.added = this.added.then(() => adding).catch(() => {});
    return adding;
  }

  private async addIfAllowed(message: Message, mayLeave: () => Promise<boolean>): Promise<void> {
    if (!(await mayLeave())) return;
    this.waiting = [...this.waiting, { message, mayLeave }].slice(-maxWaiting);
    this.sendOrSchedule();
  }

  /** What comes while others are on their way goes out together. */
  private sendOrSchedule(): void {
    const { batchSize = defaultBatchSize } = this.parts;
    if (this.waiting.length >= batchSize && !this.hasFailed && this.pendingRequests === 0) void this.flush();
    else if (this.waiting.length > 0) this.timer ??= setTimeout(() => this.flush(), maxDelayMs);
  }

  /**
   * Sends what waits, whatever is still on its way: the app may be about to close. It never fails: what can't be sent
   * waits for the next time.
   */
  flush(): Promise<void> {
    const sending = this.added.then(() => this.send());
    this.sending = this.sending.then(() => sending);
    return this.sending;
  }

  private async send(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    const waiting = this.waiting;
    if (waiting.length === 0) return;
    this.waiting = [];
    this.pendingRequests++;
    await this.deliver(waiting);
    this.pendingRequests--;
    this.sendOrSchedule();
  }

  private async deliver(waiting: readonly Waiting<Message>[]): Promise<void> {
    const { device, send, report } = this.parts;
    const answers = await Promise.all(waiting.map(({ mayLeave }) => mayLeave().catch(() => false)));
    const allowed = waiting.filter((_, place) => answers[place]);
    if (allowed.length === 0) return;
    try {
      if (!device.isOnline()) throw new Error('The phone is offline.');
      await send(allowed.map(({ message }) => message));
      this.hasFailed = false;
    } catch (error) {
      // Once is enough: the report may itself be what can't be sent.
      if (device.isOnline() && !this.hasFailed) report(error);
      this.hasFailed = true;
      this.waiting = [...allowed, ...this.waiting].slice(-maxWaiting);
    }
  }
}
