import type { ColorToken } from '../../design/tokens';

/** Returns the default colour of a bar or section. After the last colour, the colours repeat from the first. */
export function getRepeatingColor(colors: readonly ColorToken[], index: number): ColorToken {
  return colors[index % colors.length] ?? 'qx-color-interface-datavis-1';
}

/**
 * Returns each amount's share of the total (`part`), and the sum of the shares before it (`before`), both from 0 to 1.
 * Example: the amounts 1 and 3 have the shares 0.25 and 0.75, and the second share begins at 0.25. Negative amounts
 * count as 0.
 */
export function fractionsOfTotal(
  amounts: readonly number[],
): readonly { readonly before: number; readonly part: number }[] {
  const positiveAmounts = amounts.map((amount) => Math.max(0, amount));
  const sum = positiveAmounts.reduce((total, amount) => total + amount, 0);
  const fractions = [];
  let before = 0;
  for (const amount of positiveAmounts) {
    const part = sum === 0 ? 0 : amount / sum;
    fractions.push({ before, part });
    before += part;
  }
  return fractions;
}

/**
 * Whether the document has no entries for a chart. Pass the list from the document, not the parsed entries: a list with
 * only invalid entries doesn't count as empty, because its errors have already been reported.
 */
export function isMissingOrEmptyList(list: unknown): boolean {
  return [list ?? []].flat().length === 0;
}
