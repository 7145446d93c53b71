import { useMemo } from 'react';
import type { Self } from '../engine/nodes/component';
import type { NodeDefinition } from '../engine/nodes/node';
import { copyWith } from '../records/record';

/**
 * Gives child nodes, such as the tabs of a bar, the `context` of their parent, so that their properties can be bound to
 * the state of the parent. Nodes with their own `context` aren't changed.
 */
export function useNodesInContext(nodes: readonly NodeDefinition[], { context }: Self): readonly NodeDefinition[] {
  return useMemo(() => {
    const inherited = context && { ...context, contextData: [] };
    return nodes.map((node) =>
      copyWith(node, { parameters: { context: node.context ?? inherited, ...node.parameters } }),
    );
  }, [nodes, context]);
}
