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
  clampPositiveToLimitsOrZero,
  getMaxAmount,
  getMinAmount,
  parseTypedAmount,
} from './amountLimits';
import type { ListedProduct } from './listedProduct';
import type { Product } from './product';
import type { ProductList } from './productList';
import type { SharedAmount } from './sharedAmount';

/** The current settings of a picker, from the document or from the page's state. */
export interface PickerOptions extends AmountLimits, DocumentAmount {
  /** The id of the product. Missing or empty if the picker doesn't belong to a product. */
  readonly identifier?: string;
  /** The amount that all pages show for this product. Undefined if the picker has no action that sends the amount. */
  readonly sharedAmount?: SharedAmount | undefined;
  /** The parameters of the node. This is a new object for every document, even if no parameter has changed. */
  readonly parameters: JsonMap;
  /** Any text. If this text changes, the picker shows the amount from the document again. */
  readonly resetKey?: string;
}

export interface AmountChange {
  readonly amount: number;
  readonly previousAmount: number;
  /** How the shopper has changed the amount, or "limit" if the app has reduced it because the maximum has dropped. */
  readonly method: 'plus' | 'minus' | 'edit' | 'limit';
}

/** What the picker shows, and what the shopper can do with it. */
interface PickerViewState {
  readonly amount: number;
  /** The amount that the backend has stored, or that a running request is adding to the cart. */
  readonly amountInCart: number;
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
 * Lets shoppers change an amount within its limits. Every component that shows an amount between a plus and a minus
 * button uses this class.
 */
export class AmountPicker implements PageInput {
  /** Called when the shopper has changed the amount, or when it was reduced because the maximum has dropped. */
  onChange: (change: AmountChange) => void = () => {};
  /**
   * Returns the values that the picker adds to the page's requests. The model that uses the picker replaces this
   * function.
   */
  sent: PageInput['sent'] = () => ({});
  /**
   * Always undefined. Only values that the backend confirms need an edit. The backend doesn't confirm this amount: the
   * page's requests contain the amount, but don't put it into the cart.
   */
  readonly edit = undefined;
  isShown = false;

  private currentAmount: Amount;
  /**
   * The amount that was created from the picker's own parameters. Undefined if the product or the list around the
   * picker had an amount already.
   */
  private readonly amountFromParameters: Amount | undefined;
  private isChanged = false;
  /** The text in the field while the shopper is typing, and the amount before they began. */
  private typing: { readonly text: string; readonly amountBefore: number } | undefined;
  private listedProduct: ListedProduct | undefined;
  private leaveSharedAmount: (() => void) | undefined;
  private stopObservingLimits: (() => void) | undefined;
  private currentView: PickerViewState;
  private readonly listeners = new Listeners();

  constructor(
    private options: PickerOptions,
    private surroundings: PickerSurroundings,
    private readonly page: PickerPage,
  ) {
    const amountOfSurroundings = this.findAmountInProductOrList();
    this.currentAmount = amountOfSurroundings ?? new Amount(page.timeline, options);
    this.amountFromParameters = amountOfSurroundings ? undefined : this.currentAmount;
    this.currentView = this.createViewState();
  }

