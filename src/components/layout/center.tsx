import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import { alignmentClass } from './align';

const CenterDefinition = record('CenterDefinition', {
  ...header,
  /** The width of the box, as a multiple of the child's width. Default: all the available width. */
  widthFactor: bound.real(),
  /** The height of the box, as a multiple of the child's height. Default: all the available height. */
  heightFactor: bound.real(),
  child: bound.node(),
});

export const center = component(CenterDefinition, ({ widthFactor, heightFactor, child }, self) => (
  <div {...self.root} className={alignmentClass('center', widthFactor, heightFactor)}>
    {child && <NodeView node={child} />}
  </div>
));
