import { type Listener, Listeners } from '../../engine/state/listeners';
import { isMap, type JsonMap } from '../../records/kinds';
import { plainText } from '../../records/values';
import { ListedProduct } from './listedProduct';
import { Pool } from './pool';
import { type Product, wholeNumber } from './product';

/**
 * What a shopper can do with a list: send it, send it again after a change, or nothing, because it is not complete or
 * has been sent as it is.
 */
export type ListState = 'enabled' | 'update' | 'disabled' | 'pressed';

/** The products have to be so many together, or must not be more. */
interface Combination {
  readonly identifiers: ReadonlySet<unknown>;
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
  private wasSent = false;
  private hasSuggestion = false;
  private values: JsonMap;
  private readonly listeners = new Listeners();

  constructor(data: JsonMap) {
    const { productsQuantity, maxPoints, enablePoints, combinations } = data;
    if (enablePoints === true) this.budget = new Pool(wholeNumber(maxPoints) ?? 0);
    this.combinations = Array.isArray(combinations) ? combinations.filter(isMap).map(readCombination) : [];
    for (const [identifier, quantity] of Object.entries(isMap(productsQuantity) ? productsQuantity : {})) {
      this.product(identifier).hear(wholeNumber(quantity) ?? 0);
    }
    this.values = { points: 0, maxPoints: 0, ...data };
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

  /** The amount of a product that has been named already. */
  quantityOf(identifier: string): number | undefined {
    return this.products.get(identifier)?.quantity;
  }

  private product(identifier: string): ListedProduct {
    const known = this.products.get(identifier);
    if (known) return known;
    const groups = this.combinations.filter(({ identifiers }) => identifiers.has(identifier)).map(({ pool }) => pool);
    const product = new ListedProduct({ budget: this.budget, groups, follow: (changed) => this.follow(changed) });
    this.products.set(identifier, product);
    return product;
  }

  /** A picker has come on screen. What the shopper has chosen elsewhere in the list holds for it, too. */
  register(identifier: string, product: Product): ListedProduct {
    const listed = this.product(identifier);
    const { points, groupIndex } = product.current();
    const isFirst = listed.describe(wholeNumber(points) ?? 0, this.combinations[wholeNumber(groupIndex) ?? -1]?.pool);
    if (isFirst) listed.hear(product.quantity, product.isSuggested ? 0 : product.quantity);
    if (isFirst && product.isSuggested && product.quantity > 0) this.hasSuggestion = true;
    return listed;
  }

  /** The shopper sends the list: what the backend gets, all in texts. The result takes back that it was sent. */
  send(): { readonly values: Readonly<Record<string, string>>; readonly undo: () => void } {
    const { identifier, type } = this.values;
    const amounts = [...this.products].map(([name, { quantity }]) => [name, String(quantity)] as const);
    const values = {
      identifier: plainText(identifier),
      type: plainText(type),
      itemIdentifiers: [...this.products.keys()].join(','),
      ...Object.fromEntries(amounts),
    };
    const { wasSent, hasSuggestion } = this;
    const known = [...this.changed].map((product) => [product, product.knownQuantity] as const);
    this.wasSent = true;
    this.hasSuggestion = false;
    for (const [product] of known) product.setKnown(product.quantity);
    this.listeners.tell();
    const undo = () => {
      this.wasSent = wasSent;
      this.hasSuggestion ||= hasSuggestion;
      for (const [product, quantity] of known) product.setKnown(quantity);
      this.listeners.tell();
    };
    return { values, undo };
  }

  private follow(product: ListedProduct): void {
    put(this.chosen, product, product.quantity > 0);
    put(this.changed, product, product.quantity !== product.knownQuantity);
    if (this.budget && this.budget.total !== this.values.points) {
      this.values = { ...this.values, points: this.budget.total };
    }
    this.listeners.tell();
  }
}

function put<T>(set: Set<T>, item: T, isIn: boolean): void {
  if (isIn) set.add(item);
  else set.delete(item);
}

function readCombination({ products, minQuantity, maxQuantity }: JsonMap): Combination {
  const identifiers = new Set(Array.isArray(products) ? products.filter(isMap).map(({ id }) => id) : []);
  const most = wholeNumber(maxQuantity) ?? 0;
  // Without a number above 0 there is no upper limit.
  return { identifiers, least: wholeNumber(minQuantity) ?? 0, pool: new Pool(most > 0 ? most : undefined) };
}
