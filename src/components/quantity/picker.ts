import type { PageInput } from '../../engine/actions/requestValues';
import type { NodeScope } from '../../engine/nodes/scope';
import { combineCleanups, type Listener, Listeners } from '../../engine/state/listeners';
import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import { Amount, type Told } from './amount';
import type { Everywhere } from './everywhere';
import { type Limits, leastOf, mostOf, oneLess, oneMore, typedAmount, within } from './limits';
import type { ListedProduct } from './listedProduct';
import type { Product } from './product';
import type { ProductList } from './productList';

/** What the document says of a picker at the moment. */
export interface Terms extends Limits, Told {
  readonly identifier: string;
  /** Where else the product is told to the backend in the same way. */
  readonly everywhere?: Everywhere | undefined;
  /** Where it says so. */
  readonly parameters: JsonMap;
}

export interface Change {
  readonly amount: number;
  readonly before: number;
  readonly method: 'plus' | 'minus' | 'edit';
}

/** What the shopper sees, and can do. */
interface PickerView {
  readonly amount: number;
  /** What the backend has, as far as is known. */
  readonly known: number;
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
export interface Around {
  readonly product?: Product | undefined;
  readonly list?: ProductList | undefined;
}

/** The rules by which the shopper changes an amount. All pickers share them. */
export class Picker implements PageInput {
  /** The shopper has changed the amount, or a limit has. */
  onChange: (change: Change) => void = () => {};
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
  private leave: (() => void) | undefined;
  private watched: { readonly listed: ListedProduct; readonly step: number; end(): void } | undefined;
  private shown: PickerView;
  private readonly listeners = new Listeners();

