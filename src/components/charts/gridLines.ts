/**
 * Returns the values at which a chart has grid lines, from bottom to top. They are round numbers at equal distances,
 * and include 0.
 */
export function roundGridLinesAroundZeroAndValues(values: readonly number[]): readonly number[] {
  const lowest = Math.min(0, ...values);
  const highest = Math.max(0, ...values);
  if (lowest === highest) return [0, 1];
  const minStep = (highest - lowest) / maxSteps;
  // Parse the power of ten from a text, because `10 ** -4` is slightly less than 0.0001 in older browsers.
  const power = Number(`1e${Math.floor(Math.log10(minStep))}`);
  const step = power * (roundStepSizes.find((size) => size * power >= minStep) ?? 10);
  const firstIndex = Math.floor(lowest / step);
  const count = Math.ceil(highest / step) - firstIndex + 1;
  // Removes rounding errors: `3 * 0.1` is 0.30000000000000004.
  return Array.from({ length: count }, (_, index) => Number(((firstIndex + index) * step).toPrecision(12)));
}

/** Limits the number of grid lines: the gap between two lines is at least a fifth of the range of all values. */
const maxSteps = 5;
const roundStepSizes = [1, 2, 5];
