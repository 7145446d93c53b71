import { flexFit } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/kinds';
import { record } from '../../records/record';
import { growth, offering } from './flex';
import css from './layout.module.css';

const FlexibleDefinition = record('FlexibleDefinition', {
  ...header,
  flex: bound.integer(1),
  fit: bound.oneOf(flexFit)('loose'),
  child: required(bound.node()),
});

export const flexible = component(FlexibleDefinition, ({ flex, fit, child }, self) => (
  <div {...self.root} className={`${css.share} ${fit === 'loose' ? css.loose : ''} ${growth(flex)}`}>
    {offering({ all: 'all', shares: 'all', none: 'none' }, <NodeView node={child} />)}
  </div>
));
