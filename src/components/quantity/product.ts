import { type Listener, Listeners } from '../../engine/state/listeners';
import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { Amount, Told } from './amount';
import { countOf } from './limits';

/** What a "productProvider" holds of its product. The pickers, prices and texts in it all go by one amount. */
export class Product {
  private shared: Amount | undefined;
  /** What its picker says by itself. */
  private own: () => Told = () => ({ amount: 0, known: 0 });
  private values: JsonMap;
  private readonly listeners = new Listeners();

  constructor(private declared: JsonMap = {}) {
    this.values = declared;
  }

  readonly current = (): JsonMap => ({ ...this.values, quantity: this.quantity });

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** The first picker brings it. */
  get amount(): Amount | undefined {
    return this.shared;
  }

  get quantity(): number {
    return this.shared?.shown ?? countOf(this.declared.quantity) ?? 0;
  }

  /**
   * What the document says of the amount, if it does. The backend has as many, or only `known` where it suggests them.
   * When the picker says just so itself, what it suggests besides stands.
   */
  told(own: Told, known = own.known): Told | undefined {
    const amount = countOf(this.declared.quantity);
    if (amount === undefined) return undefined;
    if (amount === own.known) return own;
    return { amount, known: this.isSuggested ? known : amount };
  }

  get isSuggested(): boolean {
    return String(this.values.suggested) === 'true';
  }

  /** A picker of it is on screen, and this is their amount. The result ends that. */
  share(amount: Amount, own: () => Told): () => void {
    this.shared = amount;
    this.own = own;
    this.listeners.notify();
    return amount.subscribe(() => this.listeners.notify());
  }

  /** The document brings its values once more. What it said before changes nothing, unless the backend knows better. */
  declare(values: JsonMap): void {
    if (values === this.declared) return;
    const before = this.declared;
    this.declared = values;
    this.add(Object.fromEntries(Object.entries(values).filter(([key, value]) => !deepEqual(value, before[key]))));
    this.tellAmount(before);
  }

  /** The pickers of the product have moved here, together with what the shopper has chosen. */
  follow(earlier: Product | undefined): void {
    if (earlier !== this) this.tellAmount(earlier?.declared);
  }

  private tellAmount({ quantity: before }: JsonMap = {}): void {
    const told = this.shared && this.told(this.own(), this.shared.known);
    if (told) this.shared?.updateFromDocument(this.declared, told, this.declared.quantity !== before);
  }

  add(changes: JsonMap): void {
    this.values = { ...this.values, ...changes };
    this.listeners.notify();
  }
}
