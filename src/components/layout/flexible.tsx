import { flexFit } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { freeSpaceShareClass, withHeightLimitContext } from './flex';
import css from './layout.module.css';

const FlexibleDefinition = record('FlexibleDefinition', {
  ...header,
  /** The share of the free space, in relation to the other children: 2 gets twice as much as 1. */
  flex: bound.integer(1),
  /** With "loose" the child can be smaller than its share. With "tight" it fills its share. */
  fit: bound.oneOf(flexFit)('loose'),
  child: required(bound.node()),
});

export const flexible = component(FlexibleDefinition, ({ flex, fit, child }, self) => (
  <div {...self.root} className={`${css.share} ${fit === 'loose' ? css.loose : ''} ${freeSpaceShareClass(flex)}`}>
    {withHeightLimitContext('share', <NodeView node={child} />)}
  </div>
));
