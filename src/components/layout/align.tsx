import { type CssDeclarations, cssClass } from '../../design/cssClass';
import { alignment } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import css from './layout.module.css';

const AlignDefinition = record('AlignDefinition', {
  ...header,
  /** The position of the child. */
  alignment: bound.oneOf(alignment)('center'),
  /** The width of the box, as a multiple of the child's width. Default: all the available width. */
  width: bound.real(),
  /** The height of the box, as a multiple of the child's height. Default: all the available height. */
  height: bound.real(),
  child: bound.node(),
});

export const align = component(AlignDefinition, ({ alignment, width, height, child }, self) => (
  <div {...self.root} className={alignmentClass(alignment, width, height)}>
    {child && <NodeView node={child} />}
  </div>
));

export type Alignment = (typeof alignment.names)[number];

/**
 * Returns the position of an alignment as two fractions. 0 is left or top, 0.5 is the middle, and 1 is right or bottom.
 */
export function alignmentToFractions(name: Alignment) {
  return alignmentFractions[name];
}

/** Returns the CSS properties that align the only child of a box. */
export function gridAlignmentStyles(name: Alignment): CssDeclarations {
  const [x, y] = alignmentFractions[name];
  return { justifyContent: horizontalPositions[x], alignItems: cssPositions[y] };
}

/**
 * CSS keywords for a position: 0 is the top or the start of the line, and 1 is the bottom or the end of the line. The
 * start is on the left, or on the right in languages such as Arabic.
 */
export const cssPositions = { 0: 'start', 0.5: 'center', 1: 'end' } as const;
const horizontalPositions = { 0: 'left', 0.5: 'center', 1: 'right' } as const;

const alignmentFractions = {
  topLeft: [0, 0],
  topCenter: [0.5, 0],
  topRight: [1, 0],
  centerLeft: [0, 0.5],
  center: [0.5, 0.5],
  centerRight: [1, 0.5],
  bottomLeft: [0, 1],
  bottomCenter: [0.5, 1],
  bottomRight: [1, 1],
} as const;

/**
 * Returns the class of a box that aligns its child. A factor of 2 makes the box twice as large as its child. Without a
 * factor, the box fills the available space.
 */
export function alignmentClass(
  name: Alignment,
  widthFactor: number | undefined,
  heightFactor: number | undefined,
): string {
  const size = `${widthFactor === undefined ? css.wide : ''} ${heightFactor === undefined ? css.tall : ''}`;
  const alignmentStyles = gridAlignmentStyles(name);
  if (widthFactor === undefined && heightFactor === undefined)
    return `${css.aligned} ${size} ${cssClass(alignmentStyles)}`;
  const [x, y] = alignmentFractions[name];
  return `${css.aligned} ${css.scaled} ${size} ${cssClass({
    ...alignmentStyles,
    // If there is no `widthFactor`, the child's grid cell is as wide as the box, so the child must be aligned within
    // the cell.
    justifyItems: horizontalPositions[x],
    gridTemplate: `${gridTracks(heightFactor, y)} / ${gridTracks(widthFactor, x)}`,
  })}`;
}

/** Returns three CSS grid tracks: the space before the child, the child, and the space after it. */
function gridTracks(factor = 1, position: number): string {
  const freeSpace = Math.max(0, factor - 1);
  return `${freeSpace * position}fr minmax(0, 1fr) ${freeSpace * (1 - position)}fr`;
}
