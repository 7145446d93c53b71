import { use } from 'react';
import { type CssDeclarations, cssClass } from '../../design/cssClass';
import { alignment, boxShape, clip } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { mapOf, real } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { parseNumber } from '../../records/values';
import { HeightLimit } from '../text/heightLimit';
import { gridAlignmentStyles } from './align';
import { ContainerGradient, toCssGradient } from './gradient';
import css from './layout.module.css';

const ContainerDecoration = record('ContainerDecoration', {
  /** The background colour. Ignored if the container itself has a `color`. */
  color: bound.anyColor(),
  /** The colour of a border of 1 pixel. Default: no border. */
  border: bound.anyColor(),
  /** The radius of the corners, in pixels. */
  borderRadius: bound.real(),
  /** A gradient in front of the background colour. */
  gradient: nested(ContainerGradient)(),
  shape: bound.oneOf(boxShape)('rectangle'),
});

const ContainerDefinition = record('ContainerDefinition', {
  ...header,
  /** The position of the child. If it is given, the container takes all the available space. */
  alignment: bound.oneOf(alignment)(),
  /** The background colour. */
  color: bound.anyColor(),
  /** In pixels. Default: as high as the child. */
  height: bound.real(),
  /** In pixels. Default: as wide as the child. */
  width: bound.real(),
  /** If true, the container is as wide as the available space, and `width` is ignored. */
  screenWidthSize: bound.boolean(false),
  /** If true, the container is as high as the screen, and `height` is ignored. */
  screenHeightSize: bound.boolean(false),
  /** Limits in pixels: `minWidth`, `maxWidth`, `minHeight` and `maxHeight`. */
  constraints: mapOf(real)(),
  /**
   * The space outside the box, in pixels: "16" for all sides, or "16,8,16,8" for left, top, right and bottom. Any other
   * text adds no space.
   */
  margin: bound.text(),
  /** The space inside the box, in the same format as `margin`. */
  padding: bound.text(),
  /** With "none", a child that is too large sticks out. With all other values, the child is cut off. */
  clipBehavior: bound.oneOf(clip)('none'),
  child: bound.node(),
  decoration: nested(ContainerDecoration)(),
});

/** A box around one child, with size, spacing, colour, border and shape. */
export const container = component(
  ContainerDefinition,
  ({ alignment, color, decoration, child, ...properties }, self) => {
    const width = properties.screenWidthSize ? undefined : properties.width;
    const height = properties.screenHeightSize ? '100svh' : properties.height;
    const hasOnlyOneDimension = (width === undefined) !== (height === undefined);
    // An empty container with a colour and only a height is a horizontal line, which takes all the available width.
    // With only a width, it is a vertical line.
    const isLine = !child && Boolean(color ?? decoration) && hasOnlyOneDimension;
    const fillsSpace = Boolean(alignment) || isLine;
    const fillsWidth = fillsSpace || properties.screenWidthSize;
    const hasLimitedHeight = height !== undefined || properties.constraints?.maxHeight !== undefined;
    const margin = parseInsets(properties.margin);
    const padding = parseInsets(properties.padding);
    const boxClass = cssClass({
      ...constraintsToCss(properties.constraints, margin),
      ...(alignment && gridAlignmentStyles(alignment)),
      width: width ?? (fillsWidth ? 'var(--fill-width, 100vw)' : undefined),
      height,
      margin: margin && insetsToCss(margin),
      padding: padding && insetsToCss(padding),
      backgroundColor: color ?? decoration?.color,
      ...(decoration && decorationToCss(decoration)),
      '--fill-width': width === undefined ? undefined : '100vw',
      '--fill-height': height,
    });
    const classes = [
      alignment ? css.aligned : css.box,
      width === undefined ? '' : css.sized,
      fillsSpace && height === undefined ? css.tall : '',
      hasLimitedHeight ? css.limited : '',
      properties.clipBehavior === 'none' ? '' : css.clipped,
      boxClass,
    ];
    return (
      <div {...self.root} className={classes.join(' ')}>
        <HeightLimit value={hasLimitedHeight ? 'all' : use(HeightLimit)}>
          {child && <NodeView node={child} />}
        </HeightLimit>
      </div>
    );
  },
  { padding: 'no' },
);

function decorationToCss(decoration: Resolved<RecordOf<typeof ContainerDecoration>>): CssDeclarations {
  const { border, shape, borderRadius, gradient } = decoration;
  return {
    border: border && `1px solid ${border}`,
    borderRadius: shape === 'circle' ? '50%' : borderRadius,
    backgroundImage: gradient && toCssGradient(gradient),
  };
}

type Insets = readonly [left: number, top: number, right: number, bottom: number];

/** Parses "8" (all sides) or "left, top, right, bottom". Returns undefined for other texts and for negative numbers. */
function parseInsets(text: string | undefined): Insets | undefined {
  const numbers = text?.split(',').map(parseNumber) ?? [];
  const [all] = numbers;
  const insets = numbers.length === 4 ? numbers : [all, all, all, all];
  const isValid = insets.every((inset) => inset !== undefined && inset >= 0);
  return isValid ? (insets as unknown as Insets) : undefined;
}

function insetsToCss([left, top, right, bottom]: Insets): string {
  return `${top}px ${right}px ${bottom}px ${left}px`;
}

/** In documents, this number and larger ones mean "no limit". */
const unlimitedFrom = 9_999_999_999;

/** Converts the size limits of a container, such as `minWidth` and `maxHeight`, to CSS. */
function constraintsToCss(
  constraints: Readonly<Record<string, number>> | undefined,
  [marginLeft, , marginRight]: Insets = [0, 0, 0, 0],
): CssDeclarations {
  if (!constraints) return {};
  const { minWidth = 0, maxWidth = unlimitedFrom, minHeight = 0, maxHeight = unlimitedFrom } = constraints;
  const marginWidth = marginLeft + marginRight;
  const availableWidth = marginWidth === 0 ? '100%' : `calc(100% - ${marginWidth}px)`;
  // If a minimum is `unlimitedFrom` or more, the container becomes as large as its parent allows. A minimum of 0 needs
  // no CSS.
  return {
    minWidth: minWidth < unlimitedFrom ? minWidth || undefined : availableWidth,
    maxWidth: maxWidth < unlimitedFrom ? `min(${availableWidth}, ${maxWidth}px)` : undefined,
    minHeight: minHeight < unlimitedFrom ? minHeight || undefined : '100%',
    // Stretches the child to the minimum height. The class `box` makes containers inherit `align-items`, which could
    // leave the child smaller.
    alignItems: minHeight > 0 ? 'stretch' : undefined,
    maxHeight: maxHeight < unlimitedFrom ? maxHeight : undefined,
  };
}
