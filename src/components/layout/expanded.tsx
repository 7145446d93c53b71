import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { freeSpaceShareClass, withHeightLimitContext } from './flex';
import css from './layout.module.css';

const ExpandedDefinition = record('ExpandedDefinition', {
  ...header,
  /** The share of the free space, in relation to the other children: 2 gets twice as much as 1. */
  flex: bound.integer(1),
  child: required(bound.node()),
});

export const expanded = component(ExpandedDefinition, ({ flex, child }, self) => (
  <div {...self.root} className={`${css.share} ${freeSpaceShareClass(flex)}`}>
    {withHeightLimitContext('share', <NodeView node={child} />)}
  </div>
));
