import type { ChangeCallbacks } from '../../engine/actions/event';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Timeline } from '../../engine/state/timeline';
import { isMap, type JsonMap } from '../../records/codecs';
import { toPlainText } from '../../records/values';
import { Amount, asOne } from './amount';
import { countOf } from './limits';
import { ListedProduct } from './listedProduct';
import { Pool } from './pool';
import type { Product } from './product';

/**
 * What a shopper can do with a list: send it, send it again after a change, or nothing, because it is not complete or
 * has been sent as it is.
 */
export type ListState = 'enabled' | 'update' | 'disabled' | 'pressed';

/** The products have to be so many together, or must not be more. */
interface Combination {
  readonly identifiers: ReadonlySet<string>;
  readonly least: number;
  readonly pool: Pool;
}

/**
 * What a "productsProvider" holds: the amounts of its products, the points that they share, and combinations of them with
 * limits of their own. A change costs the same, however long the list is.
 */
export class ProductList {
  /** In the order in which they came. */
  private readonly products = new Map<string, ListedProduct>();
  private readonly combinations: readonly Combination[];
  private readonly budget: Pool | undefined;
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
    if (String(enablePoints) === 'true') this.budget = new Pool(countOf(maxPoints) ?? 0);
    this.combinations = Array.isArray(combinations) ? combinations.map(readCombination) : [];
    for (const [identifier, quantity] of Object.entries(isMap(productsQuantity) ? productsQuantity : {})) {
      const amount = countOf(quantity) ?? 0;
      this.add(identifier, new Amount(timeline, { amount, known: amount }));
    }
  }

  /** What texts show of it. */
  readonly current = (): JsonMap => this.values;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly state = (): ListState => {
    const isEmpty = this.chosen.size === 0 && this.changed.size === 0;
    if (isEmpty || this.combinations.some(({ pool, least }) => pool.total < least)) return 'disabled';
    if (!this.wasSent) return 'enabled';
    if (this.changed.size === 0) return 'pressed';
    return this.hasSuggestion ? 'enabled' : 'update';
  };

  /** None for a product that has not been named yet. */
  amountOf(identifier: string): Amount | undefined {
    return this.products.get(identifier)?.amount;
  }

  private add(identifier: string, amount: Amount): ListedProduct {
    const groups = this.combinations.filter(({ identifiers }) => identifiers.has(identifier)).map(({ pool }) => pool);
    const product = new ListedProduct(
      { budget: this.budget, groups, follow: (changed) => this.follow(changed) },
      amount,
    );
    this.products.set(identifier, product);
    return product;
  }

  /** A picker has come on screen. What the shopper has chosen elsewhere in the list holds for it, too. */
  register(identifier: string, product: Product, amount: Amount): ListedProduct {
    const listed = this.products.get(identifier) ?? this.add(identifier, amount);
    const { points, groupIndex } = product.current();
    const limit = this.combinations[countOf(groupIndex) ?? -1]?.pool;
    const sent = product.isSuggested ? 0 : amount.known;
    const isFirst = listed.describe(countOf(points) ?? 0, limit, amount, sent);
    if (isFirst && amount.shown > sent) this.hasSuggestion = true;
    return listed;
  }

  /** The shopper changes a product that has nothing around it but the list. The list has it from then on. */
  change(identifier: string, amount: Amount, quantity: number): void {
    const listed = this.products.get(identifier) ?? this.add(identifier, amount);
    if (!listed.hasPicker) listed.describe(0, undefined, amount, amount.shown);
    if (listed.amount !== amount) listed.amount.set(quantity);
  }

  /** The shopper sends the list: what the backend gets, all in texts. */
  send(): { readonly values: Readonly<Record<string, string>>; readonly callbacks: ChangeCallbacks } {
    const { identifier, type } = this.values;
    const amounts = [...this.products].map(([name, { amount }]) => [name, String(amount.shown)] as const);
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
    const callbacksOfAll = products.map((product) => product.send());
    this.listeners.notify();
    const onAccepted = () => {
      this.hasArrived = true;
    };
    const onRefused = () => {
      // The next one says all that this one said.
      if (sending !== this.sendings) return;
      this.wasSent = this.hasArrived;
      this.hasSuggestion ||= hasSuggestion;
      for (const product of products) product.takeBack();
      this.listeners.notify();
    };
    return { values, callbacks: asOne([...callbacksOfAll, { onAccepted, onRefused }]) };
  }

  private follow(product: ListedProduct): void {
    put(this.chosen, product, product.amount.shown > 0);
    put(this.changed, product, product.isChanged);
    if (this.budget && this.budget.total !== this.values.points) {
      this.values = { ...this.values, points: this.budget.total };
    }
    this.listeners.notify();
  }
}

function put<T>(set: Set<T>, item: T, isIn: boolean): void {
  if (isIn) set.add(item);
  else set.delete(item);
}

/** Products name theirs by its place, so one that can't be read is there, too, and limits nothing. */
function readCombination(combination: unknown): Combination {
  const { products, minQuantity, maxQuantity } = isMap(combination) ? combination : {};
  const identifiers = new Set(Array.isArray(products) ? products.filter(isMap).map(({ id }) => String(id)) : []);
  const most = countOf(maxQuantity) ?? 0;
  // Without a number above 0 there is no upper limit.
  return { identifiers, least: countOf(minQuantity) ?? 0, pool: new Pool(most > 0 ? most : undefined) };
}
