/*
 * Takes one required node from the document and draws it with NodeView. The div around it carries
 * the attributes that the engine hands over in `self.root`, so the component stays addressable as
 * a node of its own, and the component is registered with the padding option "no".
 */
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import layout from '../layout/layout.module.css';

const ModularPageDefinition = record('ModularPageDefinition', {
  ...header,
  /** The content of the page. */
  root: required(bound.node()),
});

/** A page that consists of a single component. */
export const modularPage = component(
  ModularPageDefinition,
  ({ root }, self) => (
    <div {...self.root} className={layout.box}>
      <NodeView node={root} />
    </div>
  ),
  { padding: 'no' },
);
