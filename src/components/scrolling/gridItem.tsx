import { cssClass } from '../../design/cssClass';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import css from './gridView.module.css';

const GridItemDefinition = record('GridItemDefinition', {
  ...header,
  /** The number of columns that the tile spans. Only used if the `fit` of the grid (not of the tile) is false. */
  crossAxisCellCount: bound.integer(1),
  /** If true, the tile is as high as its content. If false, the tile is as high as one cell. */
  fit: bound.boolean(false),
  child: required(bound.node()),
});

/** A tile of a "gridView" that can take several columns. */
export const gridItem = component(
  GridItemDefinition,
  ({ crossAxisCellCount, fit, child }, self) => (
    <div
      {...self.root}
      className={`${css.item} ${fit ? css.fitting : ''} ${cssClass({ '--span': String(Math.max(1, crossAxisCellCount)) })}`}
    >
      <NodeView node={child} />
    </div>
  ),
  { padding: 'no' },
);
