import { type Listener, Listeners } from '../../engine/state/listeners';
import type { JsonMap } from '../../records/kinds';
import { equal } from '../../records/values';

/** What a "productProvider" holds of its product. The pickers, prices and texts in it all go by one amount. */
export class Product {
  private values: JsonMap;
  private readonly listeners = new Listeners();

  /** `declared` is what the document says. */
  constructor(public declared: JsonMap = {}) {
    this.values = { quantity: 0, ...declared };
  }

  readonly current = (): JsonMap => this.values;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  get quantity(): number {
    return wholeNumber(this.values.quantity) ?? 0;
  }

  /** The amount in the document, where that says one. */
  get declaredQuantity(): number | undefined {
    return wholeNumber(this.declared.quantity);
  }

  get isSuggested(): boolean {
    return this.values.suggested === true;
  }

  set(quantity: number): void {
    if (quantity !== this.values.quantity) this.add({ quantity });
  }

  /** The document brings its values once more. What it said before changes nothing, unless a picker knows better. */
  declare(values: JsonMap): void {
    if (values === this.declared) return;
    const news = Object.entries(values).filter(([key, value]) => !equal(value, this.declared[key]));
    this.declared = values;
    this.add(Object.fromEntries(news));
  }

  add(changes: JsonMap): void {
    this.values = { ...this.values, ...changes };
    this.listeners.tell();
  }
}

/** Documents give the values of products in any kind; only a whole number can be counted with. */
export function wholeNumber(value: unknown): number | undefined {
  return Number.isInteger(value) ? (value as number) : undefined;
}