  constructor(
    private terms: Terms,
    private around: Around,
    private readonly page: PickerPage,
  ) {
    const { product, list } = around;
    const told = product?.told(terms);
    const shared = product?.amount ?? (product && !told ? list?.amountOf(terms.identifier) : undefined);
    this.shared = shared ?? new Amount(page.timeline, told ?? terms);
    this.isOwn = !shared && !told;
    this.shown = this.look();
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly view = (): PickerView => this.shown;

  get amount(): Amount {
    return this.shared;
  }

  get isTouched(): boolean {
    return this.isChanged || this.typed !== undefined || this.shared.edit !== undefined;
  }

  /** The picker is on screen and takes part in the product and the list around it. The result ends that. */
  attach(around = this.around): () => void {
    const { product, list } = around;
    const { identifier } = this.terms;
    const earlier = this.around.product;
    this.around = around;
    let amount = product?.amount ?? this.shared;
    if (product && list && identifier !== '') {
      this.listed = list.register(identifier, product, amount);
      amount = this.listed.amount;
    } else if (this.isChanged) this.tellList(amount.shown);
    this.isOwn &&= amount === this.shared;
    this.shared = amount;
    const end = combineCleanups([product?.share(amount, () => this.terms), amount.subscribe(() => this.refresh())]);
    product?.follow(earlier);
    this.isShown = true;
    if (amount.edit) this.page.states.restore(amount.edit);
    this.page.inputValues.mount(this);
    this.enter();
    this.refresh();
    return () => {
      this.isShown = false;
      this.leave?.();
      end();
      this.listed = undefined;
      this.watch();
    };
  }

  /**
   * The page's document describes the picker anew, or its state does. A new document also counts when it says once more
   * what the first one said: the backend has not taken what it was told since, or has been told otherwise. `isOther`: it
   * speaks of something else now, even if the amount is the same.
   */
  update(terms: Terms, isOther = false): void {
    const before = this.terms;
    const isNewDocument = terms.parameters !== before.parameters;
    const isNew = isOther || terms.amount !== before.amount || terms.known !== before.known;
    this.terms = terms;
    if (this.isShown && terms.everywhere !== before.everywhere) this.enter();
    if (isNewDocument && (isNew || this.isOwn)) this.shared.updateFromDocument(terms.parameters, terms, isNew);
    else if (isNew) this.shared.updateFromState(terms);
    // What the backend has is taken as it is, even if it is more than can be chosen. Nor is anything lowered that the shopper
    // can't see any more: they may order on the next page.
    const isLower = this.shared.shown > mostOf(terms) && mostOf(terms) < mostOf(before);
    if (isLower && !this.page.outbox.isLeft) this.choose(this.shared.shown, false);
    this.refresh();
  }

  readonly plus = (): void => {
    this.endTyping();
    if (this.shown.canPlus) this.set(oneMore(this.shared.shown, this.terms), 'plus');
  };

  readonly minus = (): void => {
    this.endTyping();
    this.set(oneLess(this.shared.shown, this.terms), 'minus');
  };

  /** The shopper takes an amount that is offered, or the most that is left. */
  choose(amount: number, isWanted = true): void {
    this.typed = undefined;
    this.set(this.nearest(amount), 'edit', isWanted);
  }

  /** What is typed counts at once when it is an amount. Less than the smallest one may be the beginning of more. */
  readonly type = (text: string): void => {
    if (this.typed === undefined) this.before = this.shared.shown;
    this.typed = text;
    const wanted = typedAmount(text) ?? 0;
    if (wanted >= leastOf(this.terms)) {
      const amount = this.nearest(wanted);
      if (amount !== wanted) this.typed = String(amount);
      this.set(amount, 'edit');
    }
    this.refresh();
  };

  /** The shopper has left the field, or pressed Enter. */
  readonly endTyping = (): void => {
    if (this.typed === undefined) return;
    const { shown } = this.shared;
    const wanted = typedAmount(this.typed) ?? shown;
    this.typed = undefined;
    // Whoever only looked into an empty field still wants none. Nothing is raised that the shopper can't see any more.
    if (wanted !== shown && !this.page.outbox.isLeft)
      this.set(this.nearest(Math.max(wanted, this.terms.start)), 'edit');
    this.refresh();
  };

  private enter(): void {
    this.leave?.();
    this.leave = this.terms.everywhere?.enter(this, this.terms.parameters);
  }

  private set(amount: number, method: Change['method'], isWanted = true): void {
    const before = this.shared.shown;
    this.isChanged ||= amount !== before;
    if (amount !== before) {
      this.tellList(amount);
      this.shared.set(amount);
    }
    this.refresh();
    if (amount === before) return;
    this.page.inputValues.readFrom(this);
    if (isWanted) this.page.inputValues.noteUserInput(this.sent());
    this.onChange({ amount, before, method });
  }

  /** In a product the list has heard of the picker already. */
  private tellList(amount: number): void {
    const { product, list } = this.around;
    const { identifier } = this.terms;
    if (!product && identifier !== '') list?.change(identifier, this.shared, amount);
  }

  /** The amount that the shopper can have in place of a wanted one. */
  private nearest(wanted: number): number {
    const possible = within(wanted, this.terms);
    const granted = this.listed ? this.listed.grant(possible) : possible;
    if (granted === undefined) return this.typed === undefined ? this.shared.shown : this.before;
    return granted < this.terms.start ? 0 : granted;
  }

  private refresh(): void {
    this.watch();
    const shown = this.look();
    if (deepEqual(shown, this.shown)) return;
    this.shown = shown;
    this.listeners.notify();
  }

  private look(): PickerView {
    const { typed } = this;
    const { shown: amount, known } = this.shared;
    return {
      amount,
      known,
      text: typed ?? String(amount),
      isTyping: typed !== undefined,
      isChanged: this.isChanged,
      canMinus: amount > 0,
      canPlus: amount + this.step <= mostOf(this.terms) && (!this.listed || this.listed.allows(this.step)),
    };
  }

  /** So many more a plus brings. */
  private get step(): number {
    const { shown } = this.shared;
    return oneMore(shown, this.terms) - shown;
  }

  /** What others take of the list's points and groups may leave no room for a plus. */
  private watch(): void {
    const { listed, step } = this;
    if (listed === this.watched?.listed && step === this.watched?.step) return;
    this.watched?.end();
    this.watched = listed && { listed, step, end: listed.subscribe(step, () => this.refresh()) };
  }
}
