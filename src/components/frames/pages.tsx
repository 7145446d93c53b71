import { component } from '../../engine/nodes/component';
import { NodeList, NodeView } from '../../engine/nodes/NodeView';
import layout from '../layout/layout.module.css';
import { AnimatedPageDefinition, ModularPageDefinition } from './definitions';

/** A page that is one component and nothing else. */
export const modularPage = component(
  ModularPageDefinition,
  ({ root }, self) => (
    <div {...self.root} className={layout.box}>
      <NodeView node={root} />
    </div>
  ),
  { padding: 'no' },
);

/** A page with layers behind and in front of it. */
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
