import { type Listener, Listeners } from '../../engine/state/listeners';
import type { Pool } from './pool';

/** What a list tells a product of it. */
interface Around {
  /** The points that all products share, where they are limited. */
  readonly budget: Pool | undefined;
  /** The groups that count the product. */
  readonly groups: readonly Pool[];
  follow(product: ListedProduct): void;
}

/** A product in a list. However often the list shows it, there is one amount of it. */
export class ListedProduct {
  private amount = 0;
  private known = 0;
  private points = 0;
  private isDescribed = false;
  private limit: Pool | undefined;
  private readonly listeners = new Listeners();

  constructor(private readonly list: Around) {}

  get quantity(): number {
    return this.amount;
  }

  /** What the backend has of it. A suggestion is still unknown there. */
  get knownQuantity(): number {
    return this.known;
  }

  set(quantity: number): void {
    const more = quantity - this.amount;
    if (more === 0) return;
    this.amount = quantity;
    for (const group of this.list.groups) group.take(more);
    this.list.budget?.take(more * this.points);
    this.list.follow(this);
    this.listeners.tell();
  }

  setKnown(quantity: number): void {
    this.known = quantity;
    this.list.follow(this);
    this.listeners.tell();
  }

  /** The document says an amount. */
  hear(quantity: number, known = quantity): void {
    this.set(quantity);
    this.setKnown(known);
  }

  /** What one of it costs in points, and the group that limits it. The result is true the first time. */
  describe(points: number, limit: Pool | undefined): boolean {
    const isFirst = !this.isDescribed;
    this.list.budget?.take((points - this.points) * this.amount);
    this.points = points;
    this.limit = limit;
    this.isDescribed = true;
    return isFirst;
  }

  /** How many of `wanted` there can be. Points pay for as many as they can; a group refuses what is too much. */
  grant(wanted: number): number | undefined {
    const more = wanted - this.amount;
    const { budget } = this.list;
    if (more > 0 && this.limit && more > this.limit.left) return undefined;
    if (!budget || this.points <= 0 || more * this.points <= budget.left) return wanted;
    return Math.max(0, this.amount + Math.floor(budget.left / this.points));
  }

  allows(more: number): boolean {
    return this.needs(more).every(([pool, need]) => need <= pool.left);
  }

  /** Tells of another amount, and when there is room for so many more or no longer. */
  subscribe(more: number, listener: Listener): () => void {
    const ends = this.needs(more).map(([pool, need]) => pool.subscribe(need, listener));
    ends.push(this.listeners.add(listener));
    return () => {
      for (const end of ends) end();
    };
  }

  private needs(more: number): (readonly [pool: Pool, need: number])[] {
    const { budget } = this.list;
    return [
      ...(this.limit ? [[this.limit, more] as const] : []),
      // Once the points are spent, there is nothing more, not even what costs none.
      ...(budget ? [[budget, Math.max(1, more * this.points)] as const] : []),
    ];
  }
}
