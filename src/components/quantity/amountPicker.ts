import type { PageInput } from '../../engine/actions/requestValues';
import type { NodeScope } from '../../engine/nodes/nodeScope';
import { combineCleanups, type Listener, Listeners } from '../../engine/state/listeners';
import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import { Amount, type DocumentAmount } from './amount';
import {
  type AmountLimits,
  amountAfterMinus,
  amountAfterPlus,
  clampToLimitsOrZero,
  getMaxAmount,
  getMinAmount,
  parseTypedAmount,
} from './amountLimits';
import type { ListedProduct } from './listedProduct';
import type { Product } from './product';
import type { ProductList } from './productList';
import type { SharedAmount } from './sharedAmount';

/** The settings of a picker in the current document or state. */
export interface PickerOptions extends AmountLimits, DocumentAmount {
  readonly identifier: string;
  /** The latest amount of this product on all pages. Undefined if the picker has no action that sends the amount. */
  readonly sharedAmount?: SharedAmount | undefined;
  /** The parameters of the node. Each new document brings a new object, even if its values are the same. */
  readonly parameters: JsonMap;
}

export interface AmountChange {
  readonly amount: number;
  readonly previousAmount: number;
  readonly method: 'plus' | 'minus' | 'edit';
  /** Whether the app has changed the amount by itself, because its limit has become lower. */
  readonly isAutomatic: boolean;
}

/** What the picker shows, and what the shopper can do with it. */
interface PickerView {
  readonly amount: number;
  /** The amount that the backend has stored, as far as the app knows. */
  readonly confirmed: number;
  /** The text in the field. During typing, it can be an invalid amount. */
  readonly text: string;
  readonly isTyping: boolean;
  /** Whether the amount has changed since the picker was created. */
  readonly isChanged: boolean;
  readonly canMinus: boolean;
  readonly canPlus: boolean;
}

export type PickerPage = Pick<NodeScope, 'outbox' | 'inputValues' | 'timeline' | 'states'>;

/** The nearest "productProvider" and "productsProvider" around a picker. */
export interface PickerSurroundings {
  readonly product?: Product | undefined;
  readonly list?: ProductList | undefined;
}

/**
 * Lets shoppers change an amount within its limits. All components that show an amount between a plus and a minus
 * button use it.
 */
export class AmountPicker implements PageInput {
  /** Called when the shopper has changed the amount, or when a lower limit has reduced it. */
  onChange: (change: AmountChange) => void = () => {};
  /** Returns the values that each request of the page contains after the shopper has changed the amount. */
  sent: PageInput['sent'] = () => ({});
  /**
   * Always undefined. Requests of the page contain the amount, but the backend doesn't store it in the cart, so their
   * responses don't confirm it.
   */
  readonly edit = undefined;
  isShown = false;

  private currentAmount: Amount;
  /** Whether the amount comes from the picker's own parameters, and not from the product or the list around it. */
  private isAmountFromParameters: boolean;
  private isChanged = false;
  /** The text in the field while the shopper is typing, and the amount before they began. */
  private typing: { readonly text: string; readonly amountBefore: number } | undefined;
  private listedProduct: ListedProduct | undefined;
  private leaveSharedAmount: (() => void) | undefined;
  /** Observes whether the limits of the list allow another tap on plus. */
  private observedRoom:
    | { readonly listedProduct: ListedProduct; readonly amountAddedByPlus: number; stopObserving(): void }
    | undefined;
  private currentView: PickerView;
  private readonly listeners = new Listeners();

