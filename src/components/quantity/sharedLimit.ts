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

  /** Only notifies the listeners whose quantity had room before and has none now, or the other way round. */
  addUsed(more: number): void {
    const before = this.remaining;
    this.usedQuantity += more;
    for (const [need, listeners] of this.listenersByQuantity)
      if (need <= before !== need <= this.remaining) listeners.notify();
  }

  subscribeToHasRoomFor(quantity: number, listener: Listener): () => void {
    const listeners = this.listenersByQuantity.get(quantity) ?? new Listeners();
    this.listenersByQuantity.set(quantity, listeners);
    const end = listeners.add(listener);
    return () => {
      end();
      if (listeners.isEmpty) this.listenersByQuantity.delete(quantity);
    };
  }
}
