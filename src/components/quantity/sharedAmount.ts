import type { Trigger } from '../../engine/nodes/resolveProperties';
import { Timeline } from '../../engine/state/timeline';
import type { JsonMap } from '../../records/codecs';
import { Amount } from './amount';

/**
 * The selected amount of one product, shared by all open pages whose pickers for this product run the same action.
 * These pages show the shopper's latest selection until the backend sends a newer document.
 */
export class SharedAmount {
  /** The latest amount. Pickers that appear on the screen later start with this amount. */
  private readonly latest = new Amount(new Timeline(), { amount: 0, amountInCart: 0 });
  private readonly mountedPickers = new Set<{ readonly amount: Amount }>();

  /**
   * Registers a picker that has appeared on the screen, and updates it to the latest amount. `pickerDocument` contains
   * the parameters of the picker's node. Returns a function to call when the picker disappears.
   */
  addPickerWithLatestAmount(picker: { readonly amount: Amount }, pickerDocument: JsonMap): () => void {
    picker.amount.findAmountsElsewhere = this.listAmounts;
    picker.amount.undoRefusedEditAndTakeNewer(this.latest, pickerDocument);
    this.mountedPickers.add(picker);
    return () => void this.mountedPickers.delete(picker);
  }

  private readonly listAmounts = () => [this.latest, ...[...this.mountedPickers].map(({ amount }) => amount)];
}

const sharedAmounts = new Map<string, SharedAmount>();

/**
 * Returns the amount that all pages show for a product. Returns undefined if the product has no identifier, or if no
 * action sends its amount.
 */
export function getSharedAmount(
  identifier: string,
  hType: string,
  action: Trigger | undefined,
): SharedAmount | undefined {
  if (identifier === '' || !action?.url) return undefined;
  // The name contains the parameters of the action, because a cart can have two lines with the same product. Only these
  // parameters tell the lines apart.
  const name = JSON.stringify([identifier, hType, action.url, action.parameters]);
  const sharedAmount = sharedAmounts.get(name) ?? new SharedAmount();
  sharedAmounts.set(name, sharedAmount);
  return sharedAmount;
}
