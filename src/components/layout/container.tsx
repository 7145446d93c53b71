import { resolveColorName } from '../../design/colors';
import { type Declarations, look } from '../../design/look';
import { tokenVar } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { parseReal } from '../../engine/nodes/convert';
import { NodeView } from '../../engine/nodes/NodeView';
import type { Settled } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import { placing, pointOf } from './align';
import { type ContainerDecoration, ContainerDefinition, type ContainerGradient } from './definitions';
import { FixedHeightChild } from './fixedHeight';
import css from './layout.module.css';

/** The general box of pages: size, spacing, colour, border and shape around one child. */
export const container = component(
  ContainerDefinition,
  ({ alignment, color, decoration, constraints, child, ...properties }, self) => {
    const width = properties.screenWidthSize ? undefined : properties.width;
    const height = properties.screenHeightSize ? '100svh' : properties.height;
    const margin = insets(properties.margin);
    const padding = insets(properties.padding);
    const fillsWidth = properties.screenWidthSize || (alignment && width === undefined);
    const isClear = !(alignment || color || decoration || margin) && height === undefined;
    const classes = [
      alignment ? css.aligned : isClear ? css.clear : css.box,
      width === undefined ? '' : css.sized,
      fillsWidth ? css.wide : '',
      alignment && height === undefined ? css.tall : '',
      look({
        ...(alignment && placing(alignment)),
        width,
        height,
        ...(width !== undefined && { '--fill-width': '100vw' }),
        ...(height !== undefined && { '--fill-height': '100%' }),
        ...limits(constraints, margin),
        margin: margin && pixels(margin),
        padding: padding && pixels(padding),
        backgroundColor: color,
        ...(decoration && decorated(decoration)),
        overflow: properties.clipBehavior === 'none' ? undefined : 'clip',
      }),
    ];
    return (
      <div {...self.root} className={classes.join(' ')}>
        {child && (height === undefined ? <NodeView node={child} /> : <FixedHeightChild node={child} />)}
      </div>
    );
  },
  { padding: 'no' },
);

type Insets = readonly [left: number, top: number, right: number, bottom: number];

/** "8" for all sides, or "left, top, right, bottom". Anything else adds no space. */
function insets(text: string | undefined): Insets | undefined {
  const parts = text?.split(',').map(parseReal) ?? [];
  const sides = parts.length === 4 ? parts : [0, 0, 0, 0].map(() => parts[0]);
  return sides.includes(undefined) ? undefined : (sides as unknown as Insets);
}

function pixels([left, top, right, bottom]: Insets): string {
  return `${top}px ${right}px ${bottom}px ${left}px`;
}

/** From here on a number means "no limit". */
const endless = 9_999_999_999;

function limits(
  constraints: Readonly<Record<string, number>> = {},
  [left, , right]: Insets = [0, 0, 0, 0],
): Declarations {
  const { minWidth = 0, maxWidth = endless, minHeight = 0, maxHeight = endless } = constraints;
  const room = left + right === 0 ? '100%' : `100% - ${left + right}px`;
  return {
    minWidth: minWidth < endless ? minWidth || undefined : `calc(${room})`,
    maxWidth: maxWidth < endless ? `min(${room}, ${maxWidth}px)` : left + right === 0 ? undefined : `calc(${room})`,
    minHeight: minHeight < endless ? minHeight || undefined : '100%',
    maxHeight: maxHeight < endless ? maxHeight : undefined,
  };
}

function decorated({ color, border, borderRadius, gradient, shape }: Settled<Of<typeof ContainerDecoration>>) {
  return {
    ...(color && { backgroundColor: color }),
    border: border && `1px solid ${border}`,
    borderRadius: shape === 'circle' ? '50%' : borderRadius,
    backgroundImage: gradient && linearGradient(gradient),
  };
}

function linearGradient({ colors, begin, end }: Settled<Of<typeof ContainerGradient>>): string | undefined {
  const tokens = colors.flatMap((name) => resolveColorName(name) ?? []).map(tokenVar);
  const [first, last = first] = [tokens[0], tokens.at(-1)];
  if (!first) return undefined;
  const [from, to] = [pointOf(begin), pointOf(end)];
  const steps = [0, 1].filter((axis) => to[axis] !== from[axis]) as (0 | 1)[];
  if (steps.length === 0) return `linear-gradient(${last}, ${last})`;
  const sides = steps.map(
    (axis) => (axis === 0 ? ['left', 'right'] : ['top', 'bottom'])[to[axis] > from[axis] ? 1 : 0],
  );
  /** How far a point lies on the way from corner to corner or edge to edge, which is what style sheets count. */
  const share = (point: readonly [number, number]) =>
    steps.reduce<number>((sum, axis) => sum + (to[axis] > from[axis] ? point[axis] : 1 - point[axis]), 0) /
    steps.length;
  const middle = tokens.slice(1, -1).map((token) => `${token}, `);
  return `linear-gradient(to ${sides.join(' ')}, ${first} ${share(from) * 100}%, ${middle.join('')}${last} ${share(to) * 100}%)`;
}
