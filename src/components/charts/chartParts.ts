import type { ColorToken } from '../../design/tokens';

/** The colour of a part of a chart that has none of its own. After the last one the colours begin again. */
export function getRepeatingColor(colors: readonly ColorToken[], index: number): ColorToken {
  return colors[index % colors.length] ?? 'qx-color-interface-datavis-1';
}

/** Which part of the whole each amount is, and how much comes before it; 1 is the whole. Less than nothing is nothing. */
export function fractionsOfTotal(
  amounts: readonly number[],
): readonly { readonly before: number; readonly part: number }[] {
  const counted = amounts.map((amount) => Math.max(0, amount));
  const whole = counted.reduce((sum, amount) => sum + amount, 0) || 1;
  let before = 0;
  return counted.map((amount) => {
    const place = { before, part: amount / whole };
    before += place.part;
    return place;
  });
}

/** Whether a document has no such list, or an empty one. What can't be read of it has been told. */
export function isMissingOrEmpty(list: unknown): boolean {
  return [list ?? []].flat().length === 0;
}
