import type { Settled } from '../../engine/nodes/resolveProperties';
import { combineCleanups, type Listener } from '../../engine/state/listeners';
import type { RecordOf } from '../../records/record';
import { AddModel, type Values } from './addModel';
import type { CustomQuantityAddDefinition } from './definitions';
import { type Around, type Change, Picker, type PickerPage, type Terms } from './picker';

type Properties = Settled<RecordOf<typeof CustomQuantityAddDefinition>>;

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
    this.returned = new Picker(this.returnedTerms(), {}, page);
    this.returned.onChange = (change) => this.followReturned(change);
    this.returned.sent = () => this.sent();
  }

  override attach(around: Around): () => void {
    return combineCleanups([
      super.attach(around),
      this.returned.attach(),
      this.picker.subscribe(() => this.limitReturned()),
    ]);
  }

  override update(properties: Properties): void {
    const { initialValue, packSize } = this.properties;
    const isOther = properties.initialValue !== initialValue || properties.packSize !== packSize;
    this.quietly(() => {
      super.update(properties);
      this.returned.update(this.returnedTerms(), isOther);
    });
  }

  override subscribe(listener: Listener): () => void {
    return combineCleanups([super.subscribe(listener), this.returned.subscribe(listener)]);
  }

  override get pickers(): readonly Picker[] {
    return [...super.pickers, this.returned];
  }

  protected override sent(): Values {
    return { ...super.sent(), quantity_returnable: String(Math.min(this.returned.view().amount, this.mostReturned)) };
  }

  protected override values(before: number, method?: Change['method']): Values {
    return {
      ...(method && { interactionMethod: method }),
      ...super.values(before),
      // A change of the product says nothing about them. The backend knows this word.
      oldQuantity_returnable: method ? 'null' : String(this.returned.view().known),
    };
  }

  private followReturned({ before, method }: Change): void {
    if (this.isFollowing) return;
    const { enableBlur, onReturnableBlur, onReturnableChanged } = this.properties;
    const values = this.values(this.picker.view().amount, method);
    const action = enableBlur ? onReturnableBlur : onReturnableChanged;
    this.tellChange(action, this.returned, { ...values, oldQuantity_returnable: String(before) });
  }

  private returnedTerms(): Terms {
    const { parameters, initialReturnableQuantity: amount, returnableQuantityStart: start } = this.properties;
    return { identifier: '', parameters, amount, known: amount, start, end: this.mostReturned, allowOverflow: false };
  }

  private get mostReturned(): number {
    return this.picker.view().amount * this.properties.packSize;
  }

  /** Not while an amount is typed: the "1" of a "12" would take the other containers away. */
  private limitReturned(): void {
    if (this.isFollowing || this.picker.view().isTyping) return;
    this.quietly(() => this.returned.update(this.returnedTerms()));
  }

  private quietly(change: () => void): void {
    this.isFollowing = true;
    change();
    this.isFollowing = false;
  }
}
