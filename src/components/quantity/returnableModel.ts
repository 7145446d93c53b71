import type { Settled } from '../../engine/nodes/settle';
import type { Listener } from '../../engine/state/listeners';
import type { Of } from '../../records/record';
import { AddModel, type Values } from './addModel';
import type { CustomQuantityAddDefinition } from './definitions';
import { type Around, type Change, Picker, type Terms } from './picker';
import type { PickerPage } from './quantityModel';

type Properties = Settled<Of<typeof CustomQuantityAddDefinition>>;

/**
 * A "customQuantityAdd": with the product the shopper hands in empty containers, never more than the product brings. Their
 * count is no amount of the product, so neither the product around the picker nor its list hears of it.
 */
export class ReturnableModel extends AddModel {
  readonly returned: Picker;
  /** The containers follow the product, and are told with it. */
  private isFollowing = false;

  constructor(
    protected override properties: Properties,
    page: PickerPage,
    around: Around,
  ) {
    super(properties, page, around);
    this.returned = new Picker(this.returnedTerms(), {}, this.reporting);
    this.returned.onChange = (change) => this.followReturned(change);
  }

  override attach(around: Around): () => void {
    const ends = [super.attach(around), this.returned.attach(), this.picker.subscribe(() => this.limitReturned())];
    return () => {
      for (const end of ends) end();
    };
  }

  override update(properties: Properties): void {
    const { parameters, initialValue, packSize } = this.properties;
    const isOther = properties.initialValue !== initialValue || properties.packSize !== packSize;
    super.update(properties);
    this.quietly(() => {
      if (isOther && this.reporting.standing === 'even') this.returned.restart(this.returnedTerms());
      else this.returned.update(this.returnedTerms(), properties.parameters !== parameters);
    });
  }

  override subscribe(listener: Listener): () => void {
    const ends = [super.subscribe(listener), this.returned.subscribe(listener)];
    return () => {
      for (const end of ends) end();
    };
  }

  protected override get isInCart(): boolean {
    const { amount, known } = this.returned.view();
    return super.isInCart && amount === known;
  }

  protected override putIntoCart(): () => void {
    const { amount, known } = this.returned.view();
    const takeBack = super.putIntoCart();
    this.returned.agree(amount);
    return () => {
      takeBack();
      this.returned.disagree(known);
    };
  }

  protected override values(before: number, method?: Change['method']): Values {
    const { amount, known } = this.returned.view();
    return {
      ...(method && { interactionMethod: method }),
      ...super.values(before),
      quantity_returnable: String(Math.min(amount, this.mostReturned)),
      // A change of the product says nothing about them. The backend knows this word.
      oldQuantity_returnable: method ? 'null' : String(known),
    };
  }

  private followReturned({ amount, before, method }: Change): void {
    if (this.isFollowing) return;
    const { enableBlur, onReturnableBlur, onReturnableChanged } = this.properties;
    const values = this.values(this.picker.view().amount, method);
    const action = enableBlur ? onReturnableBlur : onReturnableChanged;
    this.tellChange(action, String(amount), { ...values, oldQuantity_returnable: String(before) });
  }

  private returnedTerms(): Terms {
    const { initialReturnableQuantity: amount, returnableQuantityStart: start } = this.properties;
    return { identifier: '', amount, known: amount, start, end: this.mostReturned, allowOverflow: false };
  }

  private get mostReturned(): number {
    return this.picker.view().amount * this.properties.packSize;
  }

  /** Not while an amount is typed: the "1" of a "12" would take the other containers away. */
  private limitReturned(): void {
    if (!this.picker.view().isTyping) this.quietly(() => this.returned.update(this.returnedTerms(), false));
  }

  private quietly<T>(change: () => T): T {
    this.isFollowing = true;
    const result = change();
    this.isFollowing = false;
    return result;
  }
}
