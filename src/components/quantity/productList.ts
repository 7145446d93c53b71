import type { ChangeCallbacks } from '../../engine/actions/actionEvent';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Timeline } from '../../engine/state/timeline';
import { isMap, type JsonMap } from '../../records/codecs';
import { formatAnyValue } from '../../records/values';
import { Amount, mergeCallbacksAndForbidRetry } from './amount';
import { toWholeNumber } from './amountLimits';
import { ListedProduct } from './listedProduct';
import type { Product } from './product';
import { SharedLimit } from './sharedLimit';

/**
 * The state of the button that sends a list: the list can be sent ("enabled"), or sent again after a change ("update").
 * It can't be sent if it is incomplete ("disabled") or hasn't changed since it was sent ("pressed").
 */
export type ListState = 'enabled' | 'update' | 'disabled' | 'pressed';

/** A group of products that has a minimum and a maximum for the sum of their amounts. */
interface Combination {
  readonly identifiers: ReadonlySet<string>;
  readonly minQuantity: number;
  readonly limit: SharedLimit;
}

/**
 * The state of a "productsProvider": the amounts of its products, the points that they share, and groups with common
 * limits. A change only updates totals, so it takes as long in a list of 1,000 products as in a short one.
 */
export class ProductList {
  /** The products by their identifiers. They are sent in the order in which they were added. */
  private readonly products = new Map<string, ListedProduct>();
  private readonly combinations: readonly Combination[];
  private readonly pointBudget: SharedLimit | undefined;
  /** The products whose amount is above 0. */
  private readonly selectedProducts = new Set<ListedProduct>();
  /** The products whose amount has changed since the list was sent. */
  private readonly changedProducts = new Set<ListedProduct>();
  private sendCount = 0;
  private wasSent = false;
  private wasAccepted = false;
  private hasSuggestion = false;
  private values: JsonMap;
  private readonly listeners = new Listeners();

  constructor(data: JsonMap, timeline = new Timeline()) {
    this.values = { points: 0, maxPoints: 0, ...data };
    const { productsQuantity, maxPoints, enablePoints, combinations } = data;
    if (String(enablePoints) === 'true') this.pointBudget = new SharedLimit(toWholeNumber(maxPoints) ?? 0);
    this.combinations = Array.isArray(combinations) ? combinations.map(parseCombination) : [];
    for (const [identifier, quantity] of Object.entries(isMap(productsQuantity) ? productsQuantity : {})) {
      const amount = toWholeNumber(quantity) ?? 0;
      this.addProduct(identifier, new Amount(timeline, { amount, confirmed: amount }));
    }
  }

  /** The values that texts can show. */
  readonly current = (): JsonMap => this.values;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly state = (): ListState => {
    const isEmpty = this.selectedProducts.size === 0 && this.changedProducts.size === 0;
    const isBelowMinimum = this.combinations.some(({ limit, minQuantity }) => limit.used < minQuantity);
    if (isEmpty || isBelowMinimum) return 'disabled';
    if (!this.wasSent) return 'enabled';
    if (this.changedProducts.size === 0) return 'pressed';
    return this.hasSuggestion ? 'enabled' : 'update';
  };

  /** Returns undefined if the product isn't in the list yet. */
  findAmount(identifier: string): Amount | undefined {
    return this.products.get(identifier)?.amount;
  }

  private addProduct(identifier: string, amount: Amount): ListedProduct {
    const groups = this.combinations.filter(({ identifiers }) => identifiers.has(identifier)).map(({ limit }) => limit);
    const product = new ListedProduct(
      { pointBudget: this.pointBudget, groups, onChange: (changed) => this.updateSelectedAndChangedProducts(changed) },
      amount,
    );
    this.products.set(identifier, product);
    return product;
  }

