import type { Trigger } from '../../engine/nodes/resolveProperties';
import { Timeline } from '../../engine/state/timeline';
import type { JsonMap } from '../../records/codecs';
import { Amount } from './amount';

/**
 * The amount of one product on all pages that tell it to the backend in the same way. What the shopper has set last holds
 * for all of them, until a document comes that knows of it.
 */
export class SharedAmount {
  /** For those that come on screen later. */
  private readonly latest = new Amount(new Timeline(), { amount: 0, confirmed: 0 });
  private readonly shown = new Set<{ readonly amount: Amount }>();

  /** A picker has come on screen, with what its document says. The result is for when it goes. */
  addPicker(picker: { readonly amount: Amount }, document: JsonMap): () => void {
    picker.amount.findAmountsElsewhere = this.amounts;
    picker.amount.adoptFromOtherPageIfNewer(this.latest, document);
    this.shown.add(picker);
    return () => void this.shown.delete(picker);
  }

  private readonly amounts = () => [this.latest, ...[...this.shown].map(({ amount }) => amount)];
}

const sharedAmounts = new Map<string, SharedAmount>();

/** None for what has no name, or is told to nobody. */
export function findOrCreateSharedAmount(
  identifier: string,
  hType: string,
  action: Trigger | undefined,
): SharedAmount | undefined {
  if (identifier === '' || !action?.url) return undefined;
  // Lines of a cart may have one product twice, and differ in what else they tell.
  const name = JSON.stringify([identifier, hType, action.url, action.parameters]);
  const known = sharedAmounts.get(name) ?? new SharedAmount();
  sharedAmounts.set(name, known);
  return known;
}
