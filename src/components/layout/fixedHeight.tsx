import type { ReactNode } from 'react';
import { NodeView } from '../../engine/nodes/NodeView';
import type { NodeDefinition } from '../../engine/nodes/node';
import { isMap } from '../../records/kinds';
import { FixedHeight } from '../text/Text';

/** The child of a box that has a height of its own. A text in it shrinks rather than be cut. */
export function FixedHeightChild({ node }: { node: NodeDefinition }): ReactNode {
  const view = <NodeView node={node} />;
  return isText(node.type, node.parameters) ? <FixedHeight value={true}>{view}</FixedHeight> : view;
}

/** Only a text that stands alone, with boxes around it or not. A column gives its texts all the height they want. */
function isText(type: unknown, { child }: NodeDefinition['parameters']): boolean {
  if (isMap(child)) return isText(child.type, isMap(child.parameters) ? child.parameters : {});
  return type === 'text' || type === 'title' || type === 'textView';
}
