import type { Report } from '../../engine/actions/reports';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { equal } from '../../records/values';
import { edited, type Typed } from './digits';
import { type Limits, oneLess, oneMore, within } from './limits';
import type { ListedProduct } from './listedProduct';
import type { Product } from './product';
import type { ProductList } from './productList';

/** What the document says of a picker at the moment. */
export interface Terms extends Limits {
  readonly identifier: string;
  /** The amount to begin with. */
  readonly amount: number;
}

export interface Change {
  readonly amount: number;
  readonly before: number;
  readonly method: 'plus' | 'minus' | 'edit';
}

/** What the shopper sees, and can do. */
export interface PickerView {
  readonly amount: number;
  /** What the field shows. While it is being typed in, that may not be an amount yet. */
  readonly text: string;
  readonly caret: number | undefined;
  readonly canMinus: boolean;
  readonly canPlus: boolean;
}

interface Surroundings {
  readonly report: Pick<Report, 'forget' | 'isNew' | 'isAhead' | 'isAnswered'>;
  readonly product?: Product | undefined;
  readonly list?: ProductList | undefined;
}

/**
 * The number in a picker, and the rules for changing it. All pickers share them. It is the same number in the field, in
 * the product and the list around it, and in what is reported.
 */
export class Picker {
  /** The shopper has changed the amount, or a limit has. */
  onChange: (change: Change) => void = () => {};
  /** The document has, or another picker of the same product. */
  onTold: (amount: number) => void = () => {};

  private amount: number;
  /** What the backend has, as far as is known. */
  private agreed: number;
  private typed: Typed | undefined;
  /** The amount before the typing began. */
  private before = 0;
  /** The amount that the product's document says. */
  private declared: number | undefined;
  private listed: ListedProduct | undefined;
  private watched: { readonly listed: ListedProduct; readonly step: number; end(): void } | undefined;
  private shown: PickerView;
  private readonly listeners = new Listeners();

