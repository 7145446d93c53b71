import { findColorTokenByAnyName } from '../../design/colors';
import { alignment } from '../../design/enumerations';
import { cssVar } from '../../design/tokens';
import { bound } from '../../engine/nodes/fields';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { type RecordOf, record } from '../../records/record';
import { type Alignment, alignmentToFractions } from './align';

/** A gradient between two or more colours. */
export const ContainerGradient = record('ContainerGradient', {
  /** The colours from the beginning to the end. Unknown names are ignored. */
  colors: bound.texts(['qx-color-interface-surface-clear', 'qx-color-interface-surface-clear']),
  /** The position of the first colour. */
  begin: bound.oneOf(alignment)('centerLeft'),
  /** The position of the last colour. */
  end: bound.oneOf(alignment)('centerRight'),
});

/**
 * Returns a value for the CSS property `background-image`. Unknown colours are left out. Without any known colour, the
 * result is undefined.
 */
export function toCssGradient({
  colors,
  begin,
  end,
}: Resolved<RecordOf<typeof ContainerGradient>>): string | undefined {
  const [first, ...others] = colors.flatMap((name) => findColorTokenByAnyName(name) ?? []).map(cssVar);
  if (!first) return undefined;
  const last = others.pop() ?? first;
  const { side, from, to } = gradientDirection(begin, end);
  return `linear-gradient(${[`to ${side}`, `${first} ${from}%`, ...others, `${last} ${to}%`].join(', ')})`;
}

/**
 * In CSS, a gradient runs along a line from one side or corner to the opposite one. In documents, a gradient can begin
 * and end anywhere on this line, so both points are converted to percentages of the line's length.
 */
function gradientDirection(begin: Alignment, end: Alignment): { side: string; from: number; to: number } {
  const [beginX, beginY] = alignmentToFractions(begin);
  const [endX, endY] = alignmentToFractions(end);
  const axes = [axisDirection(beginX, endX, 'left', 'right'), axisDirection(beginY, endY, 'top', 'bottom')];
  const [first, second] = axes.filter(({ from, to }) => from !== to);
  // If a gradient ends where it begins, it has no direction. The whole area then gets the last colour.
  if (!first) return { side: 'right', from: 0, to: 0 };
  if (!second) return { side: first.side, from: 100 * first.from, to: 100 * first.to };
  // In a gradient towards a corner, the position of a colour is the average of its horizontal and its vertical
  // position.
  return {
    side: `${first.side} ${second.side}`,
    from: (100 * (first.from + second.from)) / 2,
    to: (100 * (first.to + second.to)) / 2,
  };
}

/**
 * Describes a gradient along one axis. `side` is the side that the gradient runs towards. `from` and `to` are the
 * points where the gradient begins and ends, between 0 (the opposite side) and 1 (`side`).
 */
function axisDirection(begin: number, end: number, startSide: string, endSide: string) {
  return end > begin ? { side: endSide, from: begin, to: end } : { side: startSide, from: 1 - begin, to: 1 - end };
}
