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
  getMaxAmount,
  getMinAmount,
  nearestAllowedOrZero,
  parseTypedAmount,
} from './amountLimits';
import type { ListedProduct } from './listedProduct';
import type { Product } from './product';
import type { ProductList } from './productList';
import type { SharedAmount } from './sharedAmount';

/** What the document says of a picker at the moment. */
export interface PickerOptions extends AmountLimits, DocumentAmount {
  readonly identifier: string;
  /** Where else the product is told to the backend in the same way. */
  readonly sharedAmount?: SharedAmount | undefined;
  /** Where it says so. */
  readonly parameters: JsonMap;
}

export interface AmountChange {
  readonly amount: number;
  readonly previousAmount: number;
  readonly method: 'plus' | 'minus' | 'edit';
}

/** What the shopper sees, and can do. */
interface PickerView {
  readonly amount: number;
  /** What the backend has, as far as is known. */
  readonly confirmed: number;
  /** What the field shows. While it is being typed in, that may not be an amount yet. */
  readonly text: string;
  readonly isTyping: boolean;
  /** It is no longer as it came. */
  readonly isChanged: boolean;
  readonly canMinus: boolean;
  readonly canPlus: boolean;
}

export type PickerPage = Pick<NodeScope, 'outbox' | 'inputValues' | 'timeline' | 'states'>;

/** What a picker stands in. */
export interface PickerSurroundings {
  readonly product?: Product | undefined;
  readonly list?: ProductList | undefined;
}

/** The rules by which the shopper changes an amount. All pickers share them. */
export class AmountPicker implements PageInput {
  /** The shopper has changed the amount, or a limit has. */
  onChange: (change: AmountChange) => void = () => {};
  /** What every request of the page says of it, once the shopper has changed it. */
  sent: PageInput['sent'] = () => ({});
  /** That another request carries it along puts nothing into the cart. */
  readonly edit = undefined;
  isShown = false;

  private shared: Amount;
  /** The amount comes from the picker's own terms, and not from the product or the list around it. */
  private isOwn: boolean;
  private isChanged = false;
  private typed: string | undefined;
  /** The amount before the typing began. */
  private before = 0;
  private listed: ListedProduct | undefined;
  private leaveSharedAmount: (() => void) | undefined;
  private watched: { readonly listed: ListedProduct; readonly step: number; end(): void } | undefined;
  private shown: PickerView;
  private readonly listeners = new Listeners();

