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

/** Where an alignment lies between left and right, top and bottom: 0, 0.5 or 1 each. */
export function alignmentToFractions(name: Alignment): readonly [x: number, y: number] {
  return alignmentFractions[name];
}

/** For a grid around one child. */
export function gridAlignmentStyles(name: Alignment): CssDeclarations {
  const [x, y] = alignmentFractions[name];
  const side = ['left', 'center', 'right'][2 * x];
  return { justifyContent: side, alignItems: ['start', 'center', 'end'][2 * y] };
}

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

/** A factor makes the box that many times as large as its child; without one it fills the room. */
export function alignmentClass(
  name: Alignment,
  widthFactor: number | undefined,
  heightFactor: number | undefined,
): string {
  const size = `${widthFactor === undefined ? css.wide : ''} ${heightFactor === undefined ? css.tall : ''}`;
  const [x, y] = alignmentFractions[name];
  const isScaled = (widthFactor ?? heightFactor) !== undefined;
  return `${css.aligned} ${isScaled ? css.scaled : ''} ${size} ${cssClass({
    ...gridAlignmentStyles(name),
    justifyItems: isScaled ? ['left', 'center', 'right'][2 * x] : undefined,
    gridTemplate: isScaled ? `${gridTracks(heightFactor, y)} / ${gridTracks(widthFactor, x)}` : undefined,
  })}`;
}

/** The free room before the child, the child, the free room after it. */
function gridTracks(factor = 1, place: number): string {
  const free = Math.max(0, factor - 1);
  return `${free * place}fr minmax(0, 1fr) ${free * (1 - place)}fr`;
}