  /**
   * Called when a picker inside a "productProvider" appears on the screen. If the product is already in the list, the
   * picker shows its amount from the list.
   */
  registerPicker(identifier: string, product: Product, amount: Amount): ListedProduct {
    const listedProduct = this.products.get(identifier) ?? this.addProduct(identifier, amount);
    const { points, groupIndex } = product.current();
    const groupLimit = this.combinations[toWholeNumber(groupIndex) ?? -1]?.limit;
    listedProduct.setPointsAndGroup(toWholeNumber(points) ?? 0, groupLimit);
    if (!listedProduct.hasPicker) {
      const sentQuantity = product.isAmountOnlySuggested ? 0 : amount.confirmedQuantityOrBeingAdded;
      listedProduct.setAmountOfFirstPicker(amount, sentQuantity);
      if (amount.shownQuantity > sentQuantity) this.hasSuggestion = true;
    }
    return listedProduct;
  }

  /**
   * Called when the shopper changes a picker that isn't inside a "productProvider". This also adds its product to the
   * list.
   */
  changeFromPickerOutsideProvider(identifier: string, amount: Amount, quantity: number): void {
    const listedProduct = this.products.get(identifier) ?? this.addProduct(identifier, amount);
    if (!listedProduct.hasPicker) listedProduct.setAmountOfFirstPicker(amount, amount.shownQuantity);
    if (listedProduct.amount !== amount) listedProduct.amount.setWithNewEdit(quantity);
  }

  /** Called when the shopper sends the list. Returns the values for the request, and the callbacks for its response. */
  markAsSent(): { readonly values: Readonly<Record<string, string>>; readonly callbacks: ChangeCallbacks } {
    const values = this.createRequestValues();
    const numberOfThisRequest = ++this.sendCount;
    const hadSuggestion = this.hasSuggestion;
    const products = [...this.products.values()];
    this.wasSent = true;
    this.hasSuggestion = false;
    const productCallbacks = products.map((product) => product.markAsSentWithoutRollback());
    this.listeners.notify();
    const onAccepted = () => {
      this.wasAccepted = true;
    };
    const onRefused = () => {
      // If the list was sent again in the meantime, with all amounts, only the result of the newer request matters.
      if (numberOfThisRequest === this.sendCount) this.undoMarkAsSent(products, hadSuggestion);
    };
    return { values, callbacks: mergeCallbacksAndForbidRetry([...productCallbacks, { onAccepted, onRefused }]) };
  }

  private undoMarkAsSent(products: readonly ListedProduct[], hadSuggestion: boolean): void {
    this.wasSent = this.wasAccepted;
    this.hasSuggestion ||= hadSuggestion;
    for (const product of products) product.undoMarkAsSent();
    this.listeners.notify();
  }

  private createRequestValues(): Readonly<Record<string, string>> {
    const { identifier, type } = this.values;
    const amounts = [...this.products].map(([name, { amount }]) => [name, String(amount.shownQuantity)] as const);
    return {
      identifier: formatAnyValue(identifier),
      type: formatAnyValue(type),
      itemIdentifiers: [...this.products.keys()].join(','),
      ...Object.fromEntries(amounts),
    };
  }

  private updateSelectedAndChangedProducts(product: ListedProduct): void {
    addOrRemove(this.selectedProducts, product, product.amount.shownQuantity > 0);
    addOrRemove(this.changedProducts, product, product.hasUnsentChange);
    if (this.pointBudget && this.pointBudget.used !== this.values.points) {
      this.values = { ...this.values, points: this.pointBudget.used };
    }
    this.listeners.notify();
  }
}

function addOrRemove<T>(set: Set<T>, item: T, isIn: boolean): void {
  if (isIn) set.add(item);
  else set.delete(item);
}

/**
 * Products refer to a combination by its position in the array. So an invalid combination keeps its position, but has
 * no limits.
 */
function parseCombination(combination: unknown): Combination {
  const { products, minQuantity, maxQuantity } = isMap(combination) ? combination : {};
  const identifiers = Array.isArray(products) ? products.filter(isMap).map(({ id }) => String(id)) : [];
  const max = toWholeNumber(maxQuantity) ?? 0;
  return {
    identifiers: new Set(identifiers),
    minQuantity: toWholeNumber(minQuantity) ?? 0,
    // Without a number above 0 there is no upper limit.
    limit: new SharedLimit(max > 0 ? max : undefined),
  };
}
