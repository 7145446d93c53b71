/**
 * Returns the values at which a chart has grid lines, from bottom to top. They are round numbers at equal distances,
 * and include 0.
 */
export function gridLinesAtRoundNumbers(values: readonly number[]): readonly number[] {
  const low = Math.min(0, ...values);
  const high = Math.max(0, ...values);
  if (low === high) return [0, 1];
  const least = (high - low) / maxSteps;
  // In older browsers, `10 ** -4` is slightly less than 0.0001.
  const power = Number(`1e${Math.floor(Math.log10(least))}`);
  const step = power * (roundStepSizes.find((one) => one * power >= least) ?? 10);
  const from = Math.floor(low / step);
  const count = Math.ceil(high / step) - from + 1;
  // Removes rounding errors: `3 * 0.1` is 0.30000000000000004.
  return Array.from({ length: count }, (_, place) => Number(((from + place) * step).toPrecision(12)));
}

/** The distance between two grid lines is at least the range of all values divided by this number. */
const maxSteps = 5;
const roundStepSizes = [1, 2, 5];