  constructor(
    private options: PickerOptions,
    private surroundings: PickerSurroundings,
    private readonly page: PickerPage,
  ) {
    const { product, list } = surroundings;
    const told = product?.readDocumentAmount(options);
    const shared = product?.amount ?? (product && !told ? list?.findAmount(options.identifier) : undefined);
    this.shared = shared ?? new Amount(page.timeline, told ?? options);
    this.isOwn = !shared && !told;
    this.shown = this.createView();
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly view = (): PickerView => this.shown;

  get amount(): Amount {
    return this.shared;
  }

  get hasShopperInput(): boolean {
    return this.isChanged || this.typed !== undefined || this.shared.edit !== undefined;
  }

  /** The picker is on screen and takes part in the product and the list around it. The result ends that. */
  mount(surroundings = this.surroundings): () => void {
    const { product, list } = surroundings;
    const { identifier } = this.options;
    const earlier = this.surroundings.product;
    this.surroundings = surroundings;
    let amount = product?.amount ?? this.shared;
    if (product && list && identifier !== '') {
      this.listed = list.registerPicker(identifier, product, amount);
      amount = this.listed.amount;
    } else if (this.isChanged) this.updateListUnlessInProduct(amount.shownQuantity);
    this.isOwn &&= amount === this.shared;
    this.shared = amount;
    const end = combineCleanups([
      product?.connectPicker(amount, () => this.options),
      amount.subscribe(() => this.updateView()),
    ]);
    product?.updateAmountAfterMoveFrom(earlier);
    this.isShown = true;
    if (amount.edit) this.page.states.restoreEntriesSetWith(amount.edit);
    this.page.inputValues.replaceUnmountedInputs(this);
    this.joinSharedAmount();
    this.updateView();
    return () => {
      this.isShown = false;
      this.leaveSharedAmount?.();
      end();
      this.listed = undefined;
      this.watchRoomForPlus();
    };
  }

  /**
   * The page's document describes the picker anew, or its state does. A new document also counts when it says once more
   * what the first one said: the backend has not taken what it was told since, or has been told otherwise. `resetToDocument`: it
   * speaks of something else now, even if the amount is the same.
   */
  update(options: PickerOptions, resetToDocument = false): void {
    const before = this.options;
    const isNewDocument = options.parameters !== before.parameters;
    const isNew = resetToDocument || options.amount !== before.amount || options.confirmed !== before.confirmed;
    this.options = options;
    if (this.isShown && options.sharedAmount !== before.sharedAmount) this.joinSharedAmount();
    if (isNewDocument && (isNew || this.isOwn)) this.shared.updateFromDocument(options.parameters, options, isNew);
    else if (isNew) this.shared.updateFromState(options);
    // What the backend has is taken as it is, even if it is more than can be chosen. Nor is anything lowered that the shopper
    // can't see any more: they may order on the next page.
    const isLower = this.shared.shownQuantity > getMaxAmount(options) && getMaxAmount(options) < getMaxAmount(before);
    if (isLower && !this.page.outbox.isLeft) this.setToNearestPossible(this.shared.shownQuantity, false);
    this.updateView();
  }

  readonly plus = (): void => {
    this.endTyping();
    if (this.shown.canPlus) this.changeAmount(amountAfterPlus(this.shared.shownQuantity, this.options), 'plus');
  };

  readonly minus = (): void => {
    this.endTyping();
    this.changeAmount(amountAfterMinus(this.shared.shownQuantity, this.options), 'minus');
  };

  /** The shopper takes an amount that is offered, or the most that is left. */
  setToNearestPossible(amount: number, isByShopper = true): void {
    this.typed = undefined;
    this.changeAmount(this.findNearestPossible(amount), 'edit', isByShopper);
  }

  /** What is typed counts at once when it is an amount. Less than the smallest one may be the beginning of more. */
  readonly handleTyping = (text: string): void => {
    if (this.typed === undefined) this.before = this.shared.shownQuantity;
    this.typed = text;
    const wanted = parseTypedAmount(text) ?? 0;
    if (wanted >= getMinAmount(this.options)) {
      const amount = this.findNearestPossible(wanted);
      if (amount !== wanted) this.typed = String(amount);
      this.changeAmount(amount, 'edit');
    }
    this.updateView();
  };

  /** The shopper has left the field, or pressed Enter. */
  readonly endTyping = (): void => {
    if (this.typed === undefined) return;
    const { shownQuantity } = this.shared;
    const wanted = parseTypedAmount(this.typed) ?? shownQuantity;
    this.typed = undefined;
    // Whoever only looked into an empty field still wants none. Nothing is raised that the shopper can't see any more.
    if (wanted !== shownQuantity && !this.page.outbox.isLeft)
      this.changeAmount(this.findNearestPossible(Math.max(wanted, this.options.start)), 'edit');
    this.updateView();
  };

  private joinSharedAmount(): void {
    this.leaveSharedAmount?.();
    this.leaveSharedAmount = this.options.sharedAmount?.addPicker(this, this.options.parameters);
  }

  private changeAmount(amount: number, method: AmountChange['method'], isByShopper = true): void {
    const previousAmount = this.shared.shownQuantity;
    this.isChanged ||= amount !== previousAmount;
    if (amount !== previousAmount) {
      this.updateListUnlessInProduct(amount);
      this.shared.setByShopper(amount);
    }
    this.updateView();
    if (amount === previousAmount) return;
    this.page.inputValues.readFrom(this);
    if (isByShopper) this.page.inputValues.noteUserInput(this.sent());
    this.onChange({ amount, previousAmount, method });
  }

  /** In a product the list has heard of the picker already. */
  private updateListUnlessInProduct(amount: number): void {
    const { product, list } = this.surroundings;
    const { identifier } = this.options;
    if (!product && identifier !== '') list?.changeWithoutProductProvider(identifier, this.shared, amount);
  }

  /** The amount that the shopper can have in place of a wanted one. */
  private findNearestPossible(wanted: number): number {
    const possible = nearestAllowedOrZero(wanted, this.options);
    const granted = this.listed ? this.listed.limitByPointsAndGroup(possible) : possible;
    if (granted === undefined) return this.typed === undefined ? this.shared.shownQuantity : this.before;
    return granted < this.options.start ? 0 : granted;
  }

  private updateView(): void {
    this.watchRoomForPlus();
    const shown = this.createView();
    if (deepEqual(shown, this.shown)) return;
    this.shown = shown;
    this.listeners.notify();
  }

  private createView(): PickerView {
    const { typed } = this;
    const { shownQuantity: amount, confirmedOrBeingAdded: confirmed } = this.shared;
    return {
      amount,
      confirmed,
      text: typed ?? String(amount),
      isTyping: typed !== undefined,
      isChanged: this.isChanged,
      canMinus: amount > 0,
      canPlus:
        amount + this.amountAddedByPlus <= getMaxAmount(this.options) &&
        (!this.listed || this.listed.canAdd(this.amountAddedByPlus)),
    };
  }

  /** So many more a plus brings. */
  private get amountAddedByPlus(): number {
    const { shownQuantity } = this.shared;
    return amountAfterPlus(shownQuantity, this.options) - shownQuantity;
  }

  /** What others take of the list's points and groups may leave no room for a plus. */
  private watchRoomForPlus(): void {
    const { listed, amountAddedByPlus } = this;
    if (listed === this.watched?.listed && amountAddedByPlus === this.watched?.step) return;
    this.watched?.end();
    this.watched = listed && {
      listed,
      step: amountAddedByPlus,
      end: listed.subscribeToCanAdd(amountAddedByPlus, () => this.updateView()),
    };
  }
}
