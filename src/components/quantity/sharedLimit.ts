import { type Listener, Listeners } from '../../engine/state/listeners';

/** A limit that several products share, such as the points of the shopper or the maximum amount of a group. */
export class SharedLimit {
  private usedQuantity = 0;
  private readonly listenersByQuantity = new Map<number, Listeners>();

  constructor(private readonly max = Number.POSITIVE_INFINITY) {}

  get used(): number {
    return this.usedQuantity;
  }

  get remaining(): number {
    return this.max - this.usedQuantity;
  }

  /**
   * Adds `difference` to the used quantity. Then notifies each listener whose quantity was within the remaining limit
   * and now isn't, or the other way round.
   */
  addToUsed(difference: number): void {
    const previouslyRemaining = this.remaining;
    this.usedQuantity += difference;
    // Listeners may subscribe again while they are notified, so the loop uses a copy.
    for (const [quantity, listeners] of [...this.listenersByQuantity]) {
      const hadRoom = quantity <= previouslyRemaining;
      const hasRoom = quantity <= this.remaining;
      if (hadRoom !== hasRoom) listeners.notify();
    }
  }

  /**
   * Calls the listener when the shopper can no longer add this quantity without exceeding the limit, and when they can
   * add it again.
   */
  subscribeToWhetherQuantityFits(quantity: number, listener: Listener): () => void {
    const listeners = this.listenersByQuantity.get(quantity) ?? new Listeners();
    this.listenersByQuantity.set(quantity, listeners);
    const unsubscribe = listeners.add(listener);
    return () => {
      unsubscribe();
      if (listeners.isEmpty) this.listenersByQuantity.delete(quantity);
    };
  }
}
