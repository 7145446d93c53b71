import { useMemo } from 'react';
import type { Self } from '../engine/nodes/component';
import type { NodeDefinition } from '../engine/nodes/node';
import { copyWith } from '../records/record';

/** The tabs of a bar, the slides of a carousel and the like. Those that name no state of their own follow that of the whole. */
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
