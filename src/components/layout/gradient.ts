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

/** For `look({ backgroundImage })`. Colours that name nothing are left out. */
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
 * Style sheets draw a gradient to a side or corner and count the way there in percent, from the side or corner
 * opposite. Documents may begin and end it anywhere on that way.
 */
function gradientDirection(begin: Alignment, end: Alignment): { side: string; from: number; to: number } {
  const [from, to] = [alignmentToFractions(begin), alignmentToFractions(end)];
  const ways = [
    { start: from[0], end: to[0], sides: ['left', 'right'] },
    { start: from[1], end: to[1], sides: ['top', 'bottom'] },
  ].filter((way) => way.start !== way.end);
  // Without a way there is only the last colour.
  if (ways.length === 0) return { side: 'right', from: 0, to: 0 };
  const percent = (point: 'start' | 'end') =>
    ways.reduce((sum, way) => sum + (way.end > way.start ? way[point] : 1 - way[point]), 0) * (100 / ways.length);
  return {
    side: ways.map((way) => way.sides[way.end > way.start ? 1 : 0]).join(' '),
    from: percent('start'),
    to: percent('end'),
  };
}
