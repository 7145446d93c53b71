import type { Trigger } from '../../engine/nodes/resolveProperties';
import { Timeline } from '../../engine/state/timeline';
import type { JsonMap } from '../../records/codecs';
import { Amount } from './amount';

/**
 * The amount of one product on all pages that tell it to the backend in the same way. What the shopper has set last holds
 * for all of them, until a document comes that knows of it.
 */
export class Everywhere {
  /** For those that come on screen later. */
  private readonly latest = new Amount(new Timeline(), { amount: 0, known: 0 });
  private readonly shown = new Set<{ readonly amount: Amount }>();

  /** A picker has come on screen, with what its document says. The result is for when it goes. */
  enter(picker: { readonly amount: Amount }, document: JsonMap): () => void {
    picker.amount.others = this.amounts;
    picker.amount.catchUp(this.latest, document);
    this.shown.add(picker);
    return () => void this.shown.delete(picker);
  }

  private readonly amounts = () => [this.latest, ...[...this.shown].map(({ amount }) => amount)];
}

const products = new Map<string, Everywhere>();

/** None for what has no name, or is told to nobody. */
export function findEverywhere(identifier: string, hType: string, action: Trigger | undefined): Everywhere | undefined {
  if (identifier === '' || !action?.url) return undefined;
  // Lines of a cart may have one product twice, and differ in what else they tell.
  const name = JSON.stringify([identifier, hType, action.url, action.parameters]);
  const known = products.get(name) ?? new Everywhere();
  products.set(name, known);
  return known;
}
