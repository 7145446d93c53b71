import type { Device } from '../../platform/device';

/** Messages are sent when this many are waiting, or after `maxDelayMs`. */
const defaultBatchSize = 3;
const maxDelayMs = 30_000;
/** The maximum number of messages to keep while a service is unavailable. If there are more, the oldest are dropped. */
const maxWaiting = 200;

interface Waiting<Message> {
  readonly message: Message;
  readonly maySend: () => Promise<boolean>;
}

interface Dependencies<Message> {
  readonly batchSize?: number;
  readonly device: Pick<Device, 'isOnline'>;
  readonly send: (messages: readonly Message[]) => Promise<void>;
  readonly report: (error: unknown) => void;
}

/**
 * A queue of messages for a third-party service. Consent is checked when a message is added, and again when it is sent.
 * If the shopper withdraws consent in between, the message is dropped.
 */
export class Outbox<Message> {
  private waiting: Waiting<Message>[] = [];
  /** Resolves when consent was checked for all messages that were added so far, and the allowed ones are queued. */
  private added: Promise<void> = Promise.resolve();
  private sending: Promise<void> = Promise.resolve();
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Whether the latest attempt to send something has failed, for example because the phone was offline. */
  private hasFailed = false;
  /** The number of requests that have no response yet. */
  private pendingRequests = 0;

  constructor(private readonly dependencies: Dependencies<Message>) {}

  add(message: Message, maySend: () => Promise<boolean>): Promise<void> {
    const adding = this.addIfAllowed(message, maySend);
    this.added = this.added.then(() => adding).catch(() => {});
    return adding;
  }

  private async addIfAllowed(message: Message, maySend: () => Promise<boolean>): Promise<void> {
    if (!(await maySend())) return;
    this.waiting = [...this.waiting, { message, maySend }].slice(-maxWaiting);
    this.sendFullBatchOrSchedule();
  }

  /**
   * Sends the messages if there are enough of them, or else schedules sending them later. Messages that are added while
   * a request is running are sent together after it.
   */
  private sendFullBatchOrSchedule(): void {
    const { batchSize = defaultBatchSize } = this.dependencies;
    if (this.waiting.length >= batchSize && !this.hasFailed && this.pendingRequests === 0)
      void this.sendAllowedAndDropOthersNow();
    else if (this.waiting.length > 0) this.timer ??= setTimeout(() => this.sendAllowedAndDropOthersNow(), maxDelayMs);
  }

  /**
   * Sends all waiting messages that are still allowed, and drops the others. Doesn't wait for the end of another
   * request, because the app may be about to close. Never rejects: messages that can't be sent stay in the queue.
   */
  sendAllowedAndDropOthersNow(): Promise<void> {
    const sending = this.added.then(() => this.sendAllowedAndDropOthers());
    this.sending = this.sending.then(() => sending);
    return this.sending;
  }

  /**
   * Sends the waiting messages that are still allowed, and drops the others. Messages that can't be sent return to the
   * queue, and the next attempt is scheduled.
   */
  private async sendAllowedAndDropOthers(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    const { waiting } = this;
    if (waiting.length === 0) return;
    // Messages that are added from now on wait for the next request.
    this.waiting = [];
    this.pendingRequests++;
    try {
      const allowed = await findAllowed(waiting);
      if (allowed.length > 0) await this.send(allowed);
    } finally {
      this.pendingRequests--;
      this.sendFullBatchOrSchedule();
    }
  }

  /** Sends messages with one request. If this fails, they return to the queue. */
  private async send(waiting: readonly Waiting<Message>[]): Promise<void> {
    const { device, send, report } = this.dependencies;
    if (!device.isOnline()) return this.recordFailureAndRequeue(waiting);
    try {
      await send(waiting.map(({ message }) => message));
      this.hasFailed = false;
    } catch (error) {
      const isFirstFailure = !this.hasFailed;
      this.recordFailureAndRequeue(waiting);
      // Only the first failure is reported, because the report itself may be a message that can't be sent.
      if (device.isOnline() && isFirstFailure) report(error);
    }
  }

  /** Puts unsent messages back at the front of the queue. If it gets too long, the oldest messages are dropped. */
  private recordFailureAndRequeue(unsent: readonly Waiting<Message>[]): void {
    this.hasFailed = true;
    this.waiting = [...unsent, ...this.waiting].slice(-maxWaiting);
  }
}

/** Returns the messages that may still be sent. Leaves out a message if its check fails. */
async function findAllowed<Message>(waiting: readonly Waiting<Message>[]): Promise<readonly Waiting<Message>[]> {
  const permissions = await Promise.all(waiting.map(({ maySend }) => maySend().catch(() => false)));
  return waiting.filter((_, index) => permissions[index]);
}
