import { type Listener, Listeners } from '../../engine/state/listeners';

/** What products take from together: the points of a budget, the places of a group. */
export class Pool {
  private taken = 0;
  private readonly byNeed = new Map<number, Listeners>();

  constructor(private readonly size = Number.POSITIVE_INFINITY) {}

  get total(): number {
    return this.taken;
  }

  get left(): number {
    return this.size - this.taken;
  }

  /** Tells only those for whom it makes a difference: whose need is covered now and was not before, or the other way. */
  take(more: number): void {
    const before = this.left;
    this.taken += more;
    for (const [need, listeners] of this.byNeed) if (need <= before !== need <= this.left) listeners.notify();
  }

  subscribe(need: number, listener: Listener): () => void {
    const listeners = this.byNeed.get(need) ?? new Listeners();
    this.byNeed.set(need, listeners);
    const end = listeners.add(listener);
    return () => {
      end();
      if (listeners.isEmpty) this.byNeed.delete(need);
    };
  }
}
