import type { ChangeCallbacks } from '../../engine/actions/actionEvent';
import { combineCleanups, type Listener } from '../../engine/state/listeners';
import type { Amount } from './amount';
import type { SharedLimit } from './sharedLimit';

/** What a product needs from the list that contains it. */
interface ListDependencies {
  /** The points that the shopper can spend on all products together. Undefined if the list has no limit for points. */
  readonly pointBudget: SharedLimit | undefined;
  /** The limits of all groups that contain this product. The product's quantity counts towards these limits. */
  readonly groupLimits: readonly SharedLimit[];
  onChange(product: ListedProduct): void;
}

/**
 * A product in the list of a "productsProvider". If several pickers in the list are for the same product, all of them
 * show the same amount.
 */
export class ListedProduct {
  private pointsEach = 0;
  /**
   * The maximum amount for all products of this product's group together. The product's document says which group this
   * is. Shoppers can't exceed the maximum.
   */
  enforcedLimit: SharedLimit | undefined;
  /**
   * Whether a picker for this product has been on the screen. Before that, the amount comes from the document that
   * contains the product list.
   */
  hasPicker = false;
  /**
   * The quantity that the backend has stored, according to the last document or the last request that sent the list. A
   * quantity that a document only suggests is ignored here, because it isn't stored yet.
   */
  private quantityKnownToBackend: number;

  constructor(
    private readonly list: ListDependencies,
    private currentAmount: Amount,
  ) {
    this.quantityKnownToBackend = currentAmount.shownQuantity;
    this.updateUsedLimitsWhenAmountChanges();
    this.updateUsedLimitsAndNotifyList(currentAmount.shownQuantity);
  }

  get amount(): Amount {
    return this.currentAmount;
  }

  get isQuantityUnknownToBackend(): boolean {
    return this.currentAmount.shownQuantity !== this.quantityKnownToBackend;
  }

  /** Sets the price of one piece in points. */
  setPriceAndUpdateUsedPoints(pointsEach: number): void {
    if (pointsEach === this.pointsEach) return;
    this.list.pointBudget?.addToUsed((pointsEach - this.pointsEach) * this.currentAmount.shownQuantity);
    this.pointsEach = pointsEach;
    this.list.onChange(this);
  }

  /** Called for the first picker of the product. All later pickers share the amount of the first one. */
  adoptAmountOfFirstPicker(pickerAmount: Amount, quantityKnownToBackend: number): void {
    const countedQuantity = this.currentAmount.shownQuantity;
    this.hasPicker = true;
    this.currentAmount = pickerAmount;
    this.quantityKnownToBackend = quantityKnownToBackend;
    this.updateUsedLimitsWhenAmountChanges();
    this.updateUsedLimitsAndNotifyList(pickerAmount.shownQuantity - countedQuantity);
  }

  /**
   * Called when the list is sent. If the request fails, the shopper's amount stays on the screen, so that the shopper
   * can send it again.
   */
  showAsSentEverywhereAndCreateCallbacks(): ChangeCallbacks {
    this.setQuantityKnownToBackend(this.currentAmount.shownQuantity);
    this.currentAmount.showEditedQuantityOnAllPages();
    return { ...this.currentAmount.createRequestCallbacks(), onRefused: undefined };
  }

  /** Called when the request that sends the list has failed. */
  undoMarkAsSent(): void {
    this.setQuantityKnownToBackend(this.currentAmount.quantityBeingAddedOrLastConfirmed);
  }

  isIncreaseAboveGroupLimit(wantedQuantity: number): boolean {
    const difference = wantedQuantity - this.currentAmount.shownQuantity;
    return this.enforcedLimit !== undefined && difference > 0 && difference > this.enforcedLimit.remaining;
  }

  /** Reduces a quantity to what the remaining points can pay for. */
  reduceToRemainingPoints(wantedQuantity: number): number {
    const { shownQuantity } = this.currentAmount;
    const { pointBudget } = this.list;
    if (!pointBudget || this.pointsEach <= 0) return wantedQuantity;
    const affordableDifference = Math.floor(pointBudget.remaining / this.pointsEach);
    return Math.max(0, Math.min(wantedQuantity, shownQuantity + affordableDifference));
  }

  canAddWithinSharedLimits(more: number): boolean {
    return this.limitsAffectedBy(more).every(([limit, need]) => need <= limit.remaining);
  }

  /** Calls the listener when the result of `canAddWithinSharedLimits(more)` changes. */
  subscribeToCanAdd(more: number, listener: Listener): () => void {
    return combineCleanups(
      this.limitsAffectedBy(more).map(([limit, need]) => limit.subscribeToWhetherQuantityFits(need, listener)),
    );
  }

  private setQuantityKnownToBackend(quantity: number): void {
    this.quantityKnownToBackend = quantity;
    this.list.onChange(this);
  }

  private updateUsedLimitsWhenAmountChanges(): void {
    this.currentAmount.setQuantityListener((difference, isKnownToBackend) => {
      if (isKnownToBackend) this.quantityKnownToBackend = this.currentAmount.quantityBeingAddedOrLastConfirmed;
      this.updateUsedLimitsAndNotifyList(difference);
    });
  }

  /** Called when the quantity has changed by `quantityDifference`. */
  private updateUsedLimitsAndNotifyList(quantityDifference: number): void {
    for (const limit of this.list.groupLimits) limit.addToUsed(quantityDifference);
    this.list.pointBudget?.addToUsed(quantityDifference * this.pointsEach);
    this.list.onChange(this);
  }

  /**
   * Returns the limits that matter when `more` pieces are added, each with the amount that these pieces would use up.
   */
  private limitsAffectedBy(more: number): (readonly [limit: SharedLimit, need: number])[] {
    const { pointBudget } = this.list;
    const limits: (readonly [limit: SharedLimit, need: number])[] = [];
    if (this.enforcedLimit) limits.push([this.enforcedLimit, more]);
    // When all points are used up, nothing can be added, not even a product that costs no points.
    if (pointBudget) limits.push([pointBudget, Math.max(1, more * this.pointsEach)]);
    return limits;
  }
}
