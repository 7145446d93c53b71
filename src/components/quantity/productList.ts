import type { ChangeCallbacks } from '../../engine/actions/actionEvent';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Timeline } from '../../engine/state/timeline';
import { isMap, type JsonMap } from '../../records/codecs';
import { toPlainText } from '../../records/values';
import { Amount, mergeCallbacksWithoutRetry } from './amount';
import { toWholeNumber } from './amountLimits';
import { ListedProduct } from './listedProduct';
import type { Product } from './product';
import { SharedLimit } from './sharedLimit';

/**
 * What a shopper can do with a list: send it, send it again after a change, or nothing, because it is not complete or
 * has been sent as it is.
 */
export type ListState = 'enabled' | 'update' | 'disabled' | 'pressed';

/** The products have to be so many together, or must not be more. */
interface Combination {
  readonly identifiers: ReadonlySet<string>;
  readonly minQuantity: number;
  readonly limit: SharedLimit;
}

/**
 * What a "productsProvider" holds: the amounts of its products, the points that they share, and combinations of them with
 * limits of their own. A change costs the same, however long the list is.
 */
export class ProductList {
  /** In the order in which they came. */
  private readonly products = new Map<string, ListedProduct>();
  private readonly combinations: readonly Combination[];
  private readonly budget: SharedLimit | undefined;
  /** Those of which the shopper wants some, and those of which the backend knows another amount. */
  private readonly chosen = new Set<ListedProduct>();
  private readonly changed = new Set<ListedProduct>();
  private sendings = 0;
  private wasSent = false;
  private hasArrived = false;
  private hasSuggestion = false;
  private values: JsonMap;
  private readonly listeners = new Listeners();

  constructor(data: JsonMap, timeline = new Timeline()) {
    this.values = { points: 0, maxPoints: 0, ...data };
    const { productsQuantity, maxPoints, enablePoints, combinations } = data;
    if (String(enablePoints) === 'true') this.budget = new SharedLimit(toWholeNumber(maxPoints) ?? 0);
    this.combinations = Array.isArray(combinations) ? combinations.map(parseCombination) : [];
    for (const [identifier, quantity] of Object.entries(isMap(productsQuantity) ? productsQuantity : {})) {
      const amount = toWholeNumber(quantity) ?? 0;
      this.addProduct(identifier, new Amount(timeline, { amount, confirmed: amount }));
    }
  }

  /** What texts show of it. */
  readonly current = (): JsonMap => this.values;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly state = (): ListState => {
    const isEmpty = this.chosen.size === 0 && this.changed.size === 0;
    if (isEmpty || this.combinations.some(({ limit, minQuantity }) => limit.used < minQuantity)) return 'disabled';
    if (!this.wasSent) return 'enabled';
    if (this.changed.size === 0) return 'pressed';
    return this.hasSuggestion ? 'enabled' : 'update';
  };

  /** None for a product that has not been named yet. */
  findAmount(identifier: string): Amount | undefined {
    return this.products.get(identifier)?.amount;
  }

  private addProduct(identifier: string, amount: Amount): ListedProduct {
    const groups = this.combinations.filter(({ identifiers }) => identifiers.has(identifier)).map(({ limit }) => limit);
    const product = new ListedProduct(
      { pointBudget: this.budget, groups, onChange: (changed) => this.updateTotals(changed) },
      amount,
    );
    this.products.set(identifier, product);
    return product;
  }

  /** A picker has come on screen. What the shopper has chosen elsewhere in the list holds for it, too. */
  registerPicker(identifier: string, product: Product, amount: Amount): ListedProduct {
    const listed = this.products.get(identifier) ?? this.addProduct(identifier, amount);
    const { points, groupIndex } = product.current();
    const limit = this.combinations[toWholeNumber(groupIndex) ?? -1]?.limit;
    const sent = product.isOnlySuggestion ? 0 : amount.confirmedOrBeingAdded;
    const isFirst = listed.addPickerAndCheckIfFirst(toWholeNumber(points) ?? 0, limit, amount, sent);
    if (isFirst && amount.shownQuantity > sent) this.hasSuggestion = true;
    return listed;
  }

  /** The shopper changes a product that has nothing around it but the list. The list has it from then on. */
  changeWithoutProductProvider(identifier: string, amount: Amount, quantity: number): void {
    const listed = this.products.get(identifier) ?? this.addProduct(identifier, amount);
    if (!listed.hasPicker) listed.addPickerAndCheckIfFirst(0, undefined, amount, amount.shownQuantity);
    if (listed.amount !== amount) listed.amount.setByShopper(quantity);
  }

  /** The shopper sends the list: what the backend gets, all in texts. */
  markAsSent(): { readonly values: Readonly<Record<string, string>>; readonly callbacks: ChangeCallbacks } {
    const { identifier, type } = this.values;
    const amounts = [...this.products].map(([name, { amount }]) => [name, String(amount.shownQuantity)] as const);
    const values = {
      identifier: toPlainText(identifier),
      type: toPlainText(type),
      itemIdentifiers: [...this.products.keys()].join(','),
      ...Object.fromEntries(amounts),
    };
    const { hasSuggestion } = this;
    const sending = ++this.sendings;
    this.wasSent = true;
    this.hasSuggestion = false;
    const products = [...this.products.values()];
    const callbacksOfAll = products.map((product) => product.markAsSent());
    this.listeners.notify();
    const onAccepted = () => {
      this.hasArrived = true;
    };
    const onRefused = () => {
      // The next one says all that this one said.
      if (sending !== this.sendings) return;
      this.wasSent = this.hasArrived;
      this.hasSuggestion ||= hasSuggestion;
      for (const product of products) product.undoMarkAsSent();
      this.listeners.notify();
    };
    return { values, callbacks: mergeCallbacksWithoutRetry([...callbacksOfAll, { onAccepted, onRefused }]) };
  }

  private updateTotals(product: ListedProduct): void {
    addOrRemove(this.chosen, product, product.amount.shownQuantity > 0);
    addOrRemove(this.changed, product, product.hasUnsentChange);
    if (this.budget && this.budget.used !== this.values.points) {
      this.values = { ...this.values, points: this.budget.used };
    }
    this.listeners.notify();
  }
}

function addOrRemove<T>(set: Set<T>, item: T, isIn: boolean): void {
  if (isIn) set.add(item);
  else set.delete(item);
}

/** Products name theirs by its place, so one that can't be read is there, too, and limits nothing. */
function parseCombination(combination: unknown): Combination {
  const { products, minQuantity, maxQuantity } = isMap(combination) ? combination : {};
  const identifiers = new Set(Array.isArray(products) ? products.filter(isMap).map(({ id }) => String(id)) : []);
  const most = toWholeNumber(maxQuantity) ?? 0;
  // Without a number above 0 there is no upper limit.
  return {
    identifiers,
    minQuantity: toWholeNumber(minQuantity) ?? 0,
    limit: new SharedLimit(most > 0 ? most : undefined),
  };
}
