import type { ReactNode } from 'react';
import { NodeView } from '../../engine/nodes/NodeView';
import type { NodeDefinition } from '../../engine/nodes/node';
import { isMap } from '../../records/kinds';
import { FixedHeight } from '../text/Text';

/** The child of a box that has a height of its own. A text in it shrinks rather than be cut. */
export function FixedHeightChild({ node }: { node: NodeDefinition }): ReactNode {
  const view = <NodeView node={node} />;
  return holdsText(node) ? <FixedHeight value={true}>{view}</FixedHeight> : view;
}

/** Only a text that stands alone: measuring costs time, and a column gives its texts all the height that they want. */
function holdsText({ type, parameters }: Pick<NodeDefinition, 'type' | 'parameters'>): boolean {
  const { child } = parameters;
  if (isMap(child))
    return holdsText({ type: String(child.type), parameters: isMap(child.parameters) ? child.parameters : {} });
  return type === 'text' || type === 'title' || type === 'textView';
}