  /**
   * Returns the amount that the other pickers of the product show. If there are none, returns the amount in the
   * product's document, or else the amount in the list.
   */
  private findAmountInProductOrList(): Amount | undefined {
    const { options } = this;
    const { product, list } = this.surroundings;
    if (!product) return undefined;
    if (product.amountOfPickers) return product.amountOfPickers;
    const documentAmount = product.readDocumentAmountPreferringMatchingPicker(options, options.amountInCart);
    if (documentAmount) return new Amount(this.page.timeline, documentAmount);
    return options.identifier ? list?.findAmount(options.identifier) : undefined;
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly view = (): PickerViewState => this.currentView;

  get amount(): Amount {
    return this.currentAmount;
  }

  /** Whether the picker shows what the shopper has entered, here or in another picker of the same product. */
  get isTouched(): boolean {
    return this.isChanged || this.typing !== undefined || this.currentAmount.editThatSetShownQuantity !== undefined;
  }

  /**
   * Called when the picker appears on the screen. Shows the latest amount that the shopper has selected for the product
   * on any page. The returned function is called when the picker disappears.
   */
  mountWithLatestAmount(surroundings = this.surroundings): () => void {
    const disconnect = this.connectWithProductAndList(surroundings);
    this.isShown = true;
    // The shopper's edit may also have set entries of the page's state. If these entries were removed in the meantime,
    // restore them.
    const edit = this.currentAmount.editThatSetShownQuantity;
    if (edit) this.page.states.restoreRemovedEntriesUnlessChangedSince(edit);
    this.page.inputValues.linkIfNewerOrOthersHidden(this);
    this.joinSharedAmount();
    this.updateViewStateAndNotify();
    return () => {
      this.isShown = false;
      this.leaveSharedAmount?.();
      disconnect();
    };
  }

  /**
   * Connects the picker to the product and the list that contain the picker. Returns a function that disconnects the
   * picker.
   */
  private connectWithProductAndList(surroundings: PickerSurroundings): () => void {
    const { product, list } = surroundings;
    const { identifier } = this.options;
    const previousProduct = this.surroundings.product;
    this.surroundings = surroundings;
    // All pickers inside a "productProvider" share the amount of the first picker.
    const productAmount = product?.amountOfPickers ?? this.currentAmount;
    this.listedProduct =
      product && identifier ? list?.addOrUpdateFromFirstPicker(identifier, product, productAmount) : undefined;
    // In a list, all pickers for the same product share one amount, even if they are in different "productProvider"s.
    this.currentAmount = this.listedProduct?.amount ?? productAmount;
    // If the page has a new product list, this list doesn't contain the shopper's amount yet.
    if (this.isChanged) this.storeAmountInProductList(this.currentAmount.shownQuantity);
    const disconnect = combineCleanups([
      product?.connectPicker(this.currentAmount, () => this.options),
      product?.subscribe(() => this.updatePointsAndGroupLimit(product)),
      this.currentAmount.subscribe(() => this.updateViewStateAndNotify()),
    ]);
    // A new "productProvider" may come from a newer document, with another amount.
    if (product !== previousProduct) product?.updateSharedAmountFromDocument(previousProduct?.documentQuantity);
    return () => {
      disconnect();
      this.listedProduct = undefined;
      // `listedProduct` is undefined now, so this call stops observing the old limits and observes no new ones.
      this.observeLimitsForPlus();
    };
  }

  /**
   * Called when the values of the product have changed. A new price in points changes how many pieces the shopper can
   * afford.
   */
  private updatePointsAndGroupLimit(product: Product): void {
    // Points and groups only exist in a list.
    if (!this.listedProduct) return;
    this.surroundings.list?.setPointPriceAndGroupLimit(this.listedProduct, product);
    this.updateViewStateAndNotify();
  }

  /** Called when there is a new document, or when an action has changed the page's state. */
  update(options: PickerOptions): void {
    const previous = this.options;
    this.options = options;
    if (this.isShown && options.sharedAmount !== previous.sharedAmount) this.joinSharedAmount();
    const isNewAmount = (['amount', 'amountInCart', 'resetKey'] as const).some(
      (name) => options[name] !== previous[name],
    );
    // Each document creates a new `parameters` object, so a different object means that there is a new document.
    const isNewDocument = options.parameters !== previous.parameters;
    if (isNewDocument) this.applyDocument(isNewAmount);
    else if (isNewAmount) this.updateFromStateUnlessEditUnsent();
    // Reduce the amount only if the maximum has dropped. An amount that was too high from the beginning is kept,
    // because the cart may already contain it.
    const isMaxLower = getMaxAmount(options) < getMaxAmount(previous);
    if (isMaxLower) this.reduceToMax();
    this.updateViewStateAndNotify();
  }

  /** Applies the amount from a new document, unless the shopper has changed the amount in the meantime. */
  private applyDocument(isNewAmount: boolean): void {
    const { options, currentAmount } = this;
    // If a new document repeats the old amount, the backend may have refused the shopper's change. Only an amount from
    // the picker's own parameters can show such a refusal, not one from a "productProvider" or a list.
    const mayUndoChange = currentAmount === this.amountFromParameters;
    if (isNewAmount || mayUndoChange)
      currentAmount.takeNewerAmountAndBlockOutdatedOrders(options.parameters, options, isNewAmount);
  }

  /**
   * Applies the amount from the page's state, unless the shopper's latest edit still has to be sent. Example: the
   * shopper taps "+" twice. The response to the first tap sets the state to 1, although the shopper already sees 2.
   */
  private updateFromStateUnlessEditUnsent(): void {
    if (!this.currentAmount.hasPostponedEdit) this.currentAmount.updateFromPageState(this.options);
  }

  /**
   * Called when the maximum has become lower. After the shopper has left the page, the amount isn't reduced, because
   * they wouldn't notice the change before they order.
   */
  private reduceToMax(): void {
    const { shownQuantity } = this.currentAmount;
    if (shownQuantity > getMaxAmount(this.options) && !this.page.outbox.isLeft)
      this.changeAmountWithinLimitsAndSend(shownQuantity, 'limit');
  }

  readonly plus = (): void => {
    this.endTyping();
    if (!this.currentView.canPlus) return;
    this.changeAmountAndRunAction(amountAfterPlus(this.currentAmount.shownQuantity, this.options), 'plus');
  };

  readonly minus = (): void => {
    this.endTyping();
    this.changeAmountAndRunAction(amountAfterMinus(this.currentAmount.shownQuantity, this.options), 'minus');
  };

  /** Selects this amount, or the nearest one that the limits of the picker and of the list allow. */
  changeAmountWithinLimitsAndSend(wantedAmount: number, method: 'edit' | 'limit' = 'edit'): void {
    this.typing = undefined;
    this.changeAmountAndRunAction(this.findAllowedAmount(wantedAmount), method);
    this.updateViewStateAndNotify();
  }

  /**
   * Called on each change of the text in the field. Selects the typed number at once. A number that is too small isn't
   * selected yet, because more digits may follow.
   */
  readonly enterText = (text: string): void => {
    const amountBefore = this.typing?.amountBefore ?? this.currentAmount.shownQuantity;
    this.typing = { text, amountBefore };
    const wanted = parseTypedAmount(text) ?? 0;
    if (wanted >= getMinAmount(this.options)) {
      const amount = this.findAllowedAmount(wanted);
      if (amount !== wanted) this.typing = { text: String(amount), amountBefore };
      this.changeAmountAndRunAction(amount, 'edit');
    }
    this.updateViewStateAndNotify();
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
    // Keep the amount if the shopper hasn't typed a different number. Otherwise, a 0 that the shopper hasn't touched
    // would be raised to the minimum.
    const hasTypedOtherNumber = wanted !== shownQuantity;
    // After the shopper has left the page, the amount isn't changed, because the shopper wouldn't notice the change.
    if (hasTypedOtherNumber && !this.page.outbox.isLeft) {
      const wantedOrMin = Math.max(wanted, this.options.start);
      this.changeAmountAndRunAction(this.findAllowedAmount(wantedOrMin), 'edit');
    }
    this.updateViewStateAndNotify();
  };

  private joinSharedAmount(): void {
    this.leaveSharedAmount?.();
    this.leaveSharedAmount = this.options.sharedAmount?.addPickerWithLatestAmount(this, this.options.parameters);
  }

  /**
   * Changes the amount that the picker shows. The picker's action sends the new amount, and so does every later request
   * of the page.
   */
  private changeAmountAndRunAction(amount: number, method: AmountChange['method']): void {
    const previousAmount = this.currentAmount.shownQuantity;
    if (amount === previousAmount) return;
    this.isChanged = true;
    this.currentAmount.set(amount);
    // The list stores which amount the backend knows. The backend doesn't know the new amount yet, so pass the previous
    // one.
    this.storeAmountInProductList(previousAmount);
    this.page.inputValues.linkInput(this);
    // An amount that the app has reduced by itself doesn't count as the shopper's input.
    if (method !== 'limit') this.page.inputValues.rememberUserInput(this.sent());
    // Run the picker's action last: its request contains all values of the page, which must already include the new
    // amount.
    this.onChange({ amount, previousAmount, method });
  }

  /** Stores the amount in the product list that contains this picker. */
  private storeAmountInProductList(quantityKnownToBackend: number): void {
    const { product, list } = this.surroundings;
    const { identifier } = this.options;
    // Inside a "productProvider", the list already observes the picker's amount, so the amount isn't set here.
    if (product || !identifier) return;
    list?.addProductOrUpdateItsAmount(identifier, this.currentAmount, quantityKnownToBackend);
  }

  /**
   * Returns the allowed amount that is closest to `wanted`, according to the limits of the picker and of the product
   * list.
   */
  private findAllowedAmount(wanted: number): number {
    const allowed = clampPositiveToLimitsOrZero(wanted, this.options);
    // If the amount exceeds the limit of the product's group, the previous amount stays.
    if (this.listedProduct?.isIncreaseAboveGroupLimit(allowed))
      return this.typing?.amountBefore ?? this.currentAmount.shownQuantity;
    // If the remaining points don't even pay for the minimum amount, nothing is selected.
    const affordable = this.listedProduct?.reduceToRemainingPoints(allowed) ?? allowed;
    return affordable < this.options.start ? 0 : affordable;
  }

  private updateViewStateAndNotify(): void {
    this.observeLimitsForPlus();
    const view = this.createViewState();
    if (deepEqual(view, this.currentView)) return;
    this.currentView = view;
    this.listeners.notify();
  }

  private createViewState(): PickerViewState {
    const { typing } = this;
    const { shownQuantity: amount, quantityBeingAddedOrLastConfirmed: amountInCart } = this.currentAmount;
    return {
      amount,
      amountInCart,
      text: typing?.text ?? String(amount),
      isTyping: typing !== undefined,
      isChanged: this.isChanged,
      canMinus: amount > 0,
      canPlus: this.isPlusAllowed,
    };
  }

  /** Whether the limits of the picker and of the list allow a tap on the plus button. */
  private get isPlusAllowed(): boolean {
    const { amountAddedByPlus, listedProduct } = this;
    if (this.currentAmount.shownQuantity + amountAddedByPlus > getMaxAmount(this.options)) return false;
    return !listedProduct || listedProduct.canAddWithinSharedLimits(amountAddedByPlus);
  }

  /** How much a tap on the plus button adds: 1, or the minimum amount if the amount is still 0. */
  private get amountAddedByPlus(): number {
    const { shownQuantity } = this.currentAmount;
    return amountAfterPlus(shownQuantity, this.options) - shownQuantity;
  }

  /**
   * Keeps the plus button up to date. Other products in the list can use up the shared points, or reach the limit of
   * their group.
   */
  private observeLimitsForPlus(): void {
    this.stopObservingLimits?.();
    this.stopObservingLimits = this.listedProduct?.subscribeToCanAdd(this.amountAddedByPlus, () =>
      this.updateViewStateAndNotify(),
    );
  }
}
