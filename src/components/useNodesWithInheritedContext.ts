import { useMemo } from 'react';
import type { Self } from '../engine/nodes/component';
import type { NodeDefinition } from '../engine/nodes/node';
import { copyWith } from '../records/record';

/**
 * Gives child nodes, such as the tabs of a bar, the `context` of their parent, so that their properties can be bound to
 * its state. Nodes with their own `context` keep it.
 */
export function useNodesWithInheritedContext(
  nodes: readonly NodeDefinition[],
  { context }: Self,
): readonly NodeDefinition[] {
  return useMemo(() => {
    const inherited = context && { ...context, contextData: [] };
    return nodes.map((node) =>
      copyWith(node, { parameters: { context: node.context ?? inherited, ...node.parameters } }),
    );
  }, [nodes, context]);
}