  constructor(
    private terms: Terms,
    private readonly around: Surroundings,
  ) {
    const { product, list } = around;
    this.declared = product?.declaredQuantity;
    this.amount = this.declared ?? (product && list?.quantityOf(terms.identifier)) ?? terms.amount;
    this.agreed = this.amount;
    this.shown = this.look();
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly view = (): PickerView => this.shown;

  /** The picker is on screen and takes part in the product and the list around it. The result ends that. */
  attach(): () => void {
    const { product, list } = this.around;
    const { identifier } = this.terms;
    product?.set(this.amount);
    if (product && list && identifier !== '') this.listed = list.register(identifier, product);
    const end = product?.subscribe(() => this.followProduct());
    this.followList();
    this.keepWithin();
    return () => {
      end?.();
      this.listed = undefined;
      this.watch();
    };
  }

  /** The document describes the picker anew, or the page's state does. Only another amount than before counts. */
  update(terms: Terms, isNewDocument: boolean): void {
    const { report } = this.around;
    const isOther = terms.amount !== this.terms.amount;
    // The answer to a change counts as it stands: it may say that everything is as before.
    const counts = isNewDocument ? !report.isAhead && (isOther || report.isAnswered) : isOther && !report.isNew;
    this.terms = isOther && !counts ? { ...terms, amount: this.terms.amount } : terms;
    if (counts) this.hear(terms.amount);
    this.keepWithin();
    this.refresh();
  }

  plus(): void {
    this.endTyping();
    if (this.shown.canPlus) this.set(oneMore(this.amount, this.terms), 'plus');
  }

  minus(): void {
    this.endTyping();
    this.set(oneLess(this.amount, this.terms), 'minus');
  }

  /** The shopper takes an amount that is offered. */
  choose(amount: number): void {
    this.typed = undefined;
    this.set(this.nearest(amount), 'edit');
  }

  /** What is typed counts at once when it is an amount. Less than the smallest one may be the beginning of more. */
  type(typed: Typed): void {
    if (!this.typed) this.before = this.amount;
    this.typed = edited(this.shown.text, typed);
    const wanted = Number(this.typed.text);
    if (wanted >= Math.max(this.terms.start, 1)) {
      const amount = this.nearest(wanted);
      if (amount !== wanted) this.typed = atEnd(String(amount));
      this.set(amount, 'edit');
    }
    this.refresh();
  }

  /** The shopper has left the field, or pressed Enter. */
  endTyping(): void {
    if (!this.typed) return;
    const wanted = Number(this.typed.text);
    this.typed = undefined;
    // Whoever only looked into an empty field still wants none.
    if (wanted !== this.amount) this.set(this.nearest(Math.max(wanted, this.terms.start)), 'edit');
    this.refresh();
  }

  /** The backend has taken an amount. */
  agree(amount: number): void {
    this.agreed = amount;
  }

  /** The backend has refused the latest amount. */
  goBack(): void {
    this.hear(this.agreed);
  }

  private set(amount: number, method: Change['method']): void {
    const before = this.amount;
    if (amount !== before) {
      this.put(amount);
      this.onChange({ amount, before, method });
    }
    this.refresh();
  }

  private put(amount: number): void {
    this.amount = amount;
    this.around.product?.set(amount);
    this.listed?.set(amount);
  }

  private hear(amount: number): void {
    this.around.report.forget();
    this.agreed = amount;
    this.put(amount);
    this.listed?.setKnown(amount);
    this.onTold(amount);
    this.refresh();
  }

  /** Another picker of the product has changed the amount, and reports it. */
  private follow(amount: number): void {
    this.around.report.forget();
    this.put(amount);
    this.onTold(amount);
    this.refresh();
  }

  private followProduct(): void {
    const { product, report } = this.around;
    if (!product) return;
    const isTold = product.declaredQuantity !== this.declared;
    this.declared = product.declaredQuantity;
    if (product.quantity === this.amount) return;
    if (!isTold) this.follow(product.quantity);
    else if (report.isAhead) product.set(this.amount);
    else this.hear(product.quantity);
  }

  private followList(): void {
    if (this.listed && this.listed.quantity !== this.amount) this.follow(this.listed.quantity);
    this.refresh();
  }

  /** The limits may have become narrower. What a list sends has to keep to the smallest amount, too. */
  private keepWithin(): void {
    const { start, end, allowOverflow } = this.terms;
    const isTooMuch = this.amount > end && !allowOverflow;
    const isTooLittle = this.listed && this.amount > 0 && this.amount < start;
    if (isTooMuch || isTooLittle) this.set(this.nearest(this.amount), 'edit');
  }

  /** The amount that the shopper can have in place of a wanted one. */
  private nearest(wanted: number): number {
    const possible = within(wanted, this.terms);
    const granted = this.listed ? this.listed.grant(possible) : possible;
    if (granted === undefined) return this.typed ? this.before : this.amount;
    return granted < this.terms.start ? 0 : granted;
  }

  private refresh(): void {
    this.watch();
    const shown = this.look();
    if (equal(shown, this.shown)) return;
    this.shown = shown;
    this.listeners.tell();
  }

  private look(): PickerView {
    const { amount, typed } = this;
    const { end, allowOverflow } = this.terms;
    const isWithin = allowOverflow || amount + this.step <= end;
    return {
      amount,
      text: typed?.text ?? String(amount),
      caret: typed?.caret,
      canMinus: amount > 0,
      canPlus: isWithin && (!this.listed || this.listed.allows(this.step)),
    };
  }

  /** So many more a plus brings. */
  private get step(): number {
    return oneMore(this.amount, this.terms) - this.amount;
  }

  private watch(): void {
    const { listed, step } = this;
    if (listed === this.watched?.listed && step === this.watched?.step) return;
    this.watched?.end();
    this.watched = listed && { listed, step, end: listed.subscribe(step, () => this.followList()) };
  }
}

function atEnd(text: string): Typed {
  return { text, caret: text.length };
}
