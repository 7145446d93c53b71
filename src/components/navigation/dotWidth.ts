/*
 * Computes the width of a single dot from its index, the current index and the number of items,
 * where 0 stands for no dot.
 */
import type { IndicatorStyle } from '../../design/styles/navigation';

/** Full dots around the current one, smaller ones at the edge, and none further away. */
export function dotWidth(
  index: number,
  { current, itemCount }: { readonly current: number; readonly itemCount: number },
  style: IndicatorStyle,
): number {
  const { indicatorDiameterDefault: full, indicatorDiameterMedium: medium, indicatorDiameterSmall: small } = style;
  const most = style.minimumSizeDotList;
  // `beyond` counts the places outside the run of full dots. Negative values lie inside the run
  // and count as 0; from 3 on, the array has no entry, so the width is 0.
  const atEdge = (beyond: number) => [full, medium, small][Math.max(beyond, 0)] ?? 0;
  if (itemCount <= most) return full;
  // With 5 full dots, index 4 gives 0 (full), 5 gives 1 (medium), 6 gives 2 (small) and 7 gives 3
  // (no dot).
  if (current < most) return atEdge(index - most + 1);
  // The mirror image for the end: with 10 items and 5 full dots, index 5 gives 0 (full) and index
  // 4 gives 1 (medium).
  if (current >= itemCount - most) return atEdge(itemCount - most - index);
  const distance = Math.abs(index - current);
  if (distance <= 1) return distance === 0 ? full : medium;
  return distance < most ? small : 0;
}
