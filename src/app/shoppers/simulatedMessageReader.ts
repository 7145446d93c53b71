import { combineCleanups } from '../../engine/state/listeners';
import { runWhenVisible } from '../../platform/runWhenVisible';
import type { Messages, Notice } from '../../services/messages/messages';
import type { Order } from './shopperMemory';
import type { Client, SimulatedShop } from './simulatedShop';
import type { SimulationLog } from './simulationLog';

/**
 * Simulates a shopper who reads the app's messages. A message counts as read when it has been visible for long enough.
 */
export class SimulatedMessageReader {
  private shownNotice: Notice | undefined;
  private stopReading = () => {};
  /**
   * The orders from the previous run of the app. A restarted app never gets the outcome of these orders. Instead, it
   * shows a message that they may have reached the shop.
   */
  private readonly ordersBeforeStart: readonly Order[];

  constructor(
    private readonly messages: Messages,
    private readonly shop: SimulatedShop,
    private readonly client: Client,
    private readonly log: SimulationLog,
  ) {
    this.ordersBeforeStart = [...shop.memory.orders.values()];
  }

  startReadingNotices(): void {
    this.messages.subscribe(this.readLatestNotice);
  }

  private readonly readLatestNotice = (): void => {
    const notice = this.messages.current();
    if (notice === this.shownNotice) return;
    this.shownNotice = notice;
    this.stopReading();
    if (notice) this.stopReading = this.scheduleReadingAndExpiry(notice);
  };

  /**
   * Simulates that the shopper reads a notice. The notice also disappears after its lifetime, as in the real app.
   * Returns a function that cancels both timers.
   */
  private scheduleReadingAndExpiry(notice: Notice): () => void {
    // The notice can't be about an order that fails later, so the orders are collected before the timers start.
    const possibleOrders = [...this.shop.memory.orders.values()].filter(
      (order) => order.outcome !== undefined || this.ordersBeforeStart.includes(order),
    );
    return combineCleanups([
      runWhenVisible(() => this.recordReadingAndShowNextNotice(notice, possibleOrders), notice.readingTimeMs),
      runWhenVisible(() => this.messages.removeNotice(notice), notice.lifetimeMs),
    ]);
  }

  private recordReadingAndShowNextNotice(notice: Notice, possibleOrders: readonly Order[]): void {
    if (!this.client.isAlive) return;
    this.log.add('shopper', `reads "${notice.message}"`);
    this.shop.memory.recordReadMessage(notice.message, possibleOrders);
    this.messages.markReadAndShowNextIfAny(notice);
  }
}
