import type { ChangeCallbacks } from '../../engine/actions/actionEvent';
import { combineCleanups, type Listener } from '../../engine/state/listeners';
import type { Amount } from './amount';
import type { SharedLimit } from './sharedLimit';

/** What a list tells a product of it. */
interface ListDependencies {
  /** The points that all products share, where they are limited. */
  readonly pointBudget: SharedLimit | undefined;
  /** The groups that count the product. */
  readonly groups: readonly SharedLimit[];
  onChange(product: ListedProduct): void;
}

/** A product in a list. However often the list shows it, there is one amount of it. */
export class ListedProduct {
  private pointsEach = 0;
  private group: SharedLimit | undefined;
  private isDescribed = false;
  /** How many the backend had when the list was last sent. A suggestion is still unknown there. */
  private sentQuantity: number;

  constructor(
    private readonly list: ListDependencies,
    private shared: Amount,
  ) {
    this.sentQuantity = shared.shownQuantity;
    this.countChangesOfAmount(0);
  }

  get amount(): Amount {
    return this.shared;
  }

  get hasPicker(): boolean {
    return this.isDescribed;
  }

  get hasUnsentChange(): boolean {
    return this.shared.shownQuantity !== this.sentQuantity;
  }

  /**
   * A picker is on screen, and says what one costs in points, which group limits the product, and, if it is the first,
   * how many there are. The result is true for the first.
   */
  addPickerAndCheckIfFirst(
    pointsEach: number,
    group: SharedLimit | undefined,
    amount: Amount,
    sentQuantity: number,
  ): boolean {
    const isFirst = !this.isDescribed;
    this.isDescribed = true;
    this.group = group;
    this.list.pointBudget?.addUsed((pointsEach - this.pointsEach) * this.shared.shownQuantity);
    this.pointsEach = pointsEach;
    if (!isFirst) return false;
    const counted = this.shared.shownQuantity;
    this.shared = amount;
    this.sentQuantity = sentQuantity;
    this.countChangesOfAmount(counted);
    return true;
  }

  /** The list is sent. What the shopper has chosen stays when it doesn't arrive, to be sent again. */
  markAsSent(): ChangeCallbacks {
    this.setSentQuantity(this.shared.shownQuantity);
    return { ...this.shared.callbacks(), onRefused: undefined };
  }

  /** The latest list has not arrived. */
  undoMarkAsSent(): void {
    this.setSentQuantity(this.shared.confirmedOrBeingAdded);
  }

  /** How many of `wanted` there can be. Points pay for as many as they can; a group refuses what is too much. */
  limitByPointsAndGroup(wanted: number): number | undefined {
    const { shownQuantity } = this.shared;
    const { pointBudget } = this.list;
    const more = wanted - shownQuantity;
    if (more > 0 && this.group && more > this.group.remaining) return undefined;
    if (!pointBudget || this.pointsEach <= 0 || more * this.pointsEach <= pointBudget.remaining) return wanted;
    return Math.max(0, shownQuantity + Math.floor(pointBudget.remaining / this.pointsEach));
  }

  canAdd(more: number): boolean {
    return this.limitsAffectedBy(more).every(([limit, need]) => need <= limit.remaining);
  }

  /** Tells when there is room for so many more, or no longer. */
  subscribeToCanAdd(more: number, listener: Listener): () => void {
    return combineCleanups(
      this.limitsAffectedBy(more).map(([limit, need]) => limit.subscribeToHasRoomFor(need, listener)),
    );
  }

  /** The backend is to have so many. */
  private setSentQuantity(quantity: number): void {
    this.sentQuantity = quantity;
    this.list.onChange(this);
  }

  private countChangesOfAmount(alreadyCounted: number): void {
    this.shared.setQuantityListener((more, isTold) => {
      if (isTold) this.sentQuantity = this.shared.confirmedOrBeingAdded;
      this.addToTotals(more);
    });
    this.addToTotals(this.shared.shownQuantity - alreadyCounted);
  }

  private addToTotals(more: number): void {
    for (const group of this.list.groups) group.addUsed(more);
    this.list.pointBudget?.addUsed(more * this.pointsEach);
    this.list.onChange(this);
  }

  private limitsAffectedBy(more: number): (readonly [limit: SharedLimit, need: number])[] {
    const { pointBudget } = this.list;
    return [
      ...(this.group ? [[this.group, more] as const] : []),
      // Once the points are spent, there is nothing more, not even what costs none.
      ...(pointBudget ? [[pointBudget, Math.max(1, more * this.pointsEach)] as const] : []),
    ];
  }
}