  constructor(
    private options: PickerOptions,
    private surroundings: PickerSurroundings,
    private readonly page: PickerPage,
  ) {
    const { product, list } = surroundings;
    // In this order, the amount comes from the other pickers of the product, the product's document, the list, or the
    // picker's own document.
    const documentAmount = product?.findAmountOverridingPicker(options, options.confirmed);
    const listAmount = product && !documentAmount ? list?.findAmount(options.identifier) : undefined;
    const existingAmount = product?.amountOfPickers ?? listAmount;
    this.currentAmount = existingAmount ?? new Amount(page.timeline, documentAmount ?? options);
    this.isAmountFromParameters = !existingAmount && !documentAmount;
    this.currentView = this.createView();
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly view = (): PickerView => this.currentView;

  get amount(): Amount {
    return this.currentAmount;
  }

  get wasTouchedByShopper(): boolean {
    return this.isChanged || this.typing !== undefined || this.currentAmount.editThatSetQuantity !== undefined;
  }

  /** Called when the picker appears on the screen. The returned function is called when it disappears. */
  mount(surroundings = this.surroundings): () => void {
    const disconnect = this.connectWith(surroundings);
    this.isShown = true;
    const edit = this.currentAmount.editThatSetQuantity;
    if (edit) this.page.states.restoreRemovedEntriesSetBy(edit);
    this.page.inputValues.registerShownInput(this);
    this.joinSharedAmount();
    this.updateView();
    return () => {
      this.isShown = false;
      this.leaveSharedAmount?.();
      disconnect();
    };
  }

  /** Connects the picker with the product and the list around it. The returned function disconnects it. */
  private connectWith(surroundings: PickerSurroundings): () => void {
    const { product } = surroundings;
    const previousProduct = this.surroundings.product;
    this.surroundings = surroundings;
    this.adoptSurroundingAmount();
    const disconnect = combineCleanups([
      product?.connectPicker(this.currentAmount, () => this.options),
      this.currentAmount.subscribe(() => this.updateView()),
    ]);
    product?.applyDocumentAmountIfPickerChangedProduct(previousProduct);
    return () => {
      disconnect();
      this.listedProduct = undefined;
      this.observeRoomForPlus();
    };
  }

  /**
   * Uses the amount that the product or the list around the picker already has, so that all pickers show the same one.
   */
  private adoptSurroundingAmount(): void {
    const { product, list } = this.surroundings;
    const { identifier } = this.options;
    const ownAmount = this.currentAmount;
    const productAmount = product?.amountOfPickers ?? ownAmount;
    const isInList = product && list && identifier !== '';
    this.listedProduct = isInList ? list.registerPicker(identifier, product, productAmount) : undefined;
    this.currentAmount = this.listedProduct?.amount ?? productAmount;
    if (this.currentAmount !== ownAmount) this.isAmountFromParameters = false;
    // The page may have a new list, which doesn't know the shopper's amount yet.
    if (this.isChanged) this.reportToListUnlessInsideProvider(this.currentAmount.shownQuantity);
  }

  /**
   * Applies new settings from a document or the page's state. A new document can also reset the amount if it contains
   * the same amount as the previous one, because the backend may have refused the shopper's change. Set
   * `resetToDocument` if the amount now counts something else, such as bottles of another crate.
   */
  update(options: PickerOptions, resetToDocument = false): void {
    const previous = this.options;
    this.options = options;
    if (this.isShown && options.sharedAmount !== previous.sharedAmount) this.joinSharedAmount();
    const hasNewAmount =
      resetToDocument || options.amount !== previous.amount || options.confirmed !== previous.confirmed;
    const isFromNewDocument = options.parameters !== previous.parameters;
    if (isFromNewDocument) this.updateAmountFromDocument(hasNewAmount);
    else if (hasNewAmount) this.currentAmount.updateFromStateUnlessPending(options);
    this.reduceAmountIfLimitIsLower(previous);
    this.updateView();
  }

  private updateAmountFromDocument(hasNewAmount: boolean): void {
    // The document of one picker doesn't reset the amount of a whole "productProvider" or list by repeating its own.
    if (!hasNewAmount && !this.isAmountFromParameters) return;
    this.currentAmount.updateFromDocument(this.options.parameters, this.options, hasNewAmount);
  }

  /**
   * Reduces the amount if its limit has become lower. An amount that was above the limit from the beginning stays,
   * because the cart may already contain it. After the shopper has left the page, nothing is reduced, because they
   * wouldn't notice it before they order.
   */
  private reduceAmountIfLimitIsLower(previousOptions: PickerOptions): void {
    const { shownQuantity } = this.currentAmount;
    const max = getMaxAmount(this.options);
    const isLimitLower = max < getMaxAmount(previousOptions);
    if (isLimitLower && shownQuantity > max && !this.page.outbox.isLeft)
      this.setToNearestAffordable(shownQuantity, true);
  }

  readonly plus = (): void => {
    this.endTyping();
    if (!this.currentView.canPlus) return;
    this.changeAmount(amountAfterPlus(this.currentAmount.shownQuantity, this.options), 'plus');
  };

  readonly minus = (): void => {
    this.endTyping();
    this.changeAmount(amountAfterMinus(this.currentAmount.shownQuantity, this.options), 'minus');
  };

  /** Selects this amount, or the nearest one that the limits of the picker and of the list allow. */
  setToNearestAffordable(amount: number, isAutomatic = false): void {
    this.typing = undefined;
    this.changeAmount(this.findNearestAffordableOrPrevious(amount), 'edit', isAutomatic);
  }

  /**
   * Selects a typed number at once if it is a possible amount. A number that is too small isn't selected yet, because
   * more digits may follow.
   */
  readonly handleTyping = (text: string): void => {
    const amountBefore = this.typing?.amountBefore ?? this.currentAmount.shownQuantity;
    this.typing = { text, amountBefore };
    const wanted = parseTypedAmount(text) ?? 0;
    if (wanted >= getMinAmount(this.options)) {
      const amount = this.findNearestAffordableOrPrevious(wanted);
      if (amount !== wanted) this.typing = { text: String(amount), amountBefore };
      this.changeAmount(amount, 'edit');
    }
    this.updateView();
  };

  /**
   * Called when the shopper leaves the field or presses Enter. A typed number that is too small becomes the smallest
   * amount.
   */
  readonly endTyping = (): void => {
    if (!this.typing) return;
    const { shownQuantity } = this.currentAmount;
    const wanted = parseTypedAmount(this.typing.text) ?? shownQuantity;
    this.typing = undefined;
    // An amount of 0 stays 0 if the shopper only taps into the field and leaves it. After they have left the page,
    // nothing is increased, because they wouldn't notice it.
    if (wanted !== shownQuantity && !this.page.outbox.isLeft) {
      this.changeAmount(this.findNearestAffordableOrPrevious(Math.max(wanted, this.options.start)), 'edit');
    }
    this.updateView();
  };

  private joinSharedAmount(): void {
    this.leaveSharedAmount?.();
    this.leaveSharedAmount = this.options.sharedAmount?.addPickerWithLatestAmount(this, this.options.parameters);
  }

  private changeAmount(amount: number, method: AmountChange['method'], isAutomatic = false): void {
    const previousAmount = this.currentAmount.shownQuantity;
    if (amount === previousAmount) {
      this.updateView();
      return;
    }
    this.isChanged = true;
    // The list is told first, because it compares the new amount with the current one.
    this.reportToListUnlessInsideProvider(amount);
    this.currentAmount.setWithNewEdit(amount);
    this.updateView();
    this.page.inputValues.readFrom(this);
    if (!isAutomatic) this.page.inputValues.noteUserInput(this.sent());
    this.onChange({ amount, previousAmount, method, isAutomatic });
  }

  /** Reports the new amount to the list. Inside a "productProvider", the list observes the amount already. */
  private reportToListUnlessInsideProvider(amount: number): void {
    const { product, list } = this.surroundings;
    const { identifier } = this.options;
    if (!product && identifier !== '') list?.changeFromPickerOutsideProvider(identifier, this.currentAmount, amount);
  }

  /** Returns the amount nearest to `wanted` that the limits of the picker and of the list allow. */
  private findNearestAffordableOrPrevious(wanted: number): number {
    const allowed = clampToLimitsOrZero(wanted, this.options);
    // If the group has no room for the amount, the previous one stays.
    if (this.listedProduct?.exceedsGroupLimit(allowed))
      return this.typing?.amountBefore ?? this.currentAmount.shownQuantity;
    const affordable = this.listedProduct?.reduceToAffordable(allowed) ?? allowed;
    return affordable < this.options.start ? 0 : affordable;
  }

  private updateView(): void {
    this.observeRoomForPlus();
    const view = this.createView();
    if (deepEqual(view, this.currentView)) return;
    this.currentView = view;
    this.listeners.notify();
  }

  private createView(): PickerView {
    const { typing, amountAddedByPlus, listedProduct } = this;
    const { shownQuantity: amount, confirmedQuantityOrBeingAdded: confirmed } = this.currentAmount;
    const isPlusWithinLimits = amount + amountAddedByPlus <= getMaxAmount(this.options);
    return {
      amount,
      confirmed,
      text: typing?.text ?? String(amount),
      isTyping: typing !== undefined,
      isChanged: this.isChanged,
      canMinus: amount > 0,
      canPlus: isPlusWithinLimits && (!listedProduct || listedProduct.canAdd(amountAddedByPlus)),
    };
  }

  /** How much a tap on plus adds. From 0 it can be more than 1, because there may be a smallest amount. */
  private get amountAddedByPlus(): number {
    const { shownQuantity } = this.currentAmount;
    return amountAfterPlus(shownQuantity, this.options) - shownQuantity;
  }

  /** Updates the plus button when other products use up the points or the group limit of the list. */
  private observeRoomForPlus(): void {
    const { listedProduct, amountAddedByPlus, observedRoom } = this;
    const isObserved =
      listedProduct === observedRoom?.listedProduct && amountAddedByPlus === observedRoom?.amountAddedByPlus;
    if (isObserved) return;
    observedRoom?.stopObserving();
    this.observedRoom = listedProduct && {
      listedProduct,
      amountAddedByPlus,
      stopObserving: listedProduct.subscribeToCanAdd(amountAddedByPlus, () => this.updateView()),
    };
  }
}
