/*
 * Checks grid lines for positive, tiny, mixed, negative, zero and absent values.
 */
import { expect, test } from 'vitest';
import { roundGridLinesAroundZeroAndValues } from './gridLines';

// For 42 and 27, the step must be at least 42 / 5 = 8.4, so it becomes 10.
test.each<[values: readonly number[], lines: readonly number[]]>([
  [
    [42, 27],
    [0, 10, 20, 30, 40, 50],
  ],
  [[1000], [0, 200, 400, 600, 800, 1000]],
  [[0.001], [0, 0.0002, 0.0004, 0.0006, 0.0008, 0.001]],
  [
    [0.1, 0.3],
    [0, 0.1, 0.2, 0.3],
  ],
  [
    [15, -9],
    [-10, -5, 0, 5, 10, 15],
  ],
  [[-3], [-3, -2, -1, 0]],
  [[0], [0, 1]],
  [[], [0, 1]],
])('a chart with the values %j has grid lines at %j', (values, lines) => {
  expect(roundGridLinesAroundZeroAndValues(values)).toEqual(lines);
});
