import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList, NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import layout from '../layout/layout.module.css';

const AnimatedPageDefinition = record('AnimatedPageDefinition', {
  ...header,
  /** The content of the page. */
  root: required(bound.node()),
  /** Nodes behind the content. */
  backgroundLayer: bound.nodes(),
  /** Nodes in front of the content. */
  foregroundLayer: bound.nodes(),
});

/** A page with layers behind and in front of its content. */
export const animatedPage = component(
  AnimatedPageDefinition,
  ({ root, backgroundLayer = [], foregroundLayer = [] }, self) => (
    <div {...self.root} className={layout.stack}>
      <NodeList nodes={backgroundLayer} />
      <NodeView node={root} />
      <NodeList nodes={foregroundLayer} />
    </div>
  ),
  { padding: 'no' },
);
