import { combineCleanups } from '../../engine/state/listeners';
import { runWhenVisible } from '../../platform/runWhenVisible';
import { appText } from '../../platform/texts/appText';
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
   * A restarted app never gets the outcome of orders from its previous run. It finds them in the storage and reports
   * them as uncertain, so its messages concern these orders, too.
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
    this.messages.subscribe(this.readNoticeIfNew);
  }

  private readonly readNoticeIfNew = (): void => {
    const notice = this.messages.current();
    if (notice === this.shownNotice) return;
    this.shownNotice = notice;
    this.stopReading();
    if (notice) this.stopReading = this.scheduleShopperReadingAndExpiry(notice);
  };

  /**
   * Lets the simulated shopper read a notice, and hides it after its lifetime. Returns a function that cancels both
   * timers.
   */
  private scheduleShopperReadingAndExpiry(notice: Notice): () => void {
    // The orders are collected when the notice appears, because another order may fail with the same message before the
    // shopper has read this notice.
    const concernedOrders = [...this.shop.memory.orders.values()].filter(
      (order) => order.outcome !== undefined || this.ordersBeforeStart.includes(order),
    );
    return combineCleanups([
      runWhenVisible(() => this.recordReadNoticeAndShowNext(notice, concernedOrders), notice.readingTimeMs),
      runWhenVisible(() => this.messages.hide(notice), notice.lifetimeMs),
    ]);
  }

  private recordReadNoticeAndShowNext(notice: Notice, concernedOrders: readonly Order[]): void {
    const { memory } = this.shop;
    if (!this.client.isAlive) return;
    this.log.add(`  reads "${notice.message}"`);
    memory.unreadRefusals.clear();
    if (notice.message === appText('unsureMessage')) memory.markOrdersAndWrapAsUncertain(concernedOrders);
    this.messages.markReadAndShowNextIfAny(notice);
  }
}
