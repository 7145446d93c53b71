/** The lines of a chart from below: round numbers at even distances, with all values and 0 between them. */
export function gridLinesAtRoundNumbers(values: readonly number[]): readonly number[] {
  const low = Math.min(0, ...values);
  const high = Math.max(0, ...values);
  if (low === high) return [0, 1];
  const least = (high - low) / maxSteps;
  // In older browsers 10 ** -4 is less than 0.0001.
  const power = Number(`1e${Math.floor(Math.log10(least))}`);
  const step = power * (roundStepSizes.find((one) => one * power >= least) ?? 10);
  const from = Math.floor(low / step);
  const count = Math.ceil(high / step) - from + 1;
  // 3 times 0.1 gives 0.30000000000000004.
  return Array.from({ length: count }, (_, place) => Number(((from + place) * step).toPrecision(12)));
}

/** So many steps are easy to read beside a chart. */
const maxSteps = 5;
const roundStepSizes = [1, 2, 5];
