import { resolveColorName } from '../../design/colors';
import { alignment } from '../../design/enumerations';
import { tokenToCssVariable } from '../../design/tokens';
import { bound } from '../../engine/nodes/fields';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { type RecordOf, record } from '../../records/record';
import { type Alignment, alignmentToFractions } from './align';

/** A gradient between two or more colours. */
export const ContainerGradient = record('ContainerGradient', {
  /** The colours from the beginning to the end. Unknown names are ignored. */
  colors: bound.texts(['qx-color-interface-surface-clear', 'qx-color-interface-surface-clear']),
  /** Where the first colour is. */
  begin: bound.oneOf(alignment)('centerLeft'),
  /** Where the last colour is. */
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
  const [first, ...others] = colors.flatMap((name) => resolveColorName(name) ?? []).map(tokenToCssVariable);
  if (!first) return undefined;
  const last = others.pop() ?? first;
  const { side, from, to } = gradientDirection(begin, end);
  return `linear-gradient(${[`to ${side}`, `${first} ${from}%`, ...others, `${last} ${to}%`].join(', ')})`;
}

/**
 * In CSS, a gradient runs from one side or corner to the opposite one. In documents, it can begin and end anywhere on
 * that line, so both points are converted to percentages of the line.
 */
function gradientDirection(begin: Alignment, end: Alignment): { side: string; from: number; to: number } {
  const [from, to] = [alignmentToFractions(begin), alignmentToFractions(end)];
  const axes = [
    { start: from[0], end: to[0], sides: ['left', 'right'] },
    { start: from[1], end: to[1], sides: ['top', 'bottom'] },
  ].filter((axis) => axis.start !== axis.end);
  // If a gradient ends where it begins, only the last colour is visible.
  if (axes.length === 0) return { side: 'right', from: 0, to: 0 };
  const percent = (point: 'start' | 'end') =>
    axes.reduce((sum, axis) => sum + (axis.end > axis.start ? axis[point] : 1 - axis[point]), 0) * (100 / axes.length);
  return {
    side: axes.map((axis) => axis.sides[axis.end > axis.start ? 1 : 0]).join(' '),
    from: percent('start'),
    to: percent('end'),
  };
}
