import type { Resolved } from '../../engine/nodes/resolveProperties';
import { combineCleanups } from '../../engine/state/listeners';
import type { RecordOf } from '../../records/record';
import { AddToCartModel, type RequestValues } from './addToCartModel';
import {
  type AmountChange,
  AmountPicker,
  type PickerOptions,
  type PickerPage,
  type PickerSurroundings,
} from './amountPicker';
import type { CustomQuantityAddDefinition } from './definitions';

type Properties = Resolved<RecordOf<typeof CustomQuantityAddDefinition>>;

/**
 * The state of a "customQuantityAdd": the amount of a product, and the number of empty containers that the shopper
 * returns. Shoppers can't return more containers than they buy. Returned containers don't count towards the product's
 * amount, so the "productProvider" and the product list ignore them.
 */
export class ReturnableModel extends AddToCartModel {
  readonly returnedContainersPicker: AmountPicker;
  /**
   * True while a new document or a state change is applied. This sets first the selected amount, and then the number of
   * containers. In between, the two may not match, so the amount doesn't limit the number of containers.
   */
  private isUpdating = false;

  constructor(
    protected override properties: Properties,
    page: PickerPage,
    surroundings: PickerSurroundings,
  ) {
    super(properties, page, surroundings);
    this.returnedContainersPicker = new AmountPicker(this.createOptionsForReturnedContainersPicker(), {}, page);
    this.returnedContainersPicker.onChange = (change) => {
      // If the number of returned containers has only dropped because the shopper reduced the product's amount, no
      // request is needed: the request for the new amount also contains the number of containers.
      if (change.method !== 'limit') this.scheduleActionAfterReturnedContainersChange(change);
    };
    this.returnedContainersPicker.sent = () => this.getProductAndQuantityToSend();
  }

  override mount(surroundings: PickerSurroundings): () => void {
    return combineCleanups([
      super.mount(surroundings),
      this.returnedContainersPicker.mountWithLatestAmount(),
      this.picker.subscribe(() => {
        // Don't limit the number of returned containers while the shopper is typing an amount. On the way to "12", the
        // amount is briefly 1. This would reduce the number of containers, and it wouldn't go back up.
        if (!this.isUpdating && !this.picker.view().isTyping) this.updateReturnedContainersPicker();
      }),
    ]);
  }

  override update(properties: Properties): void {
    this.isUpdating = true;
    super.update(properties);
    this.updateReturnedContainersPicker();
    this.isUpdating = false;
  }

  override get pickers(): readonly AmountPicker[] {
    return [...super.pickers, this.returnedContainersPicker];
  }

  protected override getProductAndQuantityToSend(): RequestValues {
    // While the shopper is typing the product's amount, the picker for returned containers isn't updated. So it may
    // show more containers than the typed amount allows.
    const returnedContainers = Math.min(this.returnedContainersPicker.view().amount, this.maxReturnedContainers);
    return { ...super.getProductAndQuantityToSend(), quantity_returnable: String(returnedContainers) };
  }

  protected override createActionValues(oldQuantity: number): RequestValues {
    return {
      ...super.createActionValues(oldQuantity),
      oldQuantity_returnable: String(this.returnedContainersPicker.view().amountInCart),
    };
  }

  protected override createChangeActionValues(change: AmountChange): RequestValues {
    return {
      interactionMethod: change.method === 'limit' ? 'edit' : change.method,
      ...super.createChangeActionValues(change),
      // The backend expects the text "null" if only the amount of the product has changed.
      oldQuantity_returnable: 'null',
    };
  }

  /** Called when the shopper has changed the number of returned containers. */
  private scheduleActionAfterReturnedContainersChange({ previousAmount, method }: AmountChange): void {
    const { enableBlur, onReturnableBlur, onReturnableChanged } = this.properties;
    const action = enableBlur ? onReturnableBlur : onReturnableChanged;
    this.scheduleChangeAction(action, this.returnedContainersPicker, {
      interactionMethod: method,
      ...this.createActionValues(this.picker.view().amount),
      oldQuantity_returnable: String(previousAmount),
    });
  }

  private createOptionsForReturnedContainersPicker(): PickerOptions {
    const { parameters, initialReturnableQuantity: amount, returnableQuantityStart: start } = this.properties;
    const { initialValue, packSize } = this.properties;
    return {
      parameters,
      // The number of containers that the shopper has chosen is only valid for the current amount in the cart and the
      // current pack size. If either changes, the picker is reset to the number in the document.
      resetKey: `${initialValue} ${packSize}`,
      amount,
      amountInCart: amount,
      start,
      end: this.maxReturnedContainers,
      allowOverflow: false,
    };
  }

  private get maxReturnedContainers(): number {
    return this.picker.view().amount * this.properties.packSize;
  }

  /**
   * Updates the picker for returned containers. If the shopper has chosen more containers than the selected amount of
   * the product allows, their number is reduced.
   */
  private updateReturnedContainersPicker(): void {
    this.returnedContainersPicker.update(this.createOptionsForReturnedContainersPicker());
  }
}
