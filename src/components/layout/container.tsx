import { type Declarations, look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import { parseReal } from '../../engine/nodes/convert';
import { NodeView } from '../../engine/nodes/NodeView';
import { placing } from './align';
import { ContainerDefinition } from './definitions';
import { FixedHeightChild } from './fixedHeight';
import { gradientImage } from './gradient';
import css from './layout.module.css';

/** The general box of pages: size, spacing, colour, border and shape around one child. */
export const container = component(
  ContainerDefinition,
  ({ alignment, color, decoration, child, ...properties }, self) => {
    const width = properties.screenWidthSize ? undefined : properties.width;
    const height = properties.screenHeightSize ? '100svh' : properties.height;
    const fillsWidth = properties.screenWidthSize || (alignment && width === undefined);
    const fillsHeight = alignment && height === undefined;
    const margin = insets(properties.margin);
    const hasLook = alignment || color || decoration || margin || height !== undefined;
    const padding = insets(properties.padding);
    const box = look({
      ...(alignment && placing(alignment)),
      width: fillsWidth ? 'var(--fill-width, 100vw)' : width,
      height: fillsHeight ? 'var(--fill-height)' : height,
      ...limits(properties.constraints, margin),
      margin: margin && pixels(margin),
      padding: padding && pixels(padding),
      backgroundColor: color ?? decoration?.color,
      border: decoration?.border && `1px solid ${decoration.border}`,
      borderRadius: decoration?.shape === 'circle' ? '50%' : decoration?.borderRadius,
      backgroundImage: decoration?.gradient && gradientImage(decoration.gradient),
      ...(width !== undefined && { '--fill-width': '100vw' }),
      ...(height !== undefined && { '--fill-height': '100%' }),
    });
    const classes = [
      alignment ? css.aligned : hasLook ? css.box : css.clear,
      width === undefined ? '' : css.sized,
      properties.clipBehavior === 'none' ? '' : css.clipped,
      box,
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
  { minWidth = 0, maxWidth = endless, minHeight = 0, maxHeight = endless }: Readonly<Record<string, number>> = {},
  [left, , right]: Insets = [0, 0, 0, 0],
): Declarations {
  const room = left + right === 0 ? '100%' : `calc(100% - ${left + right}px)`;
  return {
    minWidth: minWidth < endless ? minWidth || undefined : room,
    maxWidth: maxWidth < endless ? `min(${room}, ${maxWidth}px)` : room,
    minHeight: minHeight < endless ? minHeight || undefined : '100%',
    maxHeight: maxHeight < endless ? maxHeight : undefined,
  };
}
