import type { ChangeCallbacks } from '../../engine/actions/event';
import { combineCleanups, type Listener } from '../../engine/state/listeners';
import type { Amount } from './amount';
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
  private points = 0;
  private limit: Pool | undefined;
  private isDescribed = false;
  /** How many the backend had when the list was last sent. A suggestion is still unknown there. */
  private sent: number;

  constructor(
    private readonly list: Around,
    private shared: Amount,
  ) {
    this.sent = shared.shown;
    this.begin(0);
  }

  get amount(): Amount {
    return this.shared;
  }

  get hasPicker(): boolean {
    return this.isDescribed;
  }

  get isChanged(): boolean {
    return this.shared.shown !== this.sent;
  }

  /**
   * A picker is on screen, and says what one costs in points, which group limits the product, and, if it is the first,
   * how many there are. The result is true for the first.
   */
  describe(points: number, limit: Pool | undefined, amount: Amount, sent: number): boolean {
    const isFirst = !this.isDescribed;
    this.isDescribed = true;
    this.limit = limit;
    this.list.budget?.take((points - this.points) * this.shared.shown);
    this.points = points;
    if (!isFirst) return false;
    const counted = this.shared.shown;
    this.shared = amount;
    this.sent = sent;
    this.begin(counted);
    return true;
  }

  /** The list is sent. What the shopper has chosen stays when it doesn't arrive, to be sent again. */
  send(): ChangeCallbacks {
    this.expect(this.shared.shown);
    return { ...this.shared.callbacks(), onRefused: undefined };
  }

  /** The latest list has not arrived. */
  takeBack(): void {
    this.expect(this.shared.known);
  }

  /** How many of `wanted` there can be. Points pay for as many as they can; a group refuses what is too much. */
  grant(wanted: number): number | undefined {
    const { shown } = this.shared;
    const { budget } = this.list;
    const more = wanted - shown;
    if (more > 0 && this.limit && more > this.limit.left) return undefined;
    if (!budget || this.points <= 0 || more * this.points <= budget.left) return wanted;
    return Math.max(0, shown + Math.floor(budget.left / this.points));
  }

  allows(more: number): boolean {
    return this.needs(more).every(([pool, need]) => need <= pool.left);
  }

  /** Tells when there is room for so many more, or no longer. */
  subscribe(more: number, listener: Listener): () => void {
    return combineCleanups(this.needs(more).map(([pool, need]) => pool.subscribe(need, listener)));
  }

  /** The backend is to have so many. */
  private expect(quantity: number): void {
    this.sent = quantity;
    this.list.follow(this);
  }

  private begin(counted: number): void {
    this.shared.countFor((more, isTold) => {
      if (isTold) this.sent = this.shared.known;
      this.count(more);
    });
    this.count(this.shared.shown - counted);
  }

  private count(more: number): void {
    for (const group of this.list.groups) group.take(more);
    this.list.budget?.take(more * this.points);
    this.list.follow(this);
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
