import type { ChangeCallbacks } from '../../engine/actions/actionEvent';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Timeline } from '../../engine/state/timeline';
import { isMap, type JsonMap } from '../../records/codecs';
import { formatWithoutQuotes } from '../../records/values';
import { Amount, mergeEditsAndCallbacks } from './amount';
import { isTrue, readWholeNumber } from './amountLimits';
import { ListedProduct } from './listedProduct';
import type { Product } from './product';
import { SharedLimit } from './sharedLimit';

/**
 * The state of the button that sends a list: the list can be sent ("enabled"), or sent again after a change ("update").
 * The list can't be sent if it is incomplete ("disabled") or hasn't changed since it was sent ("pressed").
 */
export type ListState = 'enabled' | 'update' | 'disabled' | 'pressed';

/** A group of products that has a minimum and a maximum for the sum of their amounts. */
interface Group {
  readonly identifiers: ReadonlySet<string>;
  readonly minQuantity: number;
  readonly limit: SharedLimit;
}

/** A request that sends the list. */
interface ListRequest {
  readonly products: readonly ListedProduct[];
  /** Whether the request sends a suggested amount that no earlier request has sent. */
  readonly hasSuggestion: boolean;
}

/**
 * The state of a "productsProvider": the amounts of its products, the points that the shopper can spend on them, and
 * groups of products with a common limit. A change only updates totals, so it is as fast with 1,000 products as with
 * ten.
 */
export class ProductList {
  /** The products by their identifiers. They are sent in the order in which they were added. */
  private readonly products = new Map<string, ListedProduct>();
  private readonly groups: readonly Group[];
  private readonly pointBudget: SharedLimit | undefined;
  /** The products whose amount is above 0. */
  private readonly selectedProducts = new Set<ListedProduct>();
  /** The products whose amount has changed since the list was sent. */
  private readonly changedProducts = new Set<ListedProduct>();
  /** All requests that have sent the list, except failed ones. */
  private readonly sentRequests = new Set<ListRequest>();
  /**
   * Whether the list contains a suggested amount that hasn't been sent yet. If so, the list's button offers to send the
   * list, and not to update it.
   */
  private hasSuggestion = false;
  private values: JsonMap;
  private readonly listeners = new Listeners();

  constructor(data: JsonMap, timeline = new Timeline()) {
    this.values = { points: 0, maxPoints: 0, ...data };
    const { productsQuantity, maxPoints, enablePoints, combinations } = data;
    this.pointBudget = isTrue(enablePoints) ? new SharedLimit(readWholeNumber(maxPoints) ?? 0) : undefined;
    this.groups = Array.isArray(combinations) ? combinations.map(parseGroup) : [];
    for (const [identifier, amount] of parseQuantities(productsQuantity))
      this.addProduct(identifier, new Amount(timeline, { amount, amountInCart: amount }));
  }

  /**
   * The values of the list, such as `points` (the points used so far) and `maxPoints`. Texts on the page can show them.
   */
  readonly current = (): JsonMap => this.values;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly state = (): ListState => {
    const isEmpty = this.selectedProducts.size === 0 && this.changedProducts.size === 0;
    const isBelowMinimum = this.groups.some(({ limit, minQuantity }) => limit.used < minQuantity);
    if (isEmpty || isBelowMinimum) return 'disabled';
    if (this.sentRequests.size === 0) return 'enabled';
    if (this.changedProducts.size === 0) return 'pressed';
    return this.hasSuggestion ? 'enabled' : 'update';
  };

  /** Returns the amount of a product, or undefined if the product isn't in the list yet. */
  findAmount(identifier: string): Amount | undefined {
    return this.products.get(identifier)?.amount;
  }

  private addProduct(identifier: string, amount: Amount): ListedProduct {
    const groupLimits = this.groups.filter(({ identifiers }) => identifiers.has(identifier)).map(({ limit }) => limit);
    const product = new ListedProduct(
      {
        pointBudget: this.pointBudget,
        groupLimits,
        onChange: (changed) => this.updateSelectedAndChangedProductsAndPoints(changed),
      },
      amount,
    );
    this.products.set(identifier, product);
    return product;
  }

  /**
   * Called when a picker inside a "productProvider" appears on the screen. Returns this list's entry for the product.
   * All pickers of a product show the amount of its first picker.
   */
  addOrUpdateFromFirstPicker(identifier: string, product: Product, pickerAmount: Amount): ListedProduct {
    const listedProduct = this.products.get(identifier) ?? this.addProduct(identifier, pickerAmount);
    this.setPointPriceAndGroupLimit(listedProduct, product);
    if (!listedProduct.hasPicker) {
      // The backend has already stored the amount that it sent in the document. Exception: if the document only
      // suggests the amount, nothing is stored yet.
      const quantityKnownToBackend = product.isAmountOnlySuggested ? 0 : pickerAmount.quantityBeingAddedOrLastConfirmed;
      listedProduct.adoptAmountOfFirstPicker(pickerAmount, quantityKnownToBackend);
      if (pickerAmount.shownQuantity > quantityKnownToBackend) this.hasSuggestion = true;
    }
    return listedProduct;
  }

