import type { Report } from '../../engine/actions/reports';
import { type Listener, Listeners } from '../../engine/state/listeners';
import type { JsonMap } from '../../records/kinds';
import { equal } from '../../records/values';
import { wholeNumber } from '../fields/digits';
import { type Limits, mostOf, oneLess, oneMore, within } from './limits';
import type { ListedProduct } from './listedProduct';
import type { Product } from './product';
import type { ProductList } from './productList';

/** What the document says of a picker at the moment. */
export interface Terms extends Limits {
  readonly identifier: string;
  /** The amount to begin with, and the one that the backend has. They differ where the document only suggests one. */
  readonly amount: number;
  readonly known: number;
}

export interface Change {
  readonly amount: number;
  readonly before: number;
  readonly method: 'plus' | 'minus' | 'edit';
}

/** What the shopper sees, and can do. */
export interface PickerView {
  readonly amount: number;
  /** What the backend has, as far as is known. */
  readonly known: number;
  /** What the field shows. While it is being typed in, that may not be an amount yet. */
  readonly text: string;
  readonly isTyping: boolean;
  readonly canMinus: boolean;
  readonly canPlus: boolean;
}

/** What a picker reads and writes, too. */
export interface Around {
  readonly product?: Product | undefined;
  readonly list?: ProductList | undefined;
}

export type Reporting = Pick<Report, 'forget' | 'standing' | 'isLeft'>;

/** What the document says of the amount, and of what the backend has. */
interface Told {
  readonly amount: number;
  readonly known: number;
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
  private known: number;
  /** What a document has said while a change was on its way. */
  private meanwhile: Told | undefined;
  private typed: string | undefined;
  /** The amount before the typing began. */
  private before = 0;
  /** What the document has last said of the product. */
  private declared: JsonMap | undefined;
  /** The amount comes from the picker's own terms, and not from the product or the list around it. */
  private readonly isOwn: boolean;
  private listed: ListedProduct | undefined;
  private listedKnown = 0;
  private watched: { readonly listed: ListedProduct; readonly step: number; end(): void } | undefined;
  private shown: PickerView;
  private readonly listeners = new Listeners();

