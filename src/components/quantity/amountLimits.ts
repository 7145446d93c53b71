import { bound } from '../../engine/nodes/fields';
import { type JsonMap, map, toNumber, withFieldFactory } from '../../records/codecs';
import type { Fields, RecordType } from '../../records/record';
import { parseWholeNumber } from '../fields/digits';

/*
 * All amounts are whole numbers. To allow fractions, three places must change: this file, the keyboard of the field in
 * `AmountStepper.tsx`, and `reduceToRemainingPoints` in `listedProduct.ts`, which rounds to whole pieces.
 */
export const amount = bound.integer;

/**
 * Reads an amount from the values of a product, where it can be a number or a text such as "3". Returns undefined if
 * the amount isn't a whole number.
 */
export function readWholeNumber(value: unknown): number | undefined {
  const number = toNumber(value);
  return Number.isInteger(number) ? number : undefined;
}

/** Reads a boolean from the values of a product, where it can also be the text "true". */
export function isTrue(value: unknown): boolean {
  return value === true || value === 'true';
}

/**
 * Creates a codec that reports values that don't match `type`, but returns the object unchanged. No property is
 * removed, because texts on the page can show any of them, even one that `type` doesn't define.
 */
export function validatedMap<F extends Fields>(type: RecordType<F>) {
  return withFieldFactory<JsonMap>({
    ...map,
    read(value, report) {
      type.read(value, report);
      return map.read(value);
    },
  });
}

export const parseTypedAmount = parseWholeNumber;

/** The amounts that shoppers can select: 0, or any number from `start` to `end`. */
export interface AmountLimits {
  readonly start: number;
  readonly end: number;
  /** Whether shoppers can select more than `end`. */
  readonly allowOverflow: boolean;
}

/** The largest number that shoppers can type into a field. */
export const maxTypedAmount = 9999;

/** Clamps an amount to the limits. Returns 0 if the limits don't allow any positive amount. */
export function clampPositiveToLimitsOrZero(wanted: number, limits: AmountLimits): number {
  if (wanted <= 0) return 0;
  const amount = Math.min(Math.max(wanted, limits.start), getMaxAmount(limits));
  return amount < getMinAmount(limits) ? 0 : amount;
}

/** Returns the smallest amount above 0 that shoppers can select. */
export function getMinAmount({ start }: AmountLimits): number {
  return Math.max(start, 1);
}

/** Returns the largest amount that shoppers can select. */
export function getMaxAmount({ end, allowOverflow }: AmountLimits): number {
  return allowOverflow ? Number.POSITIVE_INFINITY : end;
}

/** Returns the amount after a tap on the plus button, without checking the upper limit. */
export function amountAfterPlus(amount: number, { start }: AmountLimits): number {
  return Math.max(amount + 1, start);
}

/**
 * Returns the amount after a tap on the minus button. If the amount is already the lowest one (`start`), the tap sets
 * it to 0.
 */
export function amountAfterMinus(amount: number, { start }: AmountLimits): number {
  return amount <= start ? 0 : amount - 1;
}