  /**
   * Reads the product's group and its price in points from the product's document. Sets the group's limit and the price
   * on `listedProduct`.
   */
  setPointPriceAndGroupLimit(listedProduct: ListedProduct, product: Product): void {
    const { points, groupIndex } = product.current();
    listedProduct.enforcedLimit = this.findGroup(groupIndex)?.limit;
    listedProduct.setPriceAndUpdateUsedPoints(readWholeNumber(points) ?? 0);
  }

  private findGroup(groupIndex: unknown): Group | undefined {
    const index = readWholeNumber(groupIndex);
    return index === undefined ? undefined : this.groups[index];
  }

  /**
   * Called when the shopper has changed the amount of a picker that isn't inside a "productProvider". Adds the picker's
   * product to the list, or updates its amount there. `quantityKnownToBackend` is the quantity that the backend already
   * has, usually the quantity before the change.
   */
  addProductOrUpdateItsAmount(identifier: string, amount: Amount, quantityKnownToBackend: number): void {
    const listedProduct = this.products.get(identifier) ?? this.addProduct(identifier, amount);
    if (!listedProduct.hasPicker) listedProduct.adoptAmountOfFirstPicker(amount, quantityKnownToBackend);
    // Several pickers can show the same product, but the list stores only the amount of the first one. If the shopper
    // has used another picker, the amount of the first one must be updated, too.
    if (listedProduct.amount !== amount) listedProduct.amount.set(amount.shownQuantity);
  }

  /**
   * Called when the shopper sends the list. The button then shows at once that the list was sent. Returns the callbacks
   * for the response: if the request fails, the button offers to send the list again. The app doesn't repeat a failed
   * request by itself, because the shopper can tap the button again.
   */
  markAsSent(): ChangeCallbacks {
    const request: ListRequest = { products: [...this.products.values()], hasSuggestion: this.hasSuggestion };
    this.sentRequests.add(request);
    this.hasSuggestion = false;
    const productCallbacks = request.products.map((product) => product.showAsSentEverywhereAndCreateCallbacks());
    this.listeners.notify();
    const callbacks = mergeEditsAndCallbacks([
      ...productCallbacks,
      { onRefused: () => this.undoMarkAsSentIfLatest(request) },
    ]);
    return { ...callbacks, neverRetry: true };
  }

  /**
   * Called when a request that sent the list has failed. The button then offers to send the list again. Nothing changes
   * if a newer request has sent the list in the meantime, because that request contains all amounts.
   */
  private undoMarkAsSentIfLatest(failedRequest: ListRequest): void {
    const isLatest = failedRequest === [...this.sentRequests].at(-1);
    this.sentRequests.delete(failedRequest);
    if (!isLatest) return;
    this.hasSuggestion ||= failedRequest.hasSuggestion;
    for (const product of failedRequest.products) product.undoMarkAsSent();
    this.listeners.notify();
  }

  /** Returns the values for a request that sends the list. Products with the amount 0 are also included. */
  createRequestValues(): Readonly<Record<string, string>> {
    const { identifier, type } = this.values;
    const amounts = [...this.products].map(([name, { amount }]) => [name, String(amount.shownQuantity)] as const);
    return {
      identifier: formatWithoutQuotes(identifier),
      type: formatWithoutQuotes(type),
      itemIdentifiers: [...this.products.keys()].join(','),
      ...Object.fromEntries(amounts),
    };
  }

  /** Called when the amount of a product has changed, or when it was sent. */
  private updateSelectedAndChangedProductsAndPoints(product: ListedProduct): void {
    addOrRemove(this.selectedProducts, product, product.amount.shownQuantity > 0);
    addOrRemove(this.changedProducts, product, product.isQuantityUnknownToBackend);
    // `values` contains the used points, because texts on the page can show them.
    if (this.pointBudget && this.pointBudget.used !== this.values.points)
      this.values = { ...this.values, points: this.pointBudget.used };
    this.listeners.notify();
  }
}

function addOrRemove<T>(set: Set<T>, item: T, isIn: boolean): void {
  if (isIn) set.add(item);
  else set.delete(item);
}

/** Reads the initial quantity of each product in a list. A quantity that isn't a whole number counts as 0. */
function parseQuantities(quantities: unknown): (readonly [identifier: string, quantity: number])[] {
  const entries = Object.entries(isMap(quantities) ? quantities : {});
  return entries.map(([identifier, quantity]) => [identifier, readWholeNumber(quantity) ?? 0]);
}

/**
 * Reads an entry of the document's `combinations`. Products refer to a group by its position in this array. So an
 * invalid group keeps its position, but has no limits.
 */
function parseGroup(group: unknown): Group {
  const { products, minQuantity, maxQuantity } = isMap(group) ? group : {};
  const identifiers = Array.isArray(products) ? products.filter(isMap).map(({ id }) => String(id)) : [];
  const max = readWholeNumber(maxQuantity) ?? 0;
  return {
    identifiers: new Set(identifiers),
    minQuantity: readWholeNumber(minQuantity) ?? 0,
    // With a `maxQuantity` of 0 or less, there is no upper limit.
    limit: new SharedLimit(max > 0 ? max : undefined),
  };
}