  constructor(
    private terms: Terms,
    private around: Around,
    private readonly report: Reporting,
  ) {
    const { product, list } = around;
    const told = product?.declaredQuantity ?? (product && list?.quantityOf(terms.identifier));
    this.isOwn = told === undefined;
    this.amount = told ?? terms.amount;
    this.known = told === undefined || product?.isSuggested ? terms.known : told;
    this.shown = this.look();
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly view = (): PickerView => this.shown;

  /** The picker is on screen and takes part in the product and the list around it. The result ends that. */
  attach(around = this.around): () => void {
    this.around = around;
    const { product, list } = around;
    this.declared = product?.declared;
    const { identifier } = this.terms;
    product?.set(this.amount);
    if (product && list && identifier !== '') this.listed = list.register(identifier, product);
    this.listedKnown = this.listed?.knownQuantity ?? 0;
    const end = product?.subscribe(() => this.followProduct());
    this.followList();
    return () => {
      end?.();
      this.listed = undefined;
      this.watch();
    };
  }

  /**
   * The page's document describes the picker anew, or its state does. A new document also counts when it says once more
   * what the first one said: the backend has not taken what it was told since, or has been told otherwise.
   */
  update(terms: Terms, isNewDocument: boolean): void {
    const before = this.terms;
    const isOther = terms.amount !== before.amount || terms.known !== before.known;
    this.terms = terms;
    if (!isNewDocument) {
      if (isOther && this.report.standing !== 'ahead') this.hear(terms);
    } else if (isOther || (this.isOwn && terms.known !== this.known)) {
      this.listen(terms);
    }
    // What the backend has is taken as it is, even if it is more than can be chosen.
    if (this.amount > mostOf(terms) && mostOf(terms) < mostOf(before)) this.set(this.nearest(this.amount), 'edit');
    this.refresh();
  }

  /** Begins anew with what the document says. */
  restart(terms: Terms): void {
    this.terms = terms;
    this.hear(terms);
  }

  readonly plus = (): void => {
    this.endTyping();
    if (this.shown.canPlus) this.set(oneMore(this.amount, this.terms), 'plus');
  };

  readonly minus = (): void => {
    this.endTyping();
    this.set(oneLess(this.amount, this.terms), 'minus');
  };

  /** The shopper takes an amount that is offered. */
  choose(amount: number): void {
    this.typed = undefined;
    this.set(this.nearest(amount), 'edit');
  }

  /** What is typed counts at once when it is an amount. Less than the smallest one may be the beginning of more. */
  readonly type = (text: string): void => {
    if (this.typed === undefined) this.before = this.amount;
    this.typed = text;
    const wanted = wholeNumber(text) ?? 0;
    if (wanted >= Math.max(this.terms.start, 1)) {
      const amount = this.nearest(wanted);
      if (amount !== wanted) this.typed = String(amount);
      this.set(amount, 'edit');
    }
    this.refresh();
  };

  /** The shopper has left the field, or pressed Enter. */
  readonly endTyping = (): void => {
    if (this.typed === undefined) return;
    const wanted = wholeNumber(this.typed) ?? this.amount;
    this.typed = undefined;
    // Whoever only looked into an empty field still wants none. Nothing is raised that the shopper can't see any more.
    if (wanted !== this.amount && !this.report.isLeft)
      this.set(this.nearest(Math.max(wanted, this.terms.start)), 'edit');
    this.refresh();
  };

  /** The backend has so many. */
  agree(amount: number): void {
    this.known = amount;
    this.meanwhile = undefined;
    this.refresh();
  }

  /** The backend has not taken the latest amount. The result is what it has instead. */
  disagree(known = this.known): number {
    this.agree(this.meanwhile?.known ?? known);
    return this.known;
  }

  /** The backend has refused the latest amount, and so the picker goes back. */
  goBack(): void {
    const known = this.disagree();
    this.hear({ amount: known, known });
  }

  private set(amount: number, method: Change['method']): void {
    const before = this.amount;
    this.put(amount);
    this.refresh();
    if (amount !== before) this.onChange({ amount, before, method });
  }

  private put(amount: number): void {
    this.amount = amount;
    this.around.product?.set(amount);
    this.listed?.set(amount);
  }

  /** A document says something new. */
  private listen(told: Told): void {
    const { standing } = this.report;
    if (standing === 'even') this.hear(told);
    else if (standing === 'ahead') this.known = told.known;
    else if (standing === 'open') this.meanwhile = told;
  }

  private hear({ amount, known }: Told): void {
    this.report.forget();
    this.known = known;
    this.meanwhile = undefined;
    this.put(amount);
    this.listed?.setKnown(amount);
    this.onTold(amount);
    this.refresh();
  }

  /** Another picker of the product has changed the amount, and reports it. */
  private follow(amount: number): void {
    this.report.forget();
    this.put(amount);
    this.onTold(amount);
    this.refresh();
  }

  private followProduct(): void {
    const { product } = this.around;
    if (!product) return;
    const { declared, declaredQuantity: told, isSuggested } = product;
    const before = this.declared;
    this.declared = declared;
    if (declared === before || told === undefined) {
      if (product.quantity !== this.amount) this.follow(product.quantity);
      return;
    }
    const known = isSuggested ? this.known : told;
    if (told !== before?.quantity || known !== this.known) this.listen({ amount: told, known });
    product.set(this.amount);
  }

  private followList(): void {
    const { quantity = this.amount, knownQuantity = this.listedKnown } = this.listed ?? {};
    // The whole list has been sent.
    if (knownQuantity !== this.listedKnown) this.known = knownQuantity;
    this.listedKnown = knownQuantity;
    if (quantity !== this.amount) this.follow(quantity);
    this.refresh();
  }

  /** The amount that the shopper can have in place of a wanted one. */
  private nearest(wanted: number): number {
    const possible = within(wanted, this.terms);
    const granted = this.listed ? this.listed.grant(possible) : possible;
    if (granted === undefined) return this.typed === undefined ? this.amount : this.before;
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
    return {
      amount,
      known: this.known,
      text: typed ?? String(amount),
      isTyping: typed !== undefined,
      canMinus: amount > 0,
      canPlus: amount + this.step <= mostOf(this.terms) && (!this.listed || this.listed.allows(this.step)),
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
