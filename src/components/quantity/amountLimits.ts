import { bound } from '../../engine/nodes/fields';
import { fieldCodec, type JsonMap, map, toNumber } from '../../records/codecs';
import type { Fields, RecordType } from '../../records/record';
import { parseWholeNumber } from '../fields/digits';

/*
 * Amounts are whole numbers. That is decided here: for what a component's properties say, what stands among a product's
 * values and what shoppers type, and by `getMinAmount`, `amountAfterPlus` and `amountAfterMinus`. The field in `Stepper.tsx`
 * asks for a keyboard without a comma, and `listedProduct.ts` finds how many the points pay for.
 */
export const amount = bound.integer;

/** Documents give the values of products in any kind; only a whole number can be counted with. */
export function toWholeNumber(value: unknown): number | undefined {
  const number = toNumber(value);
  return Number.isInteger(number) ? number : undefined;
}

/** Values that texts show, too: they stay as the document has them, and what `type` says of some is only looked at. */
export function unchangedMapCheckedAs<F extends Fields>(type: RecordType<F>) {
  return fieldCodec<JsonMap>({
    ...map,
    read(value, report) {
      type.read(value, report);
      return map.read(value);
    },
  });
}

export const parseTypedAmount = parseWholeNumber;

/** The amounts that the backend takes: none at all, or one from `start` to `end`. */
export interface AmountLimits {
  readonly start: number;
  readonly end: number;
  /** More than `end` is fine, too. */
  readonly allowOverflow: boolean;
}

/** The largest number that can be typed. */
export const maxTypedAmount = 9999;

/** The possible amount nearest to a wanted one; 0 when there is none. */
export function nearestAllowedOrZero(wanted: number, limits: AmountLimits): number {
  const { start } = limits;
  if (wanted <= 0) return 0;
  const amount = Math.min(Math.max(wanted, start), getMaxAmount(limits));
  return amount < getMinAmount(limits) ? 0 : amount;
}

/** The smallest amount that can be chosen, besides none. */
export function getMinAmount({ start }: AmountLimits): number {
  return Math.max(start, 1);
}

/** The largest amount that can be chosen. */
export function getMaxAmount({ end, allowOverflow }: AmountLimits): number {
  return allowOverflow ? Number.POSITIVE_INFINITY : end;
}

/** What a plus leads to. It may be more than there is. */
export function amountAfterPlus(amount: number, { start }: AmountLimits): number {
  return Math.max(amount + 1, start);
}

/** What a minus leads to. Below the smallest amount there is only none. */
export function amountAfterMinus(amount: number, { start }: AmountLimits): number {
  return amount <= start ? 0 : amount - 1;
}
